import { expect, test } from 'vitest';
import {
  EMPTY_FILE_TABS,
  tabsAfterClose,
  tabsAfterCloseMany,
  tabsAfterOpen,
  tabsAfterRetarget,
  tabsToClose,
} from './file-tabs.ts';

test('the thirteenth file takes the place of the first, an open one stays where it is', () => {
  const paths = Array.from({ length: 13 }, (_, index) => `/${index}`);
  const open = paths.reduce(tabsAfterOpen, EMPTY_FILE_TABS);
  expect([open.tabs.length, open.tabs[0], open.active]).toEqual([12, '/1', '/12']);
  expect(tabsAfterOpen(open, '/1')).toEqual({ tabs: open.tabs, active: '/1' });
});

test('closing the active tab shows its neighbour', () => {
  const open = { tabs: ['a', 'b', 'c'], active: 'b' };
  expect(tabsAfterClose(open, 'b')).toEqual({ tabs: ['a', 'c'], active: 'c' });
  expect(tabsAfterClose({ ...open, active: 'c' }, 'c')).toEqual({ tabs: ['a', 'b'], active: 'b' });
  expect(tabsAfterClose({ tabs: ['a'], active: 'a' }, 'a')).toEqual(EMPTY_FILE_TABS);
  expect(tabsAfterClose(open, 'x')).toBe(open);
  expect(tabsToClose(open, 'b', 'right')).toEqual(['c']);
});

test.each([
  ['b', ['c', 'd'], 'b', 'b'],
  ['c', ['c', 'd'], 'a', 'a'],
  ['b', ['b', 'c'], 'b', 'd'],
  ['c', ['c', 'd'], 'c', 'b'],
])('with %s active, closing %s at %s shows %s', (active, closing, preferred, next) => {
  const open = { tabs: ['a', 'b', 'c', 'd'], active };
  expect(tabsAfterCloseMany(open, closing, preferred).active).toBe(next);
});

test('tabs follow a folder that moves, and close with one that is removed', () => {
  const open = { tabs: ['/a/x', '/ab', '/a/y', '/b/x'], active: '/a/y' };
  expect(tabsAfterRetarget(open, '/a', '/b')).toEqual({
    tabs: ['/b/x', '/ab', '/b/y'],
    active: '/b/y',
  });
  expect(tabsAfterRetarget(open, '/a', null)).toEqual({ tabs: ['/ab', '/b/x'], active: '/b/x' });
});
