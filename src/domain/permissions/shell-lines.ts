/** Nothing, a comment, or a change into a folder that is named in plain words. */
const HARMLESS = /^(?:#.*|cd(?:\s+(?:[\p{L}\p{N}_./~-]+|"[^"$`\\]*"|'[^']*'))?)?$/u;

/**
 * What a line holds besides the commands that were found in it. It may write files, or hide commands
 * of its own in an expression, so leave for the others doesn't cover it.
 */
export function besidesCommands(line: string, commands: readonly string[]): readonly string[] {
  return commands
    .toSorted((one, other) => other.length - one.length)
    .reduce((rest, command) => rest.replaceAll(command, ''), line)
    .split(/[;&|()\n]+/)
    .map(piece => piece.trim())
    .filter(piece => !HARMLESS.test(piece));
}
