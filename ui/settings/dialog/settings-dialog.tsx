/** All settings of the application: its sections at the side, the chosen one beside them. */
import { type RefObject, useEffect, useRef, useState } from 'react';
import type { SettingsSectionId } from '../../../src/application/settings/settings-sections.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { useWindowKeys } from '../../app/use-window-keys.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { type FoundSetting, leadToSetting } from '../search/found-setting.ts';
import { SearchResults } from '../search/search-results.tsx';
import type { SearchResult } from '../search/settings-search.ts';
import { useSettingsSearch } from '../search/use-settings-search.ts';
import { isLoading, LoadedSettingsProvider, useLoadSettings } from './loaded-settings.tsx';
import { sectionToShow } from './navigation.ts';
import { SettingsNavigation } from './settings-navigation.tsx';
import './settings-dialog.css';

interface SettingsDialogProps {
  readonly open: boolean;
  readonly onClose: () => void;
}

export function SettingsDialog({ open, onClose }: SettingsDialogProps) {
  const t = useT();
  return (
    <Dialog
      open={open}
      onClose={onClose}
      title={t('settings.title')}
      size="xl"
      bare
      className="settings-dialog"
    >
      {/* Whatever was typed or picked is gone the next time. */}
      {open && <SettingsContent onClose={onClose} />}
    </Dialog>
  );
}

function SettingsContent({ onClose }: { readonly onClose: () => void }) {
  const t = useT();
  const app = useApp();
  const asked = useStore(({ ui }) => ui.settingsSection);
  const { id, section } = sectionToShow(asked, useCapabilities());
  const [query, setQuery] = useState('');
  const [found, setFound] = useState<FoundSetting | null>(null);
  const loaded = useLoadSettings(id, query);
  const results = useSettingsSearch(query, loaded);
  const heading = useRef<HTMLHeadingElement>(null);
  const body = useRef<HTMLDivElement>(null);
  const search = useRef<HTMLInputElement>(null);
  const isSearching = query.trim() !== '';
  useLeadToSetting(found, heading, body);
  // Who types as soon as the settings are open means the search; the sign follows the focus.
  useWindowKeys(({ key, ctrlKey, altKey, metaKey }) => {
    const isSign = [...key].length === 1 && key !== ' ' && !ctrlKey && !altKey && !metaKey;
    if (isSign && document.activeElement === heading.current) search.current?.focus();
  });

  const show = (section: SettingsSectionId, result?: SearchResult) => {
    setFound(result ? { result, opener: document.activeElement } : null);
    setQuery('');
    app.openSettings(section);
  };

  return (
    <LoadedSettingsProvider value={loaded}>
      <SettingsNavigation
        search={search}
        current={isSearching ? null : id}
        query={query}
        onQuery={text => {
          setFound(null);
          setQuery(text);
        }}
        onEnter={() => {
          if (results[0]) show(results[0].section, results[0]);
          return results.length > 0;
        }}
        onOpen={show}
      />
      <div className="settings-main">
        <div className="settings-head">
          <h3 ref={heading} tabIndex={-1} data-autofocus="">
            {t(isSearching ? 'settings.searchResults' : `settings.${id}`)}
          </h3>
          <IconButton icon="x" label={t('common.close')} onClick={onClose} />
        </div>
        {isSearching && (
          <SearchResults
            results={results}
            isLoading={isLoading(loaded)}
            onOpen={result => show(result.section, result)}
          />
        )}
        {/* A search ends nothing that was begun on the page. */}
        <div key={id} ref={body} className="settings-body" hidden={isSearching}>
          <section.component />
        </div>
      </div>
    </LoadedSettingsProvider>
  );
}

function useLeadToSetting(
  found: FoundSetting | null,
  heading: RefObject<HTMLElement | null>,
  body: RefObject<HTMLElement | null>,
): void {
  useEffect(() => {
    if (!found || !heading.current || !body.current) return;
    return leadToSetting(found, { heading: heading.current, body: body.current });
  }, [found, heading, body]);
}
