import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../../../test/support/temporary-folder.ts';
import { mergeTransferText } from './merge-text.ts';

const LINES = Array.from({ length: 20 }, (_, index) => `line ${index + 1}\n`);
const TEXT = LINES.join('');
const withLine = (number: number, line: string) => LINES.with(number - 1, line).join('');
const OVERLAP = 'overlapping-local-and-remote-changes';

test.each([
  ['first and last line', TEXT, withLine(20, 'mine'), withLine(1, 'theirs\n')],
  ['lines that come and go', TEXT, `new\n${TEXT}`, LINES.toSpliced(9, 2).join('')],
  [
    'the second of two equal blocks',
    TEXT + TEXT,
    `mine\n${TEXT}${TEXT}`,
    TEXT + withLine(9, 'x\n'),
  ],
  [
    'marks and ends of Windows',
    '\ufeffa\r\nb\r\nc\r\nd\r\ne',
    '\ufeffA\r\nb\r\nc\r\nd\r\ne',
    '\ufeffa\r\nb\r\nc\r\nd\r\nE',
  ],
])('%s: changes that lie apart are joined as git joins them', async (_, base, local, remote) => {
  const folder = temporaryFolder();
  for (const [name, text] of Object.entries({ base, local, remote })) {
    writeFileSync(join(folder, name), text);
  }
  const joined = execFileSync('git', ['merge-file', '-p', 'local', 'base', 'remote'], {
    cwd: folder,
  });
  expect(await merged(base, local, remote)).toEqual({ text: joined.toString() });
});

test.each([
  ['the same line', withLine(5, 'mine\n'), withLine(5, 'theirs\n'), OVERLAP],
  ['lines with two between them', withLine(5, 'mine\n'), withLine(8, 'theirs\n'), OVERLAP],
  ['a line of a removed part', withLine(5, 'mine\n'), LINES.toSpliced(2, 9).join(''), OVERLAP],
  ['what is no text', `${TEXT}\0`, withLine(5, 'x'), 'binary-local-and-remote-changes'],
])(
  '%s: changes that may know of each other are left to the user',
  async (_, local, remote, reason) => {
    expect(await merged(TEXT, local, remote)).toEqual({ reason });
  },
);

function merged(...texts: readonly [string, string, string]) {
  const [base, local, remote] = texts.map(text => Buffer.from(text));
  return mergeTransferText(base ?? Buffer.of(), local ?? Buffer.of(), remote ?? Buffer.of());
}
