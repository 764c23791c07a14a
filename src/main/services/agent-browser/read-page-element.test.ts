import { expect, onTestFinished, test } from 'vitest';
import { forgetSecret, rememberSecret } from '../log/secrets.ts';
import { readElementBox, readPageElement } from './read-page-element.ts';

const RECT = { x: -5, y: 0, width: 10, height: 20 };
const ANSWER = { tag: 'my-button', selector: '#go', text: 'Go', html: '<my-button>', rect: RECT };
const read = (changes: object) => readPageElement({ ...ANSWER, ...changes }, 'https://x.example/');

test.each<readonly [string, object]>([
  ['the whole document', { tag: 'html' }],
  ['a made-up name', { tag: 'Div' }],
  ['a name without end', { tag: 'a'.repeat(65) }],
  ['no text', { text: undefined }],
  ['a size beyond all numbers', { rect: { ...RECT, width: Number.POSITIVE_INFINITY } }],
  ['no place', { rect: null }],
])('a page that answers %s has no element there', (_, changes) => {
  expect(read(changes)).toBeNull();
});

test('what a page says of an element is held within bounds', () => {
  const styles = Object.fromEntries(
    Array.from({ length: 45 }, (_, at) => [`name-${at}`, at === 3 ? 3 : 'x']),
  );
  const props = JSON.parse('{"__proto__": "x", "label": "Go"}');
  const chain = ['', ...Array.from({ length: 12 }, (_, at) => `C${at}`)];
  const element = read({
    text: 'x'.repeat(300),
    styles,
    react: { component: 'Button', chain, props },
  });
  expect(element?.text).toBe(`${'x'.repeat(201)}…`);
  expect(Object.keys(element?.styles ?? {})).toHaveLength(39);
  expect(element?.component).toEqual({
    component: 'Button',
    chain: ['C0', 'C1', 'C2', 'C3', 'C4', 'C5', 'C6'],
    props: { label: 'Go' },
  });
  expect(read({ react: { component: '' } })?.component).toBeNull();
  expect(readElementBox({ ...ANSWER, react: { component: 'Button' } }, 'a')).toEqual({
    selector: '#go',
    name: '<Button />',
    rect: RECT,
  });
});

test('no secret comes along, whole or cut', () => {
  const secret = 'correct-horse-battery';
  rememberSecret(secret);
  onTestFinished(() => forgetSecret(secret));
  const element = read({
    text: `${secret}.`,
    html: `<b>${secret.slice(0, 12)}…`,
    react: { component: 'A', props: { token: secret } },
  });
  expect(JSON.stringify(element)).not.toContain('correct');
});
