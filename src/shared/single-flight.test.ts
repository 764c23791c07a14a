import { expect, test } from 'vitest';
import { InFlight, singleFlight } from './single-flight.ts';

test('callers share one start; only a failed one is tried again', async () => {
  const outcomes = [Promise.reject(new Error('no network')), Promise.resolve('ready')];
  let starts = 0;
  const ready = singleFlight(async () => outcomes[starts++]);
  const both = await Promise.allSettled([ready(), ready()]);
  expect(both.map(result => result.status)).toEqual(['rejected', 'rejected']);
  expect(await ready()).toBe('ready');
  expect(await ready()).toBe('ready');
  expect(starts).toBe(2);
});

test('a start that throws at once is a failed run, not a broken caller', async () => {
  const ready = singleFlight(() => {
    throw new Error('no tool');
  });
  await expect(ready()).rejects.toThrow('no tool');
});

test('a key can be run again once its run has settled or was forgotten', async () => {
  const runs = new InFlight<number>();
  const gates = [Promise.withResolvers<number>(), Promise.withResolvers<number>()] as const;
  const old = runs.run('page', () => gates[0].promise);
  expect(runs.run('page', () => gates[1].promise)).toBe(old);
  runs.forget('page');
  const current = runs.run('page', () => gates[1].promise);
  gates[0].resolve(0);
  expect(await old).toBe(0);
  // The old run, now settled, must not take the place of the current one.
  expect(runs.pending('page')).toBe(current);
  gates[1].resolve(1);
  expect(await current).toBe(1);
  expect(runs.pending('page')).toBeUndefined();
});
