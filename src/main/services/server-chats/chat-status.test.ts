import { expect, test } from 'vitest';
import {
  idleRemoteReply,
  observeIdleRemoteReply,
  reconcileRemoteDelivery,
  remoteChatStatus,
  type ServerChatSigns,
} from './chat-status.ts';
import type { Delivery } from './journal-records.ts';

const NOTHING: ServerChatSigns = {
  serverState: 'idle',
  waiting: false,
  interrupted: false,
  unconfirmedDelivery: false,
  unfinishedIdleReply: false,
  hasDelivery: false,
  projectPrompt: 'none',
  lastFailure: undefined,
  stopped: false,
  hasHistory: true,
};

function sent(state: Delivery['state']): Delivery {
  return { messageId: 'msg_1', digest: 'd', createdAt: 0, state };
}

test.each([
  ['waits for the server', 'intent', 'idle', {}, 10, 'intent', 'running'],
  ['is given up', 'intent', 'idle', {}, 31, 'unknown', 'error'],
  [
    'turns up after its answer was lost',
    'unknown',
    'idle',
    { seen: true },
    20,
    'accepted',
    'running',
  ],
  ['turns up and is never worked on', 'unknown', 'idle', { seen: true }, 31, 'unknown', 'error'],
  ['is worked on', 'unknown', 'retry', {}, 31, 'running', 'running'],
  ['has been worked on', 'running', 'idle', { seen: true }, 31, undefined, 'done'],
  [
    'is answered while more is done',
    'intent',
    'busy',
    { seen: true, done: true },
    1,
    undefined,
    'running',
  ],
] as const)('a message %s', (_, before, serverState, signs, seconds, after, status) => {
  const { delivery, unknown } = reconcileRemoteDelivery(sent(before), {
    serverState,
    userObserved: 'seen' in signs,
    replyCompleted: 'done' in signs,
    now: seconds * 1000,
  });
  expect(delivery?.state).toBe(after);
  const hasDelivery = delivery !== undefined;
  expect(
    remoteChatStatus({ ...NOTHING, serverState, unconfirmedDelivery: unknown, hasDelivery }),
  ).toBe(status);
});

test.each([
  ['a new chat', { hasHistory: false }, 'idle'],
  ['an open card, whatever else is wrong', { waiting: true, interrupted: true }, 'awaiting'],
  [
    'a refused message behind other work',
    { projectPrompt: 'refused', serverState: 'busy' },
    'running',
  ],
  ['a refused message', { projectPrompt: 'refused' }, 'error'],
  ['an answer that was broken off', { lastFailure: 'aborted' }, 'stopped'],
  ['an answer that failed before the stop', { lastFailure: 'failed', stopped: true }, 'error'],
] as const)('%s shows in the status', (_, signs, status) => {
  expect(remoteChatStatus({ ...NOTHING, ...signs })).toBe(status);
});

test('an answer on which nobody works counts as cut off after half a minute without a change', () => {
  const reply = { id: 'msg_2', parentId: 'msg_1' };
  const signs = {
    serverState: 'idle',
    stopped: false,
    waiting: false,
    hasProjectPrompt: false,
    reply,
    lastUserId: 'msg_1',
    pendingMessageId: undefined,
  } as const;
  expect(idleRemoteReply(signs)).toBe(reply);
  expect(idleRemoteReply({ ...signs, pendingMessageId: 'msg_3' })).toBeUndefined();

  const seen = { reply: reply.id, revision: 1, now: 0 };
  const isKnown = () => false;
  const first = observeIdleRemoteReply(seen, undefined, isKnown);
  expect(observeIdleRemoteReply({ ...seen, now: 29_900 }, first.mark, isKnown).interrupted).toBe(
    false,
  );
  const changed = observeIdleRemoteReply(
    { ...seen, revision: 2, now: 30_000 },
    first.mark,
    isKnown,
  );
  expect(changed.interrupted).toBe(false);
  expect(observeIdleRemoteReply({ ...seen, now: 30_000 }, first.mark, isKnown).interrupted).toBe(
    true,
  );
  expect(observeIdleRemoteReply(seen, undefined, () => true).interrupted).toBe(true);
});
