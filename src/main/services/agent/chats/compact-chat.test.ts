import { expect, test, vi } from 'vitest';
import {
  answered,
  CHAT,
  followedChat,
  SESSION,
  said,
} from '../../../../../test/support/agent/followed-chat.ts';
import { compactChat } from './compact-chat.ts';

test.each([
  ['that this run has not read yet', false],
  ['that was stopped and taken back', true],
])('a conversation %s is summed up to the end', async (_, isRead) => {
  const history = [said('u1', 1, 'Tell me'), answered('a1', 2, 'All')];
  const { context, env, feed, hear, hearMessage, sessions, state } = followedChat(
    { status: 'stopped', revertedFrom: 'u2' },
    request => Response.json(request === `GET /session/${SESSION}/message` ? history : []),
  );
  state.stopped = true;
  if (isRead) for (const message of history) hearMessage(message);
  else context.sessions.delete(SESSION);
  const environment = { idleSession: async () => ({ env, sid: SESSION, directory: '/' }) };
  const undo = { dropRedo: vi.fn() };
  await compactChat({ context, environment, sessions, undo }, CHAT);
  expect(context.chat(CHAT)).toMatchObject({ status: 'running', revertedFrom: null });
  expect(undo.dropRedo).toHaveBeenCalledWith(CHAT);
  hearMessage(answered('a2', 4, 'Summary', { summary: true }));
  hear('session.idle', { sessionID: SESSION });
  expect(context.chat(CHAT)?.status).toBe('done');
  expect(feed()).toEqual(['user: Tell me', 'done: All, Summary']);
});
