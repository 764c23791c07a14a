import { expect, test } from 'vitest';
import { keyEvents } from './key-events.ts';

test.each([
  ['Control+a', { key: 'a', code: 'KeyA', windowsVirtualKeyCode: 65, modifiers: 2 }],
  ['Shift + Tab', { key: 'Tab', code: 'Tab', windowsVirtualKeyCode: 9, modifiers: 8 }],
  ['Shift+a', { key: 'a', code: 'KeyA', windowsVirtualKeyCode: 65, modifiers: 8, text: 'a' }],
  ['.', { key: '.', code: '', modifiers: 0, text: '.' }],
  ['😀', { key: '😀', code: '', modifiers: 0, text: '😀' }],
])('%s', (keys, expected) => {
  const [down, up] = keyEvents(keys);
  expect(down).toEqual({ type: 'keyDown', ...expected });
  expect(up).toEqual({ ...down, type: 'keyUp', text: undefined });
});

test.each([
  ['+', 'Name a key'],
  ['enter', 'Unknown key enter'],
  ['Control', 'Unknown key Control'],
  ['control+a', 'Unknown modifier control'],
])('%s is no key', (keys, reason) => {
  expect(() => keyEvents(keys)).toThrow(reason);
});
