import { expect, test, vi } from 'vitest';
import { followEvents } from './follow-events.ts';

const pauses = vi.hoisted((): number[] => []);
vi.mock('node:timers/promises', () => ({
  setTimeout: async (delay: number) => void pauses.push(delay),
}));

test('a stream is opened again soon after it has worked, and ever later while it fails', async () => {
  const abort = new AbortController();
  const attempts = ['works', 'refuses', 'refuses', 'refuses', 'refuses', 'works', 'says nothing'];
  const taken: string[] = [];
  await followEvents<string>(
    {
      signal: abort.signal,
      isOver: () => abort.signal.aborted,
      async open() {
        const attempt = attempts.shift();
        if (attempt === undefined) abort.abort();
        if (attempt === 'refuses') throw new Error(attempt);
        const events = attempt === 'works' ? [attempt] : [];
        return {
          stream: (async function* () {
            yield* events;
          })(),
        };
      },
      take: event => taken.push(event) > 0,
    },
    0,
  );
  expect(pauses).toEqual([1000, 2000, 5000, 15_000, 15_000, 1000, 2000]);
  expect(taken).toEqual(['works', 'works']);
});
