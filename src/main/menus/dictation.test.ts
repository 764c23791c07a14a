import { expect, test, vi } from 'vitest';
import { setSystemDictation } from './dictation.ts';

test.each([
  ['linux', true, true, false, 0, 0],
  ['darwin', true, true, true, 1, 0],
  ['darwin', false, true, true, 0, 0],
  ['win32', true, true, true, 0, 1],
  ['win32', false, true, true, 0, 1],
  ['win32', true, false, false, 0, 1],
] as const)(
  'on %s, turned on %s: the keys work %s',
  async (os, on, works, answer, actions, keys) => {
    const sendAction = vi.fn(async () => {});
    const pressKeys = vi.fn(async () => works);
    expect(await setSystemDictation(on, { os, sendAction, pressKeys })).toBe(answer);
    expect([sendAction, pressKeys].map(({ mock }) => mock.calls.length)).toEqual([actions, keys]);
  },
);
