import { expect, test } from 'vitest';
import { clampSidebarWidth } from './default-settings.ts';

test.each([
  [219.6, 220],
  [420.4, 420],
  [300.5, 301],
  ['300', 288],
  [Number.NaN, 288],
  [Number.POSITIVE_INFINITY, 288],
])('a sidebar stored as %s wide is %d wide', (stored, width) => {
  expect(clampSidebarWidth(stored)).toBe(width);
});
