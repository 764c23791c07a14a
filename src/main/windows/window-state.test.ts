import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { disposableFolder } from '../../../test/support/disposable-folder.ts';
import { readSavedWindow } from './window-state.ts';

const bounds = { x: -10, y: 21, width: 1000, height: 700 };

test.each([
  ['', undefined],
  ['null', undefined],
  ['{"maximized":true}', undefined],
  ['{"bounds":{"x":0,"y":0,"width":1000}}', undefined],
  ['{"bounds":{"x":0,"y":0,"width":0,"height":700}}', undefined],
  ['{"bounds":{"x":1e999,"y":0,"width":1000,"height":700}}', undefined],
  ['{"bounds":{"x":-10.5,"y":20.5,"width":1000,"height":700}}', { bounds, maximized: false }],
  [JSON.stringify({ bounds, maximized: true }), { bounds, maximized: true }],
  [JSON.stringify({ bounds, maximized: 'yes' }), { bounds, maximized: false }],
])('only a place that makes sense is remembered: %s', (text, saved) => {
  using folder = disposableFolder();
  const file = join(folder.path, 'window-state.json');
  expect(readSavedWindow(file)).toBeUndefined();
  writeFileSync(file, text);
  expect(readSavedWindow(file)).toEqual(saved);
});
