/** Commands as the user types them, without a shell that would read more into them. */

/** The words of a command that the user typed. Quotes hold words together; nothing is escaped. */
export function splitCommandLine(line: string): readonly string[] {
  const words = line.match(/(?:'[^']*(?:'|$)|"[^"]*(?:"|$)|[^\s'"])+/g) ?? [];
  return words.map(word => word.replace(/'([^']*)(?:'|$)|"([^"]*)(?:"|$)/g, '$1$2'));
}

/** As the user would have to type them: `splitCommandLine` gives the same words back. */
export function joinCommandLine(words: readonly string[]): string {
  return words.map(quoted).join(' ');
}

function quoted(word: string): string {
  return word === '' || /[\s'"]/.test(word) ? `'${word.replaceAll("'", `'"'"'`)}'` : word;
}
