import { expect, test } from 'vitest';
import type { MessageRecord } from './chat-records.ts';
import {
  isSameOrInside,
  lastRecapHeadline,
  midnightBefore,
  recapHeadline,
  visibleMessages,
} from './chat-rules.ts';

test('an undo hides its message and what followed; one of an unknown message hides nothing', () => {
  const messages = [{ id: 'a' }, { id: 'b' }, { id: 'c' }];
  expect(visibleMessages(messages, 'b')).toEqual([{ id: 'a' }]);
  expect(visibleMessages(messages, 'a')).toEqual([]);
  expect(visibleMessages(messages, 'x')).toBe(messages);
  expect(visibleMessages(messages, null)).toBe(messages);
});

test.each([
  ['Moved 3.5 GB\nof photos.  Two failed.', 'Moved 3.5 GB of photos.'],
  ['Done', 'Done'],
  ['x'.repeat(200), `${'x'.repeat(159)}…`],
])('the headline of the recap %j', (recap, headline) => {
  expect(recapHeadline(recap)).toBe(headline);
});

test('only the newest answer tells the headline of a chat', () => {
  const answer = (id: string, ...recaps: readonly string[]): MessageRecord => ({
    id,
    role: 'assistant',
    createdAt: 0,
    modelId: 'm',
    parts: recaps.map(recap => ({ type: 'recap', id: recap, recap, ask: null, actions: [] })),
    status: 'done',
    usage: null,
    error: null,
  });
  expect(lastRecapHeadline([answer('1', 'Old.', 'New. More.')])).toBe('New.');
  expect(lastRecapHeadline([answer('1', 'Old.'), answer('2')])).toBeNull();
});

test.each([
  ['C:\\Work\\a', 'c:/work/', true],
  ['/work', '/work/', true],
  ['/workshop', '/work', false],
  ['/Work/a', '/work', false],
  ['/work', '/', true],
  ['/work', '', false],
])('%s lies in "%s": %s', (path, folder, inside) => {
  expect(isSameOrInside(path, folder)).toBe(inside);
});

test('days are counted by the calendar, across months and changes of the clock', () => {
  const noon = new Date(2026, 3, 2, 12).getTime();
  expect(midnightBefore(noon, 0)).toBe(new Date(2026, 3, 2).getTime());
  expect(midnightBefore(noon, 7)).toBe(new Date(2026, 2, 26).getTime());
});
