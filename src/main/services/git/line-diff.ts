/** Compares two states of a file line by line, in a time that a large or strange file can't stretch. */
import { diffLines, parsePatch, type StructuredPatchHunk, structuredPatch } from 'diff';
import type {
  ChangeStatus,
  FileChange,
  FileDiff,
  NumberedHunk,
  NumberedLine,
} from '../../../domain/git/repository-changes.ts';
import type { FileVersion } from './working-file.ts';

const FILE_DIFF_TIMEOUT_MS = 250;
const DIFF_TIMEOUT_MS = 1000;
const MAX_DIFF_LINES = 5000;
const CONTEXT_LINES = 3;
/** Git's own rule: a text has no zero byte near its start. */
const BINARY_SAMPLE_BYTES = 8000;

export interface CountedChange extends FileChange {
  /** The lines could not be counted in time. */
  readonly incomplete: boolean;
}

/** Null for a file that reads the same, such as one that only got other line ends. */
export function countChange(
  path: string,
  status: ChangeStatus,
  before: FileVersion,
  after: FileVersion,
): CountedChange | null {
  const counted = { path, status, additions: 0, deletions: 0, binary: false, incomplete: false };
  if (!isText(before) || !isText(after)) {
    return status === 'modified' && isSame(before, after) ? null : { ...counted, binary: true };
  }
  const [old, present] = [textOf(before), textOf(after)];
  if (status === 'modified' && old === present) return null;
  const runs = diffLines(old, present, { timeout: FILE_DIFF_TIMEOUT_MS });
  if (!runs) return { ...counted, incomplete: true };
  const lines = (kind: 'added' | 'removed') =>
    runs.reduce((sum, run) => sum + (run[kind] ? run.count : 0), 0);
  return { ...counted, additions: lines('added'), deletions: lines('removed') };
}

export function diffOf(
  path: string,
  status: ChangeStatus,
  before: FileVersion,
  after: FileVersion,
): FileDiff {
  const empty = { path, status, binary: false, truncated: false, hunks: [] };
  if (!isText(before) || !isText(after)) return { ...empty, binary: true };
  const limits = { context: CONTEXT_LINES, timeout: DIFF_TIMEOUT_MS };
  const patch = structuredPatch(path, path, textOf(before), textOf(after), '', '', limits);
  return patch ? hunksOf(path, status, patch.hunks) : { ...empty, truncated: true };
}

/** From the text of unified diffs, as other computers send it. */
export function diffOfPatches(
  path: string,
  status: ChangeStatus,
  patches: readonly string[],
): FileDiff {
  const hunks = patches.flatMap(patch => parsePatch(patch)).flatMap(file => file.hunks);
  return hunksOf(path, status, hunks);
}

function hunksOf(
  path: string,
  status: ChangeStatus,
  given: readonly StructuredPatchHunk[],
): FileDiff {
  const hunks: NumberedHunk[] = [];
  let room = MAX_DIFF_LINES;
  for (const hunk of given) {
    const all = numbered(hunk);
    const lines = all.slice(0, room);
    hunks.push({ header: headerOf(hunk), lines });
    room -= lines.length;
    if (lines.length < all.length) {
      return { path, status, binary: false, truncated: true, hunks };
    }
  }
  return { path, status, binary: false, truncated: false, hunks };
}

function numbered({ oldStart, newStart, lines }: StructuredPatchHunk): NumberedLine[] {
  let oldNo = oldStart;
  let newNo = newStart;
  // A line that begins with a backslash tells that the file has no line break at its end.
  return lines
    .filter(line => !line.startsWith('\\'))
    .map(line => {
      const text = line.slice(1);
      if (line.startsWith('+')) return { kind: 'add', text, oldNo: null, newNo: newNo++ };
      if (line.startsWith('-')) return { kind: 'del', text, oldNo: oldNo++, newNo: null };
      return { kind: 'ctx', text, oldNo: oldNo++, newNo: newNo++ };
    });
}

function headerOf({ oldStart, oldLines, newStart, newLines }: StructuredPatchHunk): string {
  return `@@ -${rangeOf(oldStart, oldLines)} +${rangeOf(newStart, newLines)} @@`;
}

/** An empty range is named by the line before it. */
function rangeOf(start: number, count: number): string {
  return `${count === 0 ? start - 1 : start},${count}`;
}

function isSame(before: FileVersion, after: FileVersion): boolean {
  const bothRead = before instanceof Uint8Array && after instanceof Uint8Array;
  return bothRead && Buffer.compare(before, after) === 0;
}

function isText(version: FileVersion): version is Uint8Array | null {
  if (version === 'large') return false;
  return !version?.subarray(0, BINARY_SAMPLE_BYTES).includes(0);
}

function textOf(bytes: Uint8Array | null): string {
  return new TextDecoder('utf-8', { ignoreBOM: true })
    .decode(bytes ?? new Uint8Array())
    .replaceAll('\r\n', '\n');
}
