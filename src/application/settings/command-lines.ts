/** The words of a command that the user typed. Quotes hold words together; nothing is escaped. */
export function splitCommandLine(line: string): readonly string[] {
  const words = line.match(/(?:'[^']*(?:'|$)|"[^"]*(?:"|$)|[^\s'"])+/g) ?? [];
  return words.map(word => word.replace(/'([^']*)(?:'|$)|"([^"]*)(?:"|$)/g, '$1$2'));
}
