const MAX_TOOL_TEXT_LENGTH = 60_000;

/** Tells how much was cut off. */
export function clampText(text: string, max = MAX_TOOL_TEXT_LENGTH): string {
  if (text.length <= max) return text;
  return `${text.slice(0, max)}\n… (truncated, ${text.length - max} more characters)`;
}

/** On one line, and not longer than the limit. */
export function shorten(text: string, limit: number): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > limit ? `${line.slice(0, limit)}…` : line;
}
