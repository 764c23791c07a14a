/**
 * Colours and movements of the cursor; titles and links, which end in a bell or another code; any
 * other code, also one whose end is still to come. Each character is looked at once: what Node.js
 * has for this takes minutes for some outputs.
 */
const CODES = new RegExp(
  [
    String.raw`(?:\x1b\[|\x9b)[0-?]*[ -/]*[@-~]?`,
    String.raw`\x1b\][^\x07\x1b]*(?:\x07|\x1b\\)`,
    String.raw`\x1b[ -/]*[0-~]?`,
  ].join('|'),
  'g',
);

/** What a command printed, without what it told the terminal. */
export function withoutTerminalCodes(output: string): string {
  return output.replace(CODES, '');
}

/** A carriage return writes its line anew, as progress does: what stays is the last state. */
export function withLastLineStates(output: string): string {
  if (!output.includes('\r')) return output;
  return output
    .split('\n')
    .map(line => line.split('\r').findLast(state => state !== '') ?? '')
    .join('\n');
}
