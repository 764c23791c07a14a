import { expect, test } from 'vitest';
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
  ['that was stopped', true],
])('a conversation %s is summed up to the end', async (_, isRead) => {
  const history = [said('u1', 1, 'Tell me'), answered('a1', 2, 'All')];
  const { context, env, feed, hear, hearMessage, sessions, state } = followedChat(
    { status: 'stopped' },
    request => Response.json(request === `GET /session/${SESSION}/message` ? history : []),
  );
  state.stopped = true;
  if (isRead) for (const message of history) hearMessage(message);
  else context.sessions.delete(SESSION);
  const idleSession = async () => ({ env, sid: SESSION, directory: '/' });
  await compactChat(context, { idleSession }, sessions, CHAT);
  expect(context.chat(CHAT)?.status).toBe('running');
  hearMessage(answered('a2', 4, 'Summary', { summary: true }));
  hear('session.idle', { sessionID: SESSION });
  expect(context.chat(CHAT)?.status).toBe('done');
  expect(feed()).toEqual(['user: Tell me', 'done: All, Summary']);
});
