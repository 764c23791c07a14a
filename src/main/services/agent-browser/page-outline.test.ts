import { expect, test } from 'vitest';
import { type AxNode, nodeLike, outlineOf } from './page-outline.ts';

const node = (nodeId: string, role: string, name = '', fields: Partial<AxNode> = {}): AxNode => ({
  nodeId,
  role: { value: role },
  name: { value: name },
  ...fields,
});

test('an outline shows what can be read and used, each text once', () => {
  const nodes = [
    node('1', 'RootWebArea', 'Shop', { childIds: ['2', '5'] }),
    node('2', 'generic', '', { parentId: '1', childIds: ['3', '6'] }),
    node('3', 'link', ' To \n the cart', {
      parentId: '2',
      childIds: ['4'],
      backendDOMNodeId: 7,
      properties: [
        { name: 'focusable', value: { value: true } },
        { name: 'checked', value: { value: 'mixed' } },
        { name: 'expanded', value: { value: true } },
      ],
    }),
    node('4', 'StaticText', 'To the cart', { parentId: '3', childIds: ['7'] }),
    node('7', 'InlineTextBox', 'To the', { parentId: '4' }),
    node('5', 'slider', 'Price', { parentId: '1', value: { value: 0 }, backendDOMNodeId: 8 }),
    node('6', 'button', 'Hidden', { parentId: '2', ignored: true, backendDOMNodeId: 9 }),
  ];
  expect(outlineOf(nodes, 'https://shop.example/')).toBe(
    [
      'Page: "Shop" https://shop.example/',
      '- RootWebArea "Shop"',
      '  - link "To the cart" (expanded) [ref=e7]',
      '  - slider "Price" = "0" [ref=e8]',
    ].join('\n'),
  );
});

test.each([
  ['many things', 2000, 'x', 801],
  ['long texts', 2000, 'x'.repeat(150), 151],
])('a page of %s is cut, and says so', (_, count, text, lines) => {
  const ids = Array.from({ length: count }, (_, at) => String(at + 2));
  const nodes = [
    node('1', 'RootWebArea', '', { childIds: ids }),
    ...ids.map(id => node(id, 'heading', text, { parentId: '1' })),
  ];
  const outline = outlineOf(nodes, 'about:blank').split('\n');
  expect(outline).toHaveLength(lines);
  expect(outline.at(-1)).toContain('the page is longer');
});

test('a page that nests as deep as it likes is read', () => {
  const nodes = Array.from({ length: 50_000 }, (_, at) =>
    node(String(at), 'generic', '', { parentId: String(at - 1), childIds: [String(at + 1)] }),
  );
  expect(outlineOf([...nodes, node('50000', 'button', 'Deep')], 'a')).toContain('- button "Deep"');
});

test('only the one element that is the same is found again', () => {
  const nodes = [
    node('1', 'button', 'Save', { backendDOMNodeId: 1 }),
    node('2', 'button', 'Add', { backendDOMNodeId: 2 }),
    node('3', 'button', 'Add', { backendDOMNodeId: 3 }),
    node('4', 'button', '', { backendDOMNodeId: 4 }),
  ];
  const found = (name: string) => nodeLike(nodes, { role: 'button', name });
  expect([found('Save'), found('Add'), found('')]).toEqual([1, undefined, undefined]);
});
