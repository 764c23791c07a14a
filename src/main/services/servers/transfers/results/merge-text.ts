/** Joins two changes of one text, when they lie far enough apart not to know of each other. */
import { diffArrays } from 'diff';

/** As many unchanged lines have to part two changes. */
const LINES_BETWEEN = 3;
/** Texts that differ in nearly everything would take minutes to compare, and nothing to join. */
const COMPARE_MS = 5000;

export type MergedText = { readonly text: string } | { readonly reason: string };

/** Lines of the base that one side has replaced. */
interface Change {
  readonly start: number;
  readonly end: number;
  readonly lines: readonly string[];
}

export async function mergeTransferText(
  base: Uint8Array,
  local: Uint8Array,
  remote: Uint8Array,
): Promise<MergedText> {
  const texts = [];
  for (const bytes of [base, local, remote]) {
    const text = utf8Text(bytes);
    if (text === null) return { reason: 'binary-local-and-remote-changes' };
    texts.push(text);
  }
  const [before = '', here = '', there = ''] = texts;
  const text = await joined(linesOf(before), linesOf(here), linesOf(there));
  return text === null ? { reason: 'overlapping-local-and-remote-changes' } : { text };
}

/** Null for what isn't text, or wouldn't be the same once it is written again. */
function utf8Text(bytes: Uint8Array): string | null {
  if (bytes.includes(0)) return null;
  const text = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString();
  return text.includes('\ufffd') || Buffer.byteLength(text) !== bytes.length ? null : text;
}

async function joined(
  base: readonly string[],
  local: readonly string[],
  remote: readonly string[],
): Promise<string | null> {
  const [here, there] = [await changesOf(base, local), await changesOf(base, remote)];
  if (!here || !there || here.some(change => there.some(other => areClose(change, other)))) {
    return null;
  }
  const result: string[] = [];
  let position = 0;
  for (const { start, end, lines } of [...here, ...there].sort((a, b) => a.start - b.start)) {
    result.push(base.slice(position, start).join(''), lines.join(''));
    position = end;
  }
  return result.join('') + base.slice(position).join('');
}

function areClose(one: Change, other: Change): boolean {
  return one.start < other.end + LINES_BETWEEN && other.start < one.end + LINES_BETWEEN;
}

/** Null when the comparison takes too long. */
async function changesOf(
  base: readonly string[],
  changed: readonly string[],
): Promise<readonly Change[] | null> {
  // With a callback it lets others go on in between.
  const parts = await new Promise<ReturnType<typeof diffArrays<string>> | undefined>(callback =>
    diffArrays([...base], [...changed], { callback, timeout: COMPARE_MS }),
  );
  if (!parts) return null;
  const changes: Change[] = [];
  let position = 0;
  for (const { added, removed, value } of parts) {
    const end = added ? position : position + value.length;
    if (added || removed) {
      const last = changes.at(-1);
      const touches = last?.end === position;
      const start = touches ? last.start : position;
      const lines = [...(touches ? last.lines : []), ...(added ? value : [])];
      if (touches) changes.pop();
      changes.push({ start, end, lines });
    }
    position = end;
  }
  return changes;
}

/** Each with its end, whatever that is. */
function linesOf(text: string): string[] {
  return text.match(/[^\n]*\n|[^\n]+$/g) ?? [];
}
