import { expect, test } from 'vitest';
import { shortcutKey } from './shortcut-key.ts';

test.each([
  ['English with Caps Lock', 'A', 'KeyA', 'a'],
  ['Russian', 'ф', 'KeyA', 'a'],
  ['Russian with Shift', 'М', 'KeyV', 'v'],
  ['Russian', 'х', 'BracketLeft', '['],
  ['Russian', 'б', 'Comma', ','],
  ['Arabic', 'لا', 'KeyB', 'b'],
  ['Dvorak', 'c', 'KeyI', 'c'],
  ['Dvorak', ',', 'KeyW', ','],
  ['Dvorak', '[', 'Minus', '['],
  ['AZERTY', 'q', 'KeyA', 'q'],
  ['AZERTY', 'à', 'Digit0', '0'],
  ['AZERTY', 'Dead', 'BracketLeft', '['],
  ['AZERTY', '$', 'BracketRight', ']'],
  ['Bépo', 'z', 'BracketRight', 'z'],
  ['Neo', 'ArrowLeft', 'KeyS', 'ArrowLeft'],
])('%s: "%s" at %s is "%s"', (_, key, code, named) => {
  expect(shortcutKey({ key, code })).toBe(named);
});
