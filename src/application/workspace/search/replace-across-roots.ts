/** Replaces what a search has found, root by root, and sums up what became of it. */
import type { WorkspaceTextQuery } from '../../../domain/ports/contracts/files.ts';
import type { ReplaceResult } from '../../../domain/search/text-matches.ts';
import { pathKeyFor } from '../../files/workspace-paths.ts';
import type { WorkspacePort } from '../../ports/app-ports.ts';
import type { FoundTexts } from './find-across-roots.ts';

export interface Replacement {
  readonly query: WorkspaceTextQuery;
  readonly replacement: string;
  readonly files: readonly FoundTexts[];
}

export interface ReplacedAcrossRoots {
  readonly replacements: number;
  readonly files: number;
  readonly failedFiles: number;
  /** Of the roots whose files stayed as they were, or may have. */
  readonly errors: readonly unknown[];
  /** These files surely hold the replacement now. */
  readonly confirmed: readonly string[];
}

export async function replaceAcrossRoots(
  workspace: Pick<WorkspacePort, 'replaceText'>,
  { query, replacement, files }: Replacement,
  platform: string,
): Promise<ReplacedAcrossRoots> {
  const byRoot = Map.groupBy(files, ({ root }) => root.path);
  const groups = [...byRoot].map(([root, found]) => ({ root, paths: found.map(pathOf) }));
  const outcomes = await Promise.allSettled(
    groups.map(({ root, paths }) => workspace.replaceText(root, query, replacement, paths)),
  );
  const results = outcomes.flatMap(outcome =>
    outcome.status === 'fulfilled' ? [outcome.value] : [],
  );
  const sumOf = (count: (result: ReplaceResult) => number) =>
    results.reduce((sum, result) => sum + count(result), 0);
  return {
    replacements: sumOf(result => result.replacements),
    files: sumOf(result => result.files),
    failedFiles: sumOf(result => result.failed.length),
    errors: outcomes.flatMap(outcome => (outcome.status === 'rejected' ? [outcome.reason] : [])),
    confirmed: groups.flatMap(({ paths }, index) => {
      const outcome = outcomes[index];
      return outcome?.status === 'fulfilled' ? confirmedFiles(paths, outcome.value, platform) : [];
    }),
  };
}

/** The answer only counts the files: where the count is another one, nobody knows which they are. */
function confirmedFiles(
  paths: readonly string[],
  { files, failed }: ReplaceResult,
  platform: string,
): readonly string[] {
  const keyOf = pathKeyFor(platform);
  const failedKeys = new Set(failed.map(keyOf));
  const others = paths.filter(path => !failedKeys.has(keyOf(path)));
  return others.length === files ? others : [];
}

function pathOf({ path }: FoundTexts): string {
  return path;
}
