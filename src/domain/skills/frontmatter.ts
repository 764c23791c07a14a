/** The lines between dashes at the top of a Markdown file, as skills and notes have them. */

/** The field's own lines that follow its first one are indented or empty. */
export function continuationOf(lines: readonly string[], after: number): readonly string[] {
  const end = lines.findIndex((line, at) => at > after && !/^(?:[ \t]|$)/.test(line));
  const block = lines.slice(after + 1, end === -1 ? undefined : end);
  return block.slice(0, block.findLastIndex(line => line !== '') + 1);
}

/** The text of a field: what stands behind its name, and the lines that continue it. */
export function frontmatterValue(head: string, block: readonly string[]): string {
  const style = /^([|>])[+-]?$/.exec(head)?.[1];
  if (style) {
    const indents = block
      .filter(line => line.trim() !== '')
      .map(line => line.length - line.trimStart().length);
    const indent = indents.length === 0 ? 0 : Math.min(...indents);
    const lines = block.map(line => line.slice(indent));
    return style === '|' ? lines.join('\n') : oneLine(lines.join(' '));
  }
  const value = [head, ...block.map(line => line.trim())].join(' ').trim();
  if (value.length >= 2 && value.startsWith('"') && value.endsWith('"')) return quoted(value);
  if (value.length >= 2 && value.startsWith("'") && value.endsWith("'")) {
    return value.slice(1, -1).replaceAll("''", "'");
  }
  return value;
}

export function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** Without a byte-order mark, and with line feeds only. */
export function plainLines(text: string): string {
  return text.replace(/^\uFEFF/, '').replace(/\r\n?/g, '\n');
}

function quoted(value: string): string {
  try {
    return String(JSON.parse(value));
  } catch {
    return value.slice(1, -1);
  }
}
