import { useMemo, useState } from 'react';
import type { PaneRoot } from '../../../src/application/workspace/changes/pane-root.ts';
import {
  type FoundAcrossRoots,
  type FoundTexts,
  findAcrossRoots,
} from '../../../src/application/workspace/search/find-across-roots.ts';
import type { WorkspaceTextQuery } from '../../../src/domain/ports/contracts/files.ts';
import { useApp } from '../../app/app-context.tsx';
import { useResource } from '../../app/use-resource.ts';

const TYPING_PAUSE_MS = 300;
const NOTHING_DISMISSED: ReadonlySet<string> = new Set();

interface TextSearch {
  readonly query: WorkspaceTextQuery;
  readonly roots: readonly PaneRoot[];
  /** Another number searches again. */
  readonly version: number;
  readonly active: boolean;
  /** There is something to search for. */
  readonly enabled: boolean;
}

interface TextSearchState {
  /** Null until the first answer. */
  readonly answer: FoundAcrossRoots | null;
  /** What was found, without what the user has dismissed. */
  readonly shown: readonly FoundTexts[];
  readonly searching: boolean;
  /** Hides a file until the next search. */
  dismiss(path: string): void;
  searchAgain(): void;
}

/** Searches all roots at once, when the user has stopped typing. */
export function useTextSearch({
  query,
  roots,
  version,
  active,
  enabled,
}: TextSearch): TextSearchState {
  const { ports, capabilities } = useApp();
  const { executionPlatform } = capabilities;
  const [asked, setAsked] = useState(0);
  const places = roots.map(({ path }) => path).join('\n');
  const search = JSON.stringify([query, places, version, asked, executionPlatform]);

  const { value, loading } = useResource(
    enabled && roots.length > 0
      ? async () => {
          const found = roots.map(({ path }) => ports.workspace.searchText(path, query));
          return findAcrossRoots(roots, await Promise.allSettled(found), executionPlatform);
        }
      : null,
    [search, ports],
    { keep: true, scope: places, delayMs: TYPING_PAUSE_MS, paused: !active },
  );

  const [dismissed, setDismissed] = useState({ search, paths: NOTHING_DISMISSED });
  const hidden = dismissed.search === search ? dismissed.paths : NOTHING_DISMISSED;
  const shown = useMemo(
    () => value?.found.filter(({ path }) => !hidden.has(path)) ?? [],
    [value, hidden],
  );
  return {
    answer: value,
    shown,
    searching: loading,
    dismiss: path => setDismissed({ search, paths: new Set([...hidden, path]) }),
    searchAgain: () => setAsked(count => count + 1),
  };
}
