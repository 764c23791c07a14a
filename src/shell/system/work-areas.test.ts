import { expect, test } from 'vitest';
import { screensOf, strutsOf } from './work-areas.ts';

const left = { x: 0, y: 0, width: 1920, height: 1080 };
const right = { x: 1920, y: 0, width: 2560, height: 1440 };

test('with one monitor the free part of the desktop is its work area', () => {
  const free = { x: 0, y: 27, width: 1920, height: 1053 };
  const monitors = { desktop: left, all: [left], primary: left };
  expect(screensOf(monitors, free, [])).toEqual({ workAreas: [free], primary: free });
  expect(screensOf(monitors, null, []).primary).toEqual(left);
});

test('with two monitors each loses only the panels that stand on it', () => {
  const desktop = { x: 0, y: 0, width: 4480, height: 1440 };
  const monitors = { desktop, all: [left, right], primary: right };
  const struts = [
    // 40 pixels at the bottom of the left monitor, which ends 360 above the right one.
    ...strutsOf([0, 0, 0, 400, 0, 0, 0, 0, 0, 0, 0, 1919]),
    // 60 pixels at the left side of the right monitor.
    ...strutsOf([1980, 0, 0, 0, 0, 1439, 0, 0, 0, 0, 0, 0]),
    // 30 pixels along the top of both.
    ...strutsOf([0, 0, 30, 0, 0, 0, 0, 0, 0, 4479, 0, 0]),
  ];
  const rightArea = { x: 1980, y: 30, width: 2500, height: 1410 };
  expect(screensOf(monitors, { x: 1980, y: 30, width: 2500, height: 1010 }, struts)).toEqual({
    workAreas: [{ x: 0, y: 30, width: 1920, height: 1010 }, rightArea],
    primary: rightArea,
  });
});
