import { expect, test } from 'vitest';
import { insertPlaceholder, type Placeholder } from './insert-placeholder.ts';

/** The selection stands between bars, or one bar for the caret. */
test.each<[string, Placeholder, string]>([
  ['|', '$1', '$1|'],
  ['Read|', '$ARGUMENTS', 'Read $ARGUMENTS|'],
  ['Read |it| now', '$1', 'Read $1| now'],
  ['Take |0 of them', '$1', 'Take $1| 0 of them'],
  ['Take |all', '$1', 'Take $1|all'],
  ['Take |all', '$ARGUMENTS', 'Take $ARGUMENTS| all'],
])('%j with %s is %j', (marked, placeholder, expected) => {
  const [before = '', selected = '', after] = marked.split('|');
  const start = before.length;
  const selection = { start, end: after === undefined ? start : start + selected.length };
  const inserted = insertPlaceholder(marked.replaceAll('|', ''), placeholder, selection);
  const { template = '', caret = 0 } = inserted ?? {};
  expect(`${template.slice(0, caret)}|${template.slice(caret)}`).toBe(expected);
});

test('a full template takes no placeholder unless it replaces something', () => {
  const full = 'x'.repeat(20_000);
  expect(insertPlaceholder(full, '$1', null)).toBeNull();
  expect(insertPlaceholder(full, '$1', { start: 0, end: 9 })?.caret).toBe(2);
});
