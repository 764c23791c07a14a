import { afterEach, expect, test, vi } from 'vitest';
import { setVisibleInterval } from './visible-interval.ts';

afterEach(() => {
  vi.useRealTimers();
});

test('a page that is hidden asks nothing, and catches up once when it is shown', () => {
  vi.useFakeTimers();
  const page = Object.assign(new EventTarget(), { visibilityState: 'hidden' });
  const tick = vi.fn();
  const stop = setVisibleInterval(tick, 100, { page: page as unknown as Document });
  vi.advanceTimersByTime(250);
  expect(tick).toHaveBeenCalledTimes(0);

  page.visibilityState = 'visible';
  page.dispatchEvent(new Event('visibilitychange'));
  page.dispatchEvent(new Event('visibilitychange'));
  expect(tick).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(50);
  expect(tick).toHaveBeenCalledTimes(2);

  stop();
  vi.advanceTimersByTime(500);
  expect(tick).toHaveBeenCalledTimes(2);
});
