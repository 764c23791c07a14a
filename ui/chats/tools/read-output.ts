/** What the engine answers when the agent reads a file or a folder, without what only a model needs. */

export interface ReadOutput {
  readonly path: string;
  readonly kind: 'file' | 'directory';
  readonly firstLine: number;
  /** Without their numbers. */
  readonly lines: readonly string[];
  /** Tells how much of the whole this is. */
  readonly note?: string;
}

const READ_OUTPUT_HEAD =
  /^\s*<path>([^<\n]*)<\/path>\s*(?:<type>(file|directory)<\/type>\s*)?<(content|entries)>\n?/;
const READ_OUTPUT_NOTE =
  /^\((?:End of file|Showing |Output capped|\d+ entries|File has more lines).*\)$/;
const READ_OUTPUT_LINE = /^\s*(\d+)[:|] ?(.*)$/s;

/** Nothing for a text of any other form: that is shown as it is. */
export function parseReadOutput(text: string): ReadOutput | undefined {
  const [head, named = '', type, tag] = READ_OUTPUT_HEAD.exec(text) ?? [];
  if (head === undefined) return undefined;
  const path = named.trim();
  const lines = withoutEnd(text.slice(head.length), `</${tag}>`).split('\n');
  const notes: string[] = [];
  const takeNote = () => notes.unshift(lines.pop()?.trim() ?? '');
  const noted = () => notes.length > 0 && { note: notes.join(' ') };

  dropBlankEnd(lines);
  if (READ_OUTPUT_NOTE.test(lines.at(-1)?.trim() ?? '')) takeNote();
  dropBlankEnd(lines);
  if (type === 'directory' || tag === 'entries') {
    return { path, kind: 'directory', firstLine: 1, lines, ...noted() };
  }

  if (lines.length > 1 && !READ_OUTPUT_LINE.test(lines.at(-1) ?? '')) takeNote();
  const numbered = lines.map(line => READ_OUTPUT_LINE.exec(line));
  if (numbered.includes(null)) return undefined;
  return {
    path,
    kind: 'file',
    firstLine: Number(numbered[0]?.[1] ?? 1),
    lines: numbered.map(match => match?.[2] ?? ''),
    ...noted(),
  };
}

function withoutEnd(text: string, end: string): string {
  const trimmed = text.trimEnd();
  return trimmed.endsWith(end) ? trimmed.slice(0, -end.length) : text;
}

function dropBlankEnd(lines: string[]): void {
  while (lines.at(-1)?.trim() === '') lines.pop();
}
