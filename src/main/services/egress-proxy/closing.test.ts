import { once } from 'node:events';
import { connect, type Socket } from 'node:net';
import { buffer } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { endThenDestroy } from './closing.ts';
import { serveTcp } from './fixtures/proxy.ts';

test('a slow reader gets all that was written, and has to go soon after', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => {
    vi.useRealTimers();
  });
  const size = 20_000_000;
  const accepted = Promise.withResolvers<Socket>();
  const port = await serveTcp(socket => {
    socket.write(Buffer.alloc(size));
    endThenDestroy(socket);
    accepted.resolve(socket);
  });
  const reader = connect({ port, host: '127.0.0.1', allowHalfOpen: true });
  const socket = await accepted.promise;
  vi.advanceTimersByTime(10_000);
  expect(await buffer(reader)).toHaveLength(size);
  expect(socket.destroyed).toBe(false);
  vi.advanceTimersByTime(5000);
  if (!socket.closed) await once(socket, 'close');
  reader.destroy();
});
