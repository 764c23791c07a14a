import { expect, test } from 'vitest';
import { formatRunTime } from './schedule-texts.ts';

test("a server's time zone that the window doesn't know leaves its runs readable", () => {
  expect(formatRunTime(0, 'en', 'Mars/Olympus')).toBe(formatRunTime(0, 'en'));
});
