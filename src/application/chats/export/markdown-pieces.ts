/** The text in one line, none of which a viewer takes for a tag. */
export function oneLine(text: string): string {
  return text.replaceAll(/\s+/g, ' ').trim().replaceAll('<', '\\<');
}

/** Fenced by more backticks than the text has in a row. */
export function inlineCode(text: string): string {
  const longest = Math.max(0, ...(text.match(/`+/g) ?? []).map(run => run.length));
  const fence = '`'.repeat(longest + 1);
  return longest === 0 ? fence + text + fence : `${fence} ${text} ${fence}`;
}

export function firstLine(text: string): string {
  return text.trim().split('\n', 1)[0] ?? '';
}

export function folded(title: string, body: string): string {
  return `<details><summary>${title}</summary>\n\n${body}\n\n</details>`;
}

export function quoted(...lines: readonly string[]): string {
  return lines.map(line => `> ${line}`.trimEnd()).join('\n');
}
