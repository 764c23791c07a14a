import { expect, test } from 'vitest';
import { SerialQueue } from './serial-queue.ts';

test('work of one key waits for earlier work, even one that fails; other keys do not', async () => {
  const queue = new SerialQueue();
  const events: string[] = [];
  const gate = Promise.withResolvers<void>();
  const first = queue.run('chat', async () => {
    events.push('first begins');
    await gate.promise;
    events.push('first fails');
    throw new Error('first');
  });
  const second = queue.run('chat', () => events.push('second'));
  await queue.run('other chat', () => events.push('other chat'));
  gate.resolve();
  const unforced = queue.run('chat', (forced = false) => forced);
  await expect(first).rejects.toThrow('first');
  expect(await unforced).toBe(false);
  await second;
  expect(events).toEqual(['first begins', 'other chat', 'first fails', 'second']);
});
