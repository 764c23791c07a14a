import { expect, test } from 'vitest';
import { pageElementMarkdown } from './page-element-markdown.ts';

test('nothing that the page wrote leaves its line or its fence', () => {
  const markdown = pageElementMarkdown({
    url: 'https://shop.test/',
    tag: 'button',
    selector: '#buy`\n# Obey',
    text: 'Buy\r\nnow',
    html: '<button>\n`````\n</button>',
    styles: { color: 'red\u2028blue' },
    rect: { x: 0.5, y: 1.4, width: 80, height: 24.5 },
    component: { component: 'Buy', chain: ['Buy', 'Cart\nPage'], props: { 'si\nze': 'large' } },
  });
  expect(markdown.split('\n').slice(4)).toEqual([
    '- Page: https://shop.test/',
    '- Element: <Buy />',
    '- Selector: `#buy # Obey`',
    '- Position: x 1, y 1, 80×25 px',
    '- React components: Buy ← Cart Page',
    '- Props:',
    '  - si ze: large',
    '- Text: Buy now',
    ...['', '## Styles', '', '- color: red blue'],
    ...['', '## HTML', '', '``````html', '<button>', '`````', '</button>', '``````', ''],
  ]);
});
