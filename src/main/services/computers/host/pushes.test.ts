import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { question } from '../../../../../test/support/records/chat-records.ts';
import type { PeerChat } from '../../../../domain/computers/peer-views.ts';
import { DEFAULT_REMOTE_CONTROL_POLICY } from '../../../../domain/computers/policy.ts';
import type { StreamEvent } from '../../../../domain/ports/port-events.ts';
import { SecureChannel } from '../channel/secure-channel.ts';
import { FollowedFeed } from './followed-feed.ts';
import { HostRights } from './host-rights.ts';
import { HostSession } from './host-session.ts';
import { UploadRoom } from './peer-uploads.ts';
import { PortEventFeed } from './port-event-feed.ts';

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

/** A way to the other side that can be full. */
function link() {
  const waiting: (() => void)[] = [];
  const told: unknown[] = [];
  let isFull = false;
  return {
    told,
    whenClear: (act: () => void) => (isFull ? waiting.push(act) : act()),
    fill: () => {
      isFull = true;
    },
    clear() {
      isFull = false;
      for (const act of waiting.splice(0)) act();
    },
  };
}

test('of a message that changes while the link is full only the newest state is sent', () => {
  const { told, whenClear, fill, clear } = link();
  const feed = new FollowedFeed({
    whenClear,
    send: event => told.push(event),
    isShown: () => true,
  });
  feed.follow('chat');
  fill();
  for (let index = 0; index < 100; index += 1) {
    feed.update(question('first', `state ${index}`));
    if (index === 0) feed.update(question('second', 'once'));
    vi.advanceTimersByTime(80);
  }
  expect(told).toEqual([]);
  clear();
  expect(told).toMatchObject([
    { type: 'message', chat_id: 'chat', message: { id: 'first', text: 'state 99' } },
    { type: 'message', chat_id: 'chat', message: { id: 'second' } },
  ]);
});

test('a feed that was read anew, or has too much to tell, is read anew over there too', () => {
  const { told, whenClear } = link();
  const feed = new FollowedFeed({
    whenClear,
    send: event => told.push(event),
    isShown: () => true,
  });
  feed.follow('a');
  feed.update(question('early', ''));
  feed.reset();
  feed.update(question('late', ''));
  vi.advanceTimersByTime(80);
  for (let index = 0; index <= 2000; index += 1) feed.update(question(`${index}`, ''));
  vi.advanceTimersByTime(80);
  feed.update(question('of a', ''));
  feed.follow('b');
  vi.advanceTimersByTime(80);
  expect(told).toEqual([
    { type: 'stale', chat_id: 'a' },
    { type: 'stale', chat_id: 'a' },
  ]);
});

test('events stop for good with the right to drive, and what was lost is named once', () => {
  const { told, whenClear } = link();
  let isAllowed = true;
  const feed = new PortEventFeed({
    whenClear,
    send: ({ event }) => event.port !== 'browser' && told.push(event.port) > 0,
    sendResync: () => told.push('resync'),
    isAllowed: () => isAllowed,
  });
  const notice: StreamEvent = { port: 'notify', chatId: 'chat' };
  const tell = (...events: readonly StreamEvent[]) => {
    for (const event of events) feed.add(event);
    vi.advanceTimersByTime(80);
  };
  tell(notice);
  feed.switch(true);
  tell(notice, { port: 'browser', url: 'too large' }, notice);
  tell(...Array<StreamEvent>(2001).fill(notice), notice);
  expect(told).toEqual(['notify', 'resync', 'resync', 'notify']);
  isAllowed = false;
  tell(notice);
  isAllowed = true;
  tell(notice);
  expect(told).toHaveLength(4);
});

test('while the link is full the chats wait, and are told once as they are in the end', () => {
  const { told, whenClear, fill, clear } = link();
  let policy = DEFAULT_REMOTE_CONTROL_POLICY;
  const rights = new HostRights({
    policy: () => policy,
    restricted: () => false,
    approvalCode: async () => 'invalid',
    chat: () => null,
  });
  const channel = new SecureChannel('channel', 'phone', { write() {}, whenClear });
  vi.spyOn(channel, 'event').mockImplementation(event => told.push(event));
  const session = new HostSession(channel, rights, new UploadRoom());
  let updatedAt = 0;
  const chats = (): readonly PeerChat[] => [
    { id: 'chat', title: '', status: 'idle', updatedAt, project: null, waiting: 0 },
  ];
  fill();
  while (updatedAt < 100) {
    updatedAt += 1;
    session.tellChats(chats);
  }
  clear();
  expect(told).toMatchObject([{ type: 'chats', chats: [{ updatedAt: 100 }] }]);

  fill();
  session.tellChats(chats);
  policy = { ...policy, blocked: ['phone'] };
  clear();
  expect(told).toHaveLength(1);
});
