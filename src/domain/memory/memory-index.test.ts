import { expect, test } from 'vitest';
import { memoryIndex, memorySummary } from './memory-index.ts';

test.each([
  ['## Travel  plans\r\nRome', 'Travel plans'],
  ['---\nname: x\ndescription: >-\n  Where we\n  go\n---\n# Other', 'Where we go'],
  ['---\ndescription: "Кофе \\"без\\" молока"\n---', 'Кофе "без" молока'],
  ['---\nname: x\n---\n\nText', 'Text'],
  ['---\nname: x\nno end', ''],
  ['```sh\nls\n```', 'ls'],
  ['x'.repeat(200), 'x'.repeat(120)],
])('%j is summed up as %j', (note, summary) => {
  expect(memorySummary(note)).toBe(summary);
});

test('an index that is full says so, and still takes what is short', () => {
  const long = Array.from({ length: 40 }, (_, at) => ({
    name: `note ${String(at).padStart(2, '0')}.md`,
    summary: 'x'.repeat(120),
  }));
  const index = memoryIndex([...long, { name: 'z.md', summary: '' }], false);
  expect(index.length).toBeLessThanOrEqual(4000);
  expect(index).toContain('\n- z.md\n');
  expect(index).toContain('The index is partial.');
  expect(memoryIndex([], false)).toContain('No entries yet.');
});
