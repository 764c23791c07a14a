/** What a search in the texts of several folders has found, as one list. */
import type { MatchedLine, TextSearchResult } from '../../../domain/search/text-matches.ts';
import { pathKeyFor } from '../../files/workspace-paths.ts';
import type { PaneRoot } from '../changes/pane-root.ts';

export interface FoundTexts {
  readonly root: PaneRoot;
  readonly path: string;
  readonly matches: readonly MatchedLine[];
}

export interface FoundAcrossRoots {
  readonly found: readonly FoundTexts[];
  readonly truncated: boolean;
  /** No folder could be searched. */
  readonly failure: { readonly cause: unknown } | null;
  /** Folders that could not be searched while others were. */
  readonly unsearched: readonly string[];
}

/** The outcomes are those of the roots, in their order. A file that lies in several is the first's. */
export function findAcrossRoots(
  roots: readonly PaneRoot[],
  outcomes: readonly PromiseSettledResult<TextSearchResult>[],
  platform: string,
): FoundAcrossRoots {
  const keyOf = pathKeyFor(platform);
  const found = new Map<string, FoundTexts>();
  const unsearched: string[] = [];
  const causes: unknown[] = [];
  let truncated = false;
  for (const [index, root] of roots.entries()) {
    const outcome = outcomes[index];
    if (outcome?.status !== 'fulfilled') {
      unsearched.push(root.path);
      causes.push(outcome?.reason);
      continue;
    }
    truncated ||= outcome.value.truncated;
    // Files are searched side by side: as they come in, the list would be another one each time.
    const files = outcome.value.files.toSorted((a, b) => a.path.localeCompare(b.path));
    for (const { path, matches } of files) {
      const key = keyOf(path);
      if (!found.has(key)) found.set(key, { root, path, matches });
    }
  }
  if (roots.length > 0 && causes.length === roots.length) {
    return { found: [], truncated: false, failure: { cause: causes[0] }, unsearched: [] };
  }
  return { found: [...found.values()], truncated, failure: null, unsearched };
}

export function matchCount(files: readonly FoundTexts[]): number {
  return files.reduce((sum, file) => sum + rangeCount(file), 0);
}

export function rangeCount({ matches }: Pick<FoundTexts, 'matches'>): number {
  return matches.reduce((sum, { ranges }) => sum + ranges.length, 0);
}

/** Where the file lies, as people know it: the name of its root and the folders below. */
export function folderHint({ root, path }: Pick<FoundTexts, 'root' | 'path'>): string {
  const names = path.slice(root.path.length).split(/[\\/]/).filter(Boolean);
  return [root.label, ...names.slice(0, -1)].join('/');
}
