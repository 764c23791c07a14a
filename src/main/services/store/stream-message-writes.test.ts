import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { answer, question } from '../../../../test/support/records/chat-records.ts';
import { StreamMessageWrites } from './stream-message-writes.ts';

const LONG = 64 * 1024;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Writes into a list what a full disk doesn't refuse. */
function writesTo(written: string[]) {
  const disk = { full: new Set<string>() };
  const failures: unknown[] = [];
  const writes = new StreamMessageWrites(
    (chatId, message) => {
      if (disk.full.has(message.id)) throw new Error('disk full');
      const text = message.role === 'user' ? message.text : message.modelId;
      written.push(`${chatId} ${message.id} ${text}`);
    },
    error => failures.push(error),
  );
  return { writes, disk, failures };
}

function long(id: string, version: string, length = LONG) {
  return { ...answer(id, 'x'.repeat(length)), modelId: version };
}

test('a long answer that streams is written at checkpoints, in its newest version', () => {
  const written: string[] = [];
  const { writes } = writesTo(written);
  writes.put('chat', long('a', '1'), true);
  vi.advanceTimersByTime(50);
  writes.put('chat', long('b', '1'), true);
  writes.put('chat', long('a', '2'), true);
  vi.advanceTimersByTime(74);
  expect(written).toEqual([]);
  vi.advanceTimersByTime(1);
  expect(written).toEqual(['chat a 2', 'chat b 1']);
  vi.advanceTimersByTime(5000);
  expect(written).toHaveLength(2);
});

test.each([
  ['a shorter answer', long('a', '1', LONG - 1), true],
  ['an answer that has ended', long('a', '1'), false],
  ["the user's own words", question('a', '1'), true],
])('%s is written at once', (_, message, streams) => {
  const written: string[] = [];
  writesTo(written).writes.put('chat', message, streams);
  expect(written).toEqual(['chat a 1']);
});

test('an older version never comes after a newer one', () => {
  const written: string[] = [];
  const { writes, disk, failures } = writesTo(written);
  writes.put('chat', long('a', '1'), true);
  disk.full.add('a');
  expect(() => writes.put('chat', long('a', '2'), false)).toThrow('disk full');
  vi.advanceTimersByTime(125);
  vi.advanceTimersByTime(1000);
  expect(failures).toHaveLength(2);
  disk.full.clear();
  vi.advanceTimersByTime(1000);
  expect(written).toEqual(['chat a 2']);
});

test('one message that cannot be written holds back nothing but what follows it in its chat', () => {
  const written: string[] = [];
  const { writes, disk } = writesTo(written);
  for (const id of ['a', 'b', 'c']) writes.put('one', long(id, '1'), true);
  writes.put('two', long('d', '1'), true);
  disk.full.add('b');
  vi.advanceTimersByTime(125);
  expect(written).toEqual(['one a 1', 'two d 1']);
  disk.full.clear();
  writes.flush('one');
  expect(written).toEqual(['one a 1', 'two d 1', 'one b 1', 'one c 1']);
});

test('what was dropped is not written any more', () => {
  const written: string[] = [];
  const { writes } = writesTo(written);
  writes.put('one', long('a', '1'), true);
  writes.put('two', long('b', '1'), true);
  writes.discard('one');
  vi.advanceTimersByTime(125);
  expect(written).toEqual(['two b 1']);
  writes.put('two', long('b', '2'), true);
  writes.clear();
  expect(vi.getTimerCount()).toBe(0);
});
