import { expect, test } from 'vitest';
import {
  HIGHLIGHT_TEXT_MAX,
  highlightCode,
  highlightLines,
  highlightTogether,
} from './highlight.ts';

test.each([null, 'klingon', 'xml', 'markdown'])(
  'markup in code stays text (%s)',
  async language => {
    const html = await highlightCode('<img src="x" onerror=a&b>', language);
    expect(html.replace(/<\/?span[^>]*>/g, '').replaceAll('&quot;', '"')).toBe(
      '&lt;img src="x" onerror=a&amp;b&gt;',
    );
  },
);

test('a text over the limit stays plain', async () => {
  const longest = '1'.padEnd(HIGHLIGHT_TEXT_MAX);
  expect(await highlightCode(longest, 'json')).toContain('<span');
  expect(await highlightCode(`${longest} `, 'json')).not.toContain('<span');
  expect((await highlightLines([longest], 'json'))[0]).not.toContain('<span');
});

test('each line of a comment is a whole piece of markup in its colour', async () => {
  expect(await highlightTogether(['/* a', 'b */ c'], 'typescript')).toEqual([
    '<span class="hljs-comment">/* a</span>',
    '<span class="hljs-comment">b */</span> c',
  ]);
});
