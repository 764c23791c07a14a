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
