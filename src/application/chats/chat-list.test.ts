import { expect, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { forkTree, groupChatsByDay } from './chat-list.ts';

test('groups by local days, the newest first, and pinned chats whatever their age', () => {
  const day = (date: number, ms = 0) => new Date(2026, 2, date).getTime() + ms;
  const chats = [
    chat('week', { updatedAt: day(4) }),
    chat('earlier', { updatedAt: day(4, -1) }),
    chat('midnight', { updatedAt: day(10) }),
    chat('morning', { updatedAt: day(10, 5) }),
    chat('yesterday', { updatedAt: day(10, -1) }),
    chat('pinned', { pinned: true }),
  ];
  const groups = groupChatsByDay(chats, day(10, 9));
  expect(groups.map(({ key, chats }) => `${key}: ${chats.map(({ id }) => id)}`)).toEqual([
    'pinned: pinned',
    'today: morning,midnight',
    'yesterday: yesterday',
    'week: week',
    'earlier: earlier',
  ]);
  expect(groupChatsByDay([], day(10))).toEqual([]);
});

// "ba" is the chat b, forked from a; "b11" its row at depth 1 with one fork.
test.each([
  ['indents no deeper than three levels', 'ed dc cb ba a', [], 'a01 b11 c21 d31 e30'],
  ['hides all that descends from a collapsed chat', 'a ba cb da e', ['a'], 'a02 e00'],
  ['shows chats that name each other once', 'ab ba', [], 'a01 b11'],
  ['takes a chat without its source for a root', 'ax bb', [], 'a00 b00'],
])('%s', (_, links, collapsed, rows) => {
  const chats = links
    .split(' ')
    .map(([id = '', forkSource]) => chat(id, forkSource ? { forkSource } : {}));
  const tree = forkTree(chats, new Set(collapsed));
  expect(tree.map(row => `${row.chat.id}${row.depth}${row.forks}`).join(' ')).toBe(rows);
});
