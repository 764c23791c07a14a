import { expect, test, vi } from 'vitest';
import { chat } from '../../../../test/support/records/chat-records.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { createTaskEvents } from './task-events.ts';

test('while an agent works its notes wait, the newest eight, for the end of the turn', async () => {
  const { events, told, becomes, post } = notedChat({ status: 'running' });
  for (const text of '123456789') post(text);
  expect(told).toEqual([]);
  becomes({ status: 'done' });
  await vi.waitFor(() => expect(told.join('')).toBe('23456789'));

  becomes({ status: 'awaiting' });
  post('a');
  post('b');
  expect(events.take('chat')).toEqual(['a', 'b']);
  becomes({ status: 'done' });
  post('c');
  await vi.waitFor(() => expect(told.slice(8)).toEqual(['c']));
});

test.each<false | Error>([false, new Error('engine gone')])(
  'a note that the agent did not take goes first after the next turn: %s',
  async refusal => {
    const { told, becomes, post, refuse } = notedChat({ status: 'done' });
    refuse(refusal);
    post('first');
    post('second');
    becomes({ status: 'running' });
    await new Promise(setImmediate);
    expect(told).toEqual(['first']);
    becomes({ status: 'done' });
    await vi.waitFor(() => expect(told).toEqual(['first', 'first', 'second']));
  },
);

test('a chat that was put away is told nothing, also not when it comes back', async () => {
  const { events, becomes, post } = notedChat({ status: 'running' });
  post('early');
  becomes({ archivedAt: 1 });
  post('late');
  becomes({ archivedAt: null });
  expect(events.take('chat')).toEqual([]);
});

function notedChat(fields: Partial<ChatRecord>) {
  let current = chat('chat', fields);
  const told: string[] = [];
  const refusals: (false | Error)[] = [];
  const events = createTaskEvents({
    chat: () => current,
    async appNotice(_, text) {
      told.push(text);
      const refusal = refusals.shift();
      if (refusal instanceof Error) throw refusal;
      return refusal ?? true;
    },
  });
  return {
    events,
    told,
    post: (text: string) => events.post('chat', { source: 'task', text }),
    refuse: (refusal: false | Error) => refusals.push(refusal),
    becomes(changes: Partial<ChatRecord>) {
      current = { ...current, ...changes };
      events.onAgentEvent({ type: 'chat.updated', chat: current });
    },
  };
}
