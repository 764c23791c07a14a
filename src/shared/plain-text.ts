/** Cuts and escapes texts of any length, taking no character apart, in time that grows with their length. */

/** The text's beginning of at most `maximum` UTF-16 units. */
export function cutText(text: string, maximum: number): string {
  if (text.length <= maximum) return text;
  if (maximum <= 0) return '';
  const last = text.charCodeAt(maximum - 1);
  const splitsPair = last >= 0xd800 && last <= 0xdbff;
  return text.slice(0, splitsPair ? maximum - 1 : maximum);
}

/** The same with an ellipsis at the end, which counts, where something was cut off. */
export function cutWithEllipsis(text: string, maximum: number): string {
  return text.length <= maximum ? text : `${cutText(text, maximum - 1)}…`;
}

/** The text without the characters at its end that the pattern, made for one character, matches. */
export function withoutTrailing(text: string, character: RegExp): string {
  let end = text.length;
  while (end > 0 && character.test(text.charAt(end - 1))) end -= 1;
  return text.slice(0, end);
}

/** Without line breaks, nor more than one blank at a time. */
export function onOneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim();
}

/** The first line that says something, cut where it gets too long for a title. */
export function firstLine(text: string, maximum = 120): string {
  const [line = ''] = text.split(/\r?\n/).filter(each => each.trim() !== '');
  return cutWithEllipsis(line.trim().replace(/\s+/g, ' '), maximum);
}

/** The text as the content of an element. Quotes stay as they are, so it fits no attribute. */
export function escapeMarkup(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;');
}

/** One word of a POSIX shell that says exactly this. */
export function shellQuoted(text: string): string {
  return `'${text.replaceAll("'", "'\\''")}'`;
}

/** The source of a regular expression that matches exactly this text. */
export function escapeRegExp(text: string): string {
  return text.replace(/[.*+?^${}()|[\]\\]/g, '\\$&');
}
