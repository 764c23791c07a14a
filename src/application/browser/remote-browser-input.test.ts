import { expect, test } from 'vitest';
import {
  framePoint,
  remoteBrowserAddress,
  remoteBrowserKey,
  wheelDelta,
} from './remote-browser-input.ts';

const view = { width: 1280, height: 720 };

test.each([
  // Twice as high as the picture, which lies in its middle.
  [{ left: 10, top: 0, width: 640, height: 720 }, [10, 180], { x: 0, y: 0 }],
  [{ left: 10, top: 0, width: 640, height: 720 }, [649.9, 539.9], { x: 1279, y: 719 }],
  [{ left: 10, top: 0, width: 640, height: 720 }, [300, 179], null],
  [{ left: 10, top: 0, width: 640, height: 720 }, [650, 300], null],
  [{ left: 0, top: 0, width: 2560, height: 720 }, [639, 0], null],
  [{ left: 0, top: 0, width: 2560, height: 720 }, [640, 0], { x: 0, y: 0 }],
] as const)('in %j the pointer at %j is over %j', (box, [x, y], point) => {
  expect(framePoint(box, view, x, y)).toEqual(point);
});

test.each([
  [{ key: 'a', ctrlKey: true }, 'Control+A'],
  [{ key: 'A', metaKey: true }, 'Control+A'],
  [{ key: 'a' }, null],
  [{ key: 'Tab', shiftKey: true }, 'Shift+Tab'],
  [{ key: 'Tab' }, 'Tab'],
  [{ key: 'F12' }, null],
])('the key %j is sent as %s', (press, key) => {
  const none = { ctrlKey: false, metaKey: false, shiftKey: false };
  expect(remoteBrowserKey({ ...none, ...press })).toBe(key);
});

test('only what such a browser may do is sent', () => {
  expect([5000, -5000, 1.5].map(wheelDelta)).toEqual([2000, -2000, 2]);
  const typed = [
    'localhost:3000',
    'ftp://a.test',
    'https://me:secret@a.test',
    'tarn-file://local/a',
  ];
  expect(typed.map(remoteBrowserAddress)).toEqual(['http://localhost:3000', null, null, null]);
});
