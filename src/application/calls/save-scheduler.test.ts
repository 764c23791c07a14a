import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SaveScheduler } from './save-scheduler.ts';

beforeEach(() => vi.useFakeTimers());
afterEach(() => vi.useRealTimers());

test('a field is saved once it rests, and what comes during a save is saved once after it', async () => {
  const saves = new SaveScheduler();
  const saved: string[] = [];
  const held = Promise.withResolvers<void>();
  const type = (text: string) =>
    saves.schedule('title', async () => {
      saved.push(text);
      if (text === 'abc') await held.promise;
    });
  for (const text of ['a', 'ab', 'abc']) {
    type(text);
    await vi.advanceTimersByTimeAsync(200);
  }
  expect([saved, saves.state()]).toEqual([[], 'saving']);
  await vi.advanceTimersByTimeAsync(600);
  expect(saved).toEqual(['abc']);
  for (const text of ['abcd', 'abcde']) {
    type(text);
    await vi.advanceTimersByTimeAsync(700);
  }
  const flushed = saves.flush();
  expect(saved).toEqual(['abc']);
  held.resolve();
  expect(await flushed).toBe(true);
  expect([saved, saves.state()]).toEqual([['abc', 'abcde'], 'saved']);
});

test('what has failed is told, and is saved when the user tries again', async () => {
  const saves = new SaveScheduler();
  const states: string[] = [];
  saves.subscribe(() => states.push(saves.state()));
  let disk = 'full';
  saves.schedule('title', async onCause => {
    if (disk === 'full') onCause('disk-full');
    return disk !== 'full';
  });
  saves.schedule('speaker:s1', () => Promise.reject(new Error('gone')));
  expect(await saves.flush()).toBe(false);
  expect([saves.state(), saves.error]).toEqual(['error', 'disk-full']);
  disk = 'empty';
  expect(await saves.retry()).toBe(false);
  expect(saves.error).toEqual(new Error('gone'));
  saves.schedule('speaker:s1', async () => true);
  expect(await saves.retry()).toBe(true);
  expect(states).toEqual(['saving', 'error', 'saving', 'error', 'saving', 'saved']);
});
