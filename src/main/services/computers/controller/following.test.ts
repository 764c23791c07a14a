import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  Controlling,
  DrivenComputer,
} from '../../../../../test/support/computers/driven-computer.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';

const chat = {
  id: 'chat_1',
  title: 'A task',
  status: 'idle',
  updatedAt: 1,
  project: null,
  waiting: 0,
};
const message = { id: 'msg_1', role: 'user', createdAt: 1, text: 'Hello', attachments: [] };

let other: DrivenComputer;
let here: Controlling;

beforeEach(() => {
  vi.useFakeTimers();
  other = new DrivenComputer('other');
  other.answers['chats.list'] = () => ({ chats: [chat] });
  other.answers['chat.messages'] = () => ({ messages: [message], truncated: true });
  here = new Controlling([other]);
});
afterEach(() => {
  here.controller.close();
  vi.useRealTimers();
});

const feeds = (count: number) => vi.waitFor(() => expect(here.told('feed')).toHaveLength(count));

test('an opened chat is read and then followed', async () => {
  const view = await here.controller.views.open('other', 'chat_1');
  expect(view).toMatchObject({ chats: [chat], level: 'drive', desktopActions: true, error: null });
  expect(other.asked('subscribe')).toEqual([{ chat_id: 'chat_1' }]);
  await feeds(1);
  expect(here.told('feed')[0]?.feed).toEqual({
    deviceId: 'other',
    chatId: 'chat_1',
    messages: [message],
    truncated: true,
  });

  other.channel?.event({ type: 'message', chat_id: 'chat_1', message });
  other.channel?.event({ type: 'unheard of' });
  other.channel?.event({ type: 'chats', chats: [] });
  await vi.waitFor(() => expect(here.told('view')).toHaveLength(2));
  expect(here.told('message')).toEqual([
    { type: 'message', deviceId: 'other', chatId: 'chat_1', message },
  ]);
  expect(here.controller.view('other')?.chats).toEqual([]);
});

test('however often a feed goes stale while it is read, it is read once more', async () => {
  await here.controller.views.open('other', 'chat_1');
  await feeds(1);
  const reading = Promise.withResolvers<unknown>();
  other.answers['chat.messages'] = () => reading.promise;
  const stale = (chatId: string) => other.channel?.event({ type: 'stale', chat_id: chatId });
  stale('chat_2');
  for (let times = 0; times < 4; times += 1) stale('chat_1');
  await vi.waitFor(() => expect(other.asked('chat.messages')).toHaveLength(2));
  reading.resolve({ messages: [], truncated: false });
  await feeds(3);
  expect(other.asked('chat.messages').map(({ chat_id }) => chat_id)).toEqual(
    Array(3).fill('chat_1'),
  );
});

test('a computer of an earlier version is asked for its chats more plainly', async () => {
  other.answers['chats.list'] = parameters => {
    if (Object.keys(parameters).length > 0) throw new RemoteError('invalid');
    return { chats: [chat] };
  };
  expect((await here.controller.views.open('other', null)).chats).toEqual([chat]);
  expect(other.asked('chats.list')).toHaveLength(3);
});

test.each<[string, DrivenComputer['reach'], string]>([
  ['cannot be reached', 'offline', 'remote-control-peer-offline'],
  ['never answers', 'silent', 'remote-control-peer-unreachable'],
])('a computer that %s keeps its last lists, with the reason', async (_, reach, error) => {
  await here.controller.views.open('other', null);
  here.controller.closePeer('other');
  other.reach = reach;
  const opening = here.controller.views.open('other', null);
  await vi.advanceTimersByTimeAsync(15_000);
  expect(await opening).toMatchObject({ chats: [chat], error });

  other.reach = 'online';
  here.controller.reconnectPeer('other');
  await vi.waitFor(() => expect(here.controller.view('other')?.error).toBeNull());
});

test('only the newest opening of a computer is told', async () => {
  const first = here.controller.views.open('other', 'chat_1');
  const second = here.controller.views.open('other', 'chat_2');
  expect((await first).error).toBe('remote-control-peer-unknown');
  expect((await second).error).toBeNull();
  await feeds(1);
  expect(here.told('view')).toHaveLength(1);
  expect(here.told('feed')[0]?.feed.chatId).toBe('chat_2');
});

test('a followed chat is followed again after ten quiet minutes, once anything is asked', async () => {
  await here.controller.views.open('other', 'chat_1');
  await feeds(1);
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(other.channel?.closed).toBe(true);

  await here.controller.files.browseComputer('other', null, false).catch(() => {});
  await feeds(2);
  expect(other.asked('subscribe')).toHaveLength(2);
  other.channel?.event({ type: 'message', chat_id: 'chat_1', message });
  await vi.waitFor(() => expect(here.told('message')).toHaveLength(1));
});
