import { expect, test } from 'vitest';
import type { Rectangle } from '../../shell/shell.ts';
import { placeWindow, settleBounds } from './window-placement.ts';

const SCREEN = rectangle(0, 0, 1920, 1080);
const RIGHT_SCREEN = rectangle(1920, 0, 2560, 1400);
const FIRST_PLACE = rectangle(128, 20, 1664, 1040);

test.each([
  ['nothing is remembered', undefined, [SCREEN], FIRST_PLACE],
  [
    'its place is still there',
    rectangle(50, 60, 1000, 700),
    [SCREEN],
    rectangle(50, 60, 1000, 700),
  ],
  ['too little of its title bar shows', rectangle(-1900, 0, 2000, 900), [SCREEN], FIRST_PLACE],
  [
    'just enough of its title bar shows',
    rectangle(-1880, 0, 2000, 900),
    [SCREEN],
    rectangle(0, 0, 1920, 900),
  ],
  ['its title bar is under the screen', rectangle(100, 1041, 1000, 700), [SCREEN], FIRST_PLACE],
  [
    'a narrow window shows whole',
    rectangle(1820, 0, 100, 700),
    [SCREEN],
    rectangle(1020, 0, 900, 700),
  ],
  ['it is larger than its screen', rectangle(10, 10, 3000, 2000), [SCREEN], SCREEN],
  [
    'it lies mostly on the second screen',
    rectangle(1700, 0, 1000, 700),
    [SCREEN, RIGHT_SCREEN],
    rectangle(1920, 0, 1000, 700),
  ],
  ['its screen is gone', rectangle(2500, 100, 1000, 700), [SCREEN], FIRST_PLACE],
  ['the screen is tiny', undefined, [rectangle(0, 0, 800, 500)], rectangle(0, 0, 800, 500)],
])('a window opens in reach when %s', (_, bounds, workAreas, expected) => {
  const saved = bounds && { bounds, maximized: true };
  const placed = placeWindow(saved, { workAreas, primary: workAreas[0] ?? SCREEN });
  expect(placed).toEqual({ bounds: expected, maximized: saved !== undefined });
});

test.each([
  [
    'adds its frame',
    (asked: Rectangle) => ({ ...asked, y: asked.y + 28, x: asked.x + 4 }),
    FIRST_PLACE,
  ],
  ['has its own mind', () => SCREEN, SCREEN],
  [
    'makes it worse when asked again',
    (asked: Rectangle) => (asked.y === 20 ? { ...asked, y: 30 } : { ...asked, y: 500 }),
    { ...FIRST_PLACE, y: 30 },
  ],
])('a window settles as near as it can when the window manager %s', async (_, manage, expected) => {
  const window = {
    closed: false,
    state: { bounds: manage(FIRST_PLACE) },
    async setBounds(asked: Rectangle) {
      window.state = { bounds: manage(asked) };
    },
  };
  await settleBounds(window, FIRST_PLACE);
  expect(window.state.bounds).toEqual(expected);
});

function rectangle(x: number, y: number, width: number, height: number): Rectangle {
  return { x, y, width, height };
}
