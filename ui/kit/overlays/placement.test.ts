import { expect, test } from 'vitest';
import { type Place, placeAtPoint, placePopover } from './placement.ts';

const WINDOW = { width: 800, height: 600 };
const HIGH = { left: 50, right: 90, top: 100, bottom: 130 };
const MIDDLE = { left: 700, right: 740, top: 285, bottom: 315 };
const LOW = { left: 50, right: 90, top: 500, bottom: 530 };

type Case = readonly [
  name: string,
  ...place: readonly [...Parameters<typeof placePopover>],
  expected: Place,
];

test.each<Case>([
  ['below', HIGH, box(200, 300), WINDOW, 'start', 'bottom', 4, at(50, 134, 458)],
  [
    'below for want of room above',
    HIGH,
    box(200, 300),
    WINDOW,
    'start',
    'top',
    4,
    at(50, 134, 458),
  ],
  [
    'above for want of room below',
    LOW,
    box(200, 300),
    WINDOW,
    'start',
    'bottom',
    4,
    at(50, 196, 488),
  ],
  ['lower, on the larger side', LOW, box(200, 550), WINDOW, 'start', 'bottom', 4, at(50, 8, 488)],
  [
    'below where both are equal',
    MIDDLE,
    box(80, 600),
    WINDOW,
    'start',
    'top',
    4,
    at(700, 319, 273),
  ],
  ['by the right edges', MIDDLE, box(200, 90), WINDOW, 'end', 'top', 6, at(540, 189, 271)],
  [
    'inside the right margin',
    MIDDLE,
    box(200, 90),
    WINDOW,
    'start',
    'bottom',
    4,
    at(592, 319, 273),
  ],
  [
    'from the left margin if too wide',
    HIGH,
    box(790, 90),
    WINDOW,
    'end',
    'bottom',
    4,
    at(8, 134, 458),
  ],
  [
    'inside a window lower than its margins',
    HIGH,
    box(200, 90),
    box(800, 12),
    'start',
    'bottom',
    4,
    at(50, 8, 0),
  ],
])('an anchored box stands %s', (_, anchor, size, window, align, placement, gap, expected) => {
  expect(placePopover(anchor, size, window, align, placement, gap)).toEqual(expected);
});

test.each([
  ['at the point', { x: 100, y: 200 }, box(200, 300), at(100, 200, 584)],
  ['pushed out of the corner', { x: 790, y: 590 }, box(200, 300), at(592, 292, 584)],
  ['from the top margin if too high', { x: 100, y: 590 }, box(200, 900), at(100, 8, 584)],
])('a box for a point stands %s', (_, point, size, expected) => {
  expect(placeAtPoint(point, size, WINDOW)).toEqual(expected);
});

function box(width: number, height: number) {
  return { width, height };
}

function at(left: number, top: number, maxHeight: number): Place {
  return { left, top, maxHeight };
}
