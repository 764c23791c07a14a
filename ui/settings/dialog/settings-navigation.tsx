import { type Ref, useEffect, useRef } from 'react';
import type { SettingsSectionId } from '../../../src/application/settings/settings-sections.ts';
import { useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { Icon } from '../../kit/icon.tsx';
import { TextField } from '../../kit/text-field.tsx';
import { navigationLabel, settingsNavGroups } from './navigation.ts';
import './settings-navigation.css';

interface SettingsNavigationProps {
  readonly search: Ref<HTMLInputElement>;
  /** Null while none is shown. */
  readonly current: SettingsSectionId | null;
  readonly query: string;
  readonly onQuery: (text: string) => void;
  /** Answers whether the key was taken. */
  readonly onEnter: () => boolean;
  readonly onOpen: (section: SettingsSectionId) => void;
}

/** The way to a section: by its name, or by words of what stands in it. */
export function SettingsNavigation({
  search,
  current,
  query,
  onQuery,
  onEnter,
  onOpen,
}: SettingsNavigationProps) {
  const t = useT();
  const groups = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a search opens sections that are out of sight here
  useEffect(() => {
    groups.current?.querySelector('[aria-current]')?.scrollIntoView({ block: 'nearest' });
  }, [current]);
  return (
    <nav className="settings-nav" aria-label={t('settings.title')}>
      <div className="settings-nav-head">
        <p className="settings-nav-title" aria-hidden="true">
          {t('settings.title')}
        </p>
        <TextField
          ref={search}
          icon="search"
          placeholder={t('settings.search')}
          aria-label={t('settings.search')}
          value={query}
          onChange={event => onQuery(event.target.value)}
          onKeyDown={event => {
            // While a word is composed, the key belongs to the input method.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return;
            if (onEnter()) event.preventDefault();
          }}
        />
      </div>
      <div ref={groups} className="settings-nav-groups">
        {settingsNavGroups(useCapabilities()).map(group => (
          <fieldset key={group.id} className="settings-nav-group">
            <legend>{t(`settings.group.${group.id}`)}</legend>
            {group.sections.map(({ id, icon }) => (
              <button
                key={id}
                type="button"
                className={classNames('settings-nav-entry', id === current && 'is-current')}
                aria-current={id === current ? 'page' : undefined}
                title={t(`settings.${id}`)}
                onClick={() => onOpen(id)}
              >
                <Icon name={icon} size={18} />
                {navigationLabel(t, id)}
              </button>
            ))}
          </fieldset>
        ))}
      </div>
    </nav>
  );
}
