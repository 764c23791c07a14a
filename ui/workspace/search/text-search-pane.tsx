/** Searches the texts of all folders of a task, and replaces what was found. */
import { useMemo, useState } from 'react';
import { isReadOnly } from '../../../src/application/files/workspace-paths.ts';
import type { PaneRoot } from '../../../src/application/workspace/changes/pane-root.ts';
import { matchCount } from '../../../src/application/workspace/search/find-across-roots.ts';
import { replacementPreview } from '../../../src/application/workspace/search/replacement-preview.ts';
import {
  TEXT_SEARCH_DEFAULTS,
  type TextSearchOptions,
} from '../../../src/application/workspace/search/search-options.ts';
import type { WorkspaceTextQuery } from '../../../src/domain/ports/contracts/files.ts';
import { textQueryRegExp } from '../../../src/domain/search/text-query.ts';
import { useStore } from '../../app/app-context.tsx';
import { ReplaceAllDialog } from './replace-all-dialog.tsx';
import { SearchFields } from './search-fields.tsx';
import { SearchSummary } from './search-summary.tsx';
import { TextSearchResults } from './text-search-results.tsx';
import { useReplaceTexts } from './use-replace-texts.tsx';
import { useTextSearch } from './use-text-search.ts';
import './text-search-pane.css';

interface TextSearchPaneProps {
  readonly roots: readonly PaneRoot[];
  /** Another number tells that files may have changed. */
  readonly version: number;
  readonly active: boolean;
  readonly onOpen: (path: string, line: number) => void;
  readonly onReplaced: () => void;
}

export function TextSearchPane({
  roots,
  version,
  active,
  onOpen,
  onReplaced,
}: TextSearchPaneProps) {
  const [options, setOptions] = useState(TEXT_SEARCH_DEFAULTS);
  const [composing, setComposing] = useState(false);
  const [collapsed, setCollapsed] = useState<ReadonlySet<string>>(() => new Set());
  const [askedFiles, setAskedFiles] = useState<typeof search.shown | null>(null);

  const query = queryOf(options);
  const canReplace = useStore(({ chats }) => !roots.every(({ path }) => isReadOnly(path, chats)));
  const { text, replacement } = options;
  const replaceOpen = canReplace && options.replacing;
  const isInvalid = options.regexp && text !== '' && textQueryRegExp(query) === null;
  const search = useTextSearch({
    query,
    roots,
    version,
    active,
    enabled: text !== '' && !isInvalid && !composing,
  });
  const { replacing, replace, question } = useReplaceTexts(() => {
    onReplaced();
    search.searchAgain();
  });
  const busy = composing || replacing || search.searching;
  const { regexp, caseSensitive, wholeWord } = options;
  const preview = useMemo(
    () =>
      replaceOpen
        ? replacementPreview({ text, regexp, caseSensitive, wholeWord }, replacement)
        : null,
    [replaceOpen, replacement, text, regexp, caseSensitive, wholeWord],
  );

  return (
    <div className="text-search">
      <SearchFields
        options={{ ...options, replacing: replaceOpen }}
        canReplace={canReplace}
        onChange={change => setOptions(last => ({ ...last, ...change }))}
        active={active}
        invalid={isInvalid}
        canReplaceAll={!busy && search.shown.length > 0}
        onComposing={setComposing}
        onSearch={search.searchAgain}
        onReplaceAll={() => setAskedFiles(search.shown)}
      />
      <SearchSummary
        text={text}
        invalid={isInvalid}
        answer={search.answer}
        shown={search.shown}
        busy={replacing || search.searching}
      />
      <TextSearchResults
        files={search.shown}
        collapsed={collapsed}
        preview={preview}
        busy={busy}
        onToggle={path => setCollapsed(paths => toggled(paths, path))}
        onReplace={file => replace({ query, replacement, files: [file] })}
        onDismiss={search.dismiss}
        onOpen={onOpen}
      />
      {askedFiles && (
        <ReplaceAllDialog
          count={matchCount(askedFiles)}
          files={askedFiles.length}
          replacement={replacement}
          busy={busy}
          onCancel={() => setAskedFiles(null)}
          onConfirm={() =>
            replace({ query, replacement, files: askedFiles }, () => setAskedFiles(null))
          }
        />
      )}
      {question}
    </div>
  );
}

function queryOf(options: TextSearchOptions): WorkspaceTextQuery {
  const { text, caseSensitive, regexp, wholeWord, include, exclude } = options;
  return { text, caseSensitive, regexp, wholeWord, include, exclude };
}

function toggled(paths: ReadonlySet<string>, path: string): ReadonlySet<string> {
  const next = new Set(paths);
  if (!next.delete(path)) next.add(path);
  return next;
}
