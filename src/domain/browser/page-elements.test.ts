import { expect, test } from 'vitest';
import {
  markdownFence,
  pageElementFileName,
  pageElementLabel,
  singleLine,
} from './page-elements.ts';

const drawnBy = (component: string) => ({ component, chain: [], props: {} });

test('an element is named after its component, and its file by what systems accept', () => {
  expect(pageElementLabel({ tag: 'a', component: null, text: '' })).toBe('<a>');
  const text = 'x'.repeat(41);
  expect(pageElementLabel({ tag: 'a', component: drawnBy('Nav'), text })).toBe(
    `<Nav /> ${'x'.repeat(40)}…`,
  );
  expect(pageElementFileName({ tag: 'a', component: drawnBy('Nav Bar<x>') })).toBe(
    'element-NavBarx.md',
  );
  expect(pageElementFileName({ tag: 'a', component: drawnBy('<>') })).toBe('element-element.md');
});

test('what a page holds cannot leave its place in the text for the agent', () => {
  expect(markdownFence('a `````` b ```')).toBe('`'.repeat(7));
  expect(markdownFence('plain')).toBe('```');
  expect(singleLine('a\r\n\u2028b')).toBe('a b');
});
