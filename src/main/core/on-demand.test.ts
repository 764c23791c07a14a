import { AsyncLocalStorage } from 'node:async_hooks';
import { expect, test, vi } from 'vitest';
import { OnDemand } from './on-demand.ts';

test('a service that is still starting when the application closes is stopped, and nobody gets it', async () => {
  const start = Promise.withResolvers<string>();
  const stop = vi.fn();
  const service = new OnDemand(() => start.promise, stop);
  const loaded = expect(service.load()).rejects.toThrow('application-closing');
  const closed = service.close();
  start.resolve('service');
  await closed;
  expect(stop.mock.calls).toEqual([['service']]);
  await loaded;
});

test('a service that nobody needed never starts, not after the end either', async () => {
  const start = vi.fn(async () => 'service');
  const service = new OnDemand(start);
  await service.close();
  await expect(service.load()).rejects.toThrow('application-closing');
  expect(start).not.toHaveBeenCalled();
});

test('a service does not belong to the call that needs it first', async () => {
  const caller = new AsyncLocalStorage<string>();
  const service = new OnDemand(async () => {
    await new Promise(setImmediate);
    return { dialogsOpenFor: caller.getStore() };
  });
  const [loaded, after] = await caller.run('a window that closes soon', async () => [
    await service.load(),
    caller.getStore(),
  ]);
  expect(loaded).toEqual({ dialogsOpenFor: undefined });
  expect(after).toBe('a window that closes soon');
});
