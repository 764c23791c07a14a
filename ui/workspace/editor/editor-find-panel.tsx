/** Finds and replaces in the text of an editor, whose own search does the work. */
import {
  closeSearchPanel,
  findNext,
  findPrevious,
  getSearchQuery,
  replaceAll,
  replaceNext,
  SearchQuery,
  setSearchQuery,
} from '@codemirror/search';
import type { EditorState } from '@codemirror/state';
import type { EditorView } from '@codemirror/view';
import { type KeyboardEvent, useLayoutEffect, useRef, useState } from 'react';
import { shortcutLabel } from '../../../src/application/texts/shortcut-labels.ts';
import type { Translator } from '../../../src/application/texts/translator.ts';
import { useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { classNames } from '../../kit/class-names.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { FindToggle } from '../find-toggle.tsx';
import { countEditorMatches, type MatchCount } from './count-matches.ts';
import './editor-find-panel.css';

interface EditorFindPanelProps {
  readonly view: EditorView;
  readonly state: EditorState;
}

type QueryFields = Pick<
  SearchQuery,
  'search' | 'replace' | 'caseSensitive' | 'regexp' | 'wholeWord'
>;
type Command = (view: EditorView) => boolean;

export function EditorFindPanel({ view, state }: EditorFindPanelProps) {
  const t = useT();
  const { clientPlatform } = useCapabilities();
  const query = getSearchQuery(state);
  const matches = countEditorMatches(state, query);
  const found = matches.total > 0;
  const isInvalid = query.search !== '' && !query.valid;
  const [replaces, setReplaces] = useState(query.replace !== '');
  const field = useRef<HTMLInputElement>(null);
  useLayoutEffect(() => field.current?.select(), []);

  const change = (part: Partial<QueryFields>) => {
    const { search, replace, caseSensitive, regexp, wholeWord } = query;
    const next: QueryFields = { search, replace, caseSensitive, regexp, wholeWord, ...part };
    // Only an expression has signs for line breaks and tabs, in what takes its place as well.
    const changed = new SearchQuery({ ...next, literal: !next.regexp });
    view.dispatch({ effects: setSearchQuery.of(changed) });
  };
  const run = (command: Command) => () => command(view);
  const withKey = (label: string, key: string) =>
    `${label} (${shortcutLabel(key, clientPlatform)})`;

  return (
    <search className="editor-find" aria-label={t('files.find.label')}>
      <div className="editor-find-row">
        {!state.readOnly && (
          <IconButton
            size="xs"
            icon={replaces ? 'chevronDown' : 'chevronRight'}
            label={t('files.find.toggleReplace')}
            aria-expanded={replaces}
            onClick={() => setReplaces(!replaces)}
          />
        )}
        <div className="editor-find-field">
          <input
            ref={field}
            main-field="true"
            className="input"
            placeholder={t('files.find.placeholder')}
            aria-label={t('files.find.placeholder')}
            aria-invalid={isInvalid || undefined}
            data-found={query.valid ? found : undefined}
            spellCheck={false}
            value={query.search}
            onChange={event => change({ search: event.target.value })}
            onKeyDown={event => {
              if (isPressed(event, 'Enter')) run(event.shiftKey ? findPrevious : findNext)();
              if (isPressed(event, 'Escape')) run(closeSearchPanel)();
            }}
          />
          <FindToggle
            glyph="Aa"
            label={t('files.find.matchCase')}
            pressed={query.caseSensitive}
            onToggle={() => change({ caseSensitive: !query.caseSensitive })}
          />
          <FindToggle
            glyph="ab"
            label={t('files.find.wholeWord')}
            pressed={query.wholeWord}
            onToggle={() => change({ wholeWord: !query.wholeWord })}
          />
          <FindToggle
            glyph=".*"
            label={t('files.find.regexp')}
            pressed={query.regexp}
            onToggle={() => change({ regexp: !query.regexp })}
          />
        </div>
        <output
          aria-live="polite"
          className={classNames('editor-find-count', query.search !== '' && !found && 'is-empty')}
        >
          {countText(t, query, matches)}
        </output>
        <IconButton
          size="xs"
          icon="chevronUp"
          label={withKey(t('files.find.previous'), 'Shift+Enter')}
          disabled={!found}
          onClick={run(findPrevious)}
        />
        <IconButton
          size="xs"
          icon="chevronDown"
          label={withKey(t('files.find.next'), 'Enter')}
          disabled={!found}
          onClick={run(findNext)}
        />
        <IconButton
          size="xs"
          icon="x"
          label={withKey(t('common.close'), 'Esc')}
          onClick={run(closeSearchPanel)}
        />
      </div>
      {replaces && !state.readOnly && (
        <div className="editor-find-row editor-find-replace">
          <div className="editor-find-field">
            <input
              className="input"
              placeholder={t('files.find.replace')}
              aria-label={t('files.find.replace')}
              spellCheck={false}
              value={query.replace}
              onChange={event => change({ replace: event.target.value })}
              onKeyDown={event => {
                const isAll = event.ctrlKey || event.metaKey;
                if (isPressed(event, 'Enter')) run(isAll ? replaceAll : replaceNext)();
                if (isPressed(event, 'Escape')) run(closeSearchPanel)();
              }}
            />
          </div>
          <Button size="sm" disabled={!found} onClick={run(replaceNext)}>
            {t('files.find.replaceOne')}
          </Button>
          <Button
            size="sm"
            disabled={!found}
            title={t('shortcuts.replaceAll')}
            onClick={run(replaceAll)}
          >
            {t('files.find.replaceAll')}
          </Button>
        </div>
      )}
    </search>
  );
}

/** Nobody else is to hear the key: a dialog around would close. Keys of an input method aren't ours. */
function isPressed(event: KeyboardEvent, key: string): boolean {
  if (event.key !== key || event.nativeEvent.isComposing) return false;
  event.preventDefault();
  event.stopPropagation();
  return true;
}

function countText(
  t: Translator,
  { search, valid }: SearchQuery,
  { total, current, capped }: MatchCount,
): string {
  if (search === '') return '';
  if (!valid) return t('files.find.invalid');
  if (total === 0) return t('files.find.none');
  const shown = capped ? `${total}+` : total;
  return current > 0
    ? t('files.find.count', { current, total: shown })
    : t('files.find.total', { total: shown });
}
