import { expect, test } from 'vitest';
import { chat } from '../../../../test/support/records/chat-records.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { WorkingChats } from './working-chats.ts';

test('whoever listens hears how many chats are at work, and each change once', () => {
  const working = new WorkingChats(() => [chat('earlier', { status: 'running' })]);
  const early: number[] = [];
  working.onActivity(count => early.push(count));
  const becomes = (id: string, status: ChatRecord['status']) =>
    working.onAgentEvent({ type: 'chat.updated', chat: chat(id, { status }) });

  expect(early).toEqual([]);
  becomes('new', 'running');
  becomes('new', 'awaiting');
  const late: number[] = [];
  working.onActivity(count => late.push(count));
  becomes('new', 'done');
  working.onAgentEvent({ type: 'chat.removed', chatId: 'earlier' });
  working.onAgentEvent({ type: 'chats.reset', chats: [chat('other', { status: 'awaiting' })] });
  expect(early).toEqual([2, 1, 0, 1]);
  expect(late).toEqual([2, 1, 0, 1]);
});
