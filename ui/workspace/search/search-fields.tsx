import { useEffect, useRef } from 'react';
import type { TextSearchOptions } from '../../../src/application/workspace/search/search-options.ts';
import { useT } from '../../app/use-t.ts';
import { classNames } from '../../kit/class-names.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { FindToggle } from '../find-toggle.tsx';
import { SearchInput } from './search-input.tsx';

interface SearchFieldsProps {
  readonly options: TextSearchOptions;
  readonly onChange: (change: Partial<TextSearchOptions>) => void;
  readonly active: boolean;
  readonly invalid: boolean;
  readonly canReplace: boolean;
  /** There is something to be replaced now. */
  readonly canReplaceAll: boolean;
  /** An input method is at work: what stands in the field isn't what the user means yet. */
  readonly onComposing: (composing: boolean) => void;
  readonly onSearch: () => void;
  readonly onReplaceAll: () => void;
}

export function SearchFields({
  options,
  onChange,
  active,
  invalid,
  canReplace,
  canReplaceAll,
  onComposing,
  onSearch,
  onReplaceAll,
}: SearchFieldsProps) {
  const t = useT();
  const field = useRef<HTMLInputElement>(null);
  const { text, caseSensitive, wholeWord, regexp, replacing, replacement, details } = options;

  useEffect(() => {
    if (active) field.current?.focus();
  }, [active]);

  return (
    <div className="text-search-fields">
      {canReplace && (
        <IconButton
          icon={replacing ? 'chevronDown' : 'chevronRight'}
          size="xs"
          label={t('files.find.toggleReplace')}
          aria-expanded={replacing}
          className="text-search-unfold"
          onClick={() => onChange({ replacing: !replacing })}
        />
      )}
      <div className="text-search-rows">
        <div className={classNames('text-search-field', invalid && 'has-error')}>
          <SearchInput
            ref={field}
            label={t('files.search.placeholder')}
            placeholder={t('files.search.placeholder')}
            value={text}
            invalid={invalid}
            onChange={value => onChange({ text: value })}
            onCompositionStart={() => onComposing(true)}
            onCompositionEnd={() => onComposing(false)}
            onKeyDown={event => {
              if (event.key === 'Enter' && !event.nativeEvent.isComposing) onSearch();
            }}
          />
          <FindToggle
            glyph="Aa"
            label={t('files.find.matchCase')}
            pressed={caseSensitive}
            onToggle={() => onChange({ caseSensitive: !caseSensitive })}
          />
          <FindToggle
            glyph="ab"
            label={t('files.find.wholeWord')}
            pressed={wholeWord}
            onToggle={() => onChange({ wholeWord: !wholeWord })}
          />
          <FindToggle
            glyph=".*"
            label={t('files.find.regexp')}
            pressed={regexp}
            onToggle={() => onChange({ regexp: !regexp })}
          />
        </div>
        {replacing && (
          <div className="text-search-row">
            <div className="text-search-field">
              <SearchInput
                label={t('files.find.replace')}
                placeholder={t('files.find.replace')}
                value={replacement}
                onChange={value => onChange({ replacement: value })}
              />
            </div>
            <IconButton
              icon="check"
              size="sm"
              label={t('files.find.replaceAll')}
              disabled={!canReplaceAll}
              onClick={onReplaceAll}
            />
          </div>
        )}
        {details && (
          <>
            <Globs
              label={t('files.search.include')}
              example={t('files.search.includeExample')}
              value={options.include}
              onChange={include => onChange({ include })}
            />
            <Globs
              label={t('files.search.exclude')}
              example={t('files.search.excludeExample')}
              value={options.exclude}
              onChange={exclude => onChange({ exclude })}
            />
          </>
        )}
      </div>
      <IconButton
        icon="more"
        size="xs"
        label={t('files.search.filters')}
        aria-expanded={details}
        className="text-search-unfold"
        onClick={() => onChange({ details: !details })}
      />
    </div>
  );
}

interface GlobsProps {
  readonly label: string;
  readonly example: string;
  readonly value: string;
  readonly onChange: (globs: string) => void;
}

function Globs({ label, example, value, onChange }: GlobsProps) {
  return (
    // biome-ignore lint/a11y/noLabelWithoutControl: the field stands within the label
    <label className="text-search-globs">
      <span>{label}</span>
      <div className="text-search-field">
        <SearchInput placeholder={example} value={value} onChange={onChange} />
      </div>
    </label>
  );
}
