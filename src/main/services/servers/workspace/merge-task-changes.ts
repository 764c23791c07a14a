/** Makes one change of each file out of those that the turns of a session have left. */
import { changesSchema, type EngineChange, historySchema } from './engine-answers.ts';

export interface MergedFileChange {
  readonly file: string;
  /** Before the first turn that touched it. */
  readonly before: string | undefined;
  readonly after: string | undefined;
  /** Of one turn after another. */
  readonly patches: readonly string[];
  readonly status: EngineChange['status'];
  readonly additions: number;
  readonly deletions: number;
}

/** What the session tells as a whole counts only where its messages tell nothing. */
export function mergeTaskChanges(
  history: unknown,
  sessionWide: unknown = [],
): readonly MergedFileChange[] {
  const ofTurns = changesOfTurns(history);
  const merged = new Map<string, MergedFileChange>();
  for (const change of ofTurns.length > 0 ? ofTurns : changesSchema.parse(sessionWide)) {
    merged.set(change.file, merge(merged.get(change.file), change));
  }
  return [...merged.values()];
}

function changesOfTurns(history: unknown): readonly EngineChange[] {
  const { data: messages = [] } = historySchema.safeParse(history);
  return messages.flatMap(({ info: { role, summary } }) =>
    role === 'user' ? (changesSchema.safeParse(summary?.diffs).data ?? []) : [],
  );
}

function merge(known: MergedFileChange | undefined, change: EngineChange): MergedFileChange {
  const { file, before, after, patch, status, additions, deletions } = change;
  const patches = patch === undefined ? [] : [patch];
  if (!known) return { file, before, after, patches, status, additions, deletions };
  return {
    file,
    before: known.before,
    after: after ?? known.after,
    patches: [...known.patches, ...patches],
    status: statusAfter(known.status, status),
    additions: known.additions + additions,
    deletions: known.deletions + deletions,
  };
}

/** A file that the task has added is new, however often it was changed since. */
function statusAfter(
  before: EngineChange['status'],
  now: EngineChange['status'],
): EngineChange['status'] {
  if (before === 'added') return now === 'deleted' ? 'deleted' : 'added';
  return now ?? before;
}
