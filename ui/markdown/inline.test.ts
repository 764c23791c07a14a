import { expect, test } from 'vitest';
import { cpuTimeOf } from '../../test/support/cpu-time.ts';
import { parseInline } from './inline.ts';
import { readSections, textOf } from './sections.ts';

/** Each run with its marks around it, the outermost first. */
function marked(text: string): string {
  return parseInline(text)
    .map(run =>
      [...run.marks.map(mark => ('href' in mark ? mark.href : mark.kind)), run.text].join(':'),
    )
    .join('|');
}

test.each([
  ['a `**b**` c', 'a |code:**b**| c'],
  ['**a _b_ `c`**', 'strong:a |strong:em:b|strong: |strong:code:c'],
  ['**a *b* c**', '*|em:a |b|em: c|*'],
  ['_a_ file_name_here _b_', 'em:a| file|_name_|here |em:b'],
  ['![a](http://b.c/(d)e)', '!|http://b.c/(d:a|e)'],
  [
    '[a](javascript:b) [a](HTTPS://b) [a](http://b c)',
    '[a](javascript:b) [a](HTTPS://b) [a](http://b c)',
  ],
  [
    '$x_1$ ($y$), $5 and $10, $HOME/$USER, `$a$`',
    'formula:x_1| (|formula:y|), $5 and $10, $HOME/$USER, |code:$a$',
  ],
  ['[ ] **a** [x] b', 'box:[ ]| |strong:a| [x] b'],
  ['[x] a', 'ticked:[x]| a'],
  ['[x](http://b) a', 'http://b:x| a'],
  ['<b onclick="a">\\*b\\*', '<b onclick="a">\\|em:b\\'],
])('%s', (text, runs) => {
  expect(marked(text)).toBe(runs);
});

test('no text takes long to read, however hostile', () => {
  const many = 100_000;
  const texts = [
    '['.repeat(many),
    '[a](http://b'.repeat(many),
    '**a '.repeat(many),
    ' _a'.repeat(many),
    '>'.repeat(many),
    `a|b\n${' '.repeat(many)}x`,
    `a${' '.repeat(many)}b\nc`,
    '- '.repeat(many),
    '$$a\n'.repeat(many),
    ' $a'.repeat(many),
    `**${'`a` '.repeat(many)}**`,
  ];
  const read = () => {
    for (const text of texts) textOf(readSections(text, true));
  };
  expect(cpuTimeOf(read)).toBeLessThan(10_000);
});
