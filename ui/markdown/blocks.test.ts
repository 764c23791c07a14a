import { expect, test } from 'vitest';
import { parseMarkdown } from './blocks.ts';

test.each([
  [
    'a fence runs to the end',
    '```ts more\na\n\n# b',
    [{ kind: 'code', lang: 'ts', code: 'a\n\n# b' }],
  ],
  ['a heading may be empty', '# \r\n####  b #', [h(1, ''), h(4, 'b #')]],
  ['these are no headings', '##### a\n#b', [p('##### a\n#b')]],
  ['rules', '---\n *** \n- - -\n___', [{ kind: 'hr' }, { kind: 'hr' }, ul('- -'), p('___')]],
  [
    'a table takes every line with a bar',
    'a | b\n---\n| 1 || 2 |\nx|\ny',
    [{ kind: 'table', head: ['a', 'b'], rows: [['1', '', '2'], ['x']] }, p('y')],
  ],
  ['one hyphen makes no table', 'a|b\n-', [p('a|b\n-')]],
  ['lists are flat', '  - a\n* b\n  c', [ul('a', 'b'), p('  c')]],
  ['numbers are counted anew', '3. a\n7) b', [ol('a', 'b')]],
  [
    'steps go on behind what stands between them',
    '1. a\n   - b\n2. c\n\n3. d\n# e\n4. f',
    [
      ol('a'),
      { ...ul('b'), depths: [1] },
      { ...ol('c'), start: 2 },
      { ...ol('d'), start: 3 },
      h(1, 'e'),
      ol('f'),
    ],
  ],
  [
    'steps go on behind steps of their own',
    '1. a\n  - b\n    1. c\n    2. d\n  - e\n2. f',
    [
      ol('a'),
      { ...ul('b'), depths: [1] },
      { ...ol('c', 'd'), depths: [2, 2] },
      { ...ul('e'), depths: [1] },
      { ...ol('f'), start: 2 },
    ],
  ],
  [
    'items are set in under the one before them',
    '- a\n  - b\n\t\t- c\n   - d\n - e\n\nf\n  - g',
    [{ ...ul('a', 'b', 'c', 'd', 'e'), depths: [0, 1, 2, 1, 0] }, p('f'), ul('g')],
  ],
  [
    'formulas stand between their signs, which have to close',
    'a\n$$\nx\n\ny $$\n$$z$$\n```math\nt\n```\n$$a$$ b\n$$',
    [p('a'), formula('x\n\ny'), formula('z'), formula('t'), p('$$a$$ b\n$$')],
  ],
  ['a quote ends a paragraph', 'a\n+ b\n> c\n>>d', [p('a\n+ b'), { kind: 'quote', text: 'c\n>d' }]],
])('%s', (_, source, blocks) => {
  expect(parseMarkdown(source)).toEqual(blocks);
});

function h(level: number, text: string) {
  return { kind: 'h', level, text };
}

function formula(source: string) {
  return { kind: 'formula', source };
}

function p(text: string) {
  return { kind: 'p', text };
}

function ul(...items: readonly string[]) {
  return { kind: 'ul', items };
}

function ol(...items: readonly string[]) {
  return { kind: 'ol', items };
}
