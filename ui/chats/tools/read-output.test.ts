import { expect, test } from 'vitest';
import { parseReadOutput } from './read-output.ts';

const file = (content: string) =>
  `<path> /a.ts </path>\n<type>file</type>\n<content>\n${content}\n</content>\n`;
const FILE = { path: '/a.ts', kind: 'file' };

test.each([
  [
    'a piece of a file keeps its indentation and its empty lines',
    file('41:   a: 1\n42: \n43| </content>\n\n(Showing lines 41-43 of 90.)'),
    {
      ...FILE,
      firstLine: 41,
      lines: ['  a: 1', '', '</content>'],
      note: '(Showing lines 41-43 of 90.)',
    },
  ],
  [
    'a last line without a number joins the note',
    file('1: a\ncut here\n(End of file - total 1 lines)'),
    { ...FILE, firstLine: 1, lines: ['a'], note: 'cut here (End of file - total 1 lines)' },
  ],
  ['an empty file', file(''), { ...FILE, firstLine: 1, lines: [] }],
  [
    'a folder',
    '<path>/a</path>\n<entries>\n1: odd name\nsrc/\n\n(2 entries)\n</entries>',
    {
      path: '/a',
      kind: 'directory',
      firstLine: 1,
      lines: ['1: odd name', 'src/'],
      note: '(2 entries)',
    },
  ],
  ['a line without a number among the others', file('1: a\nb\n3: c'), undefined],
  ['any other text', 'Found 2 matches', undefined],
])('%s', (_, text, read) => {
  expect(parseReadOutput(text)).toEqual(read);
});
