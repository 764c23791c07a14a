import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  Controlling,
  DrivenComputer,
} from '../../../../../test/support/computers/driven-computer.ts';
import type { Presence } from '../../../../domain/computers/devices.ts';
import { DEFERRED_TTL_MS } from '../../../../domain/computers/limits.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { type DeferredLists, DeferredMessages } from './deferred-messages.ts';

let other: DrivenComputer;
let disk: DeferredLists;
let presence: Presence;
let controllers: Controlling[];

beforeEach(() => {
  vi.useFakeTimers();
  other = new DrivenComputer('other');
  disk = { deferred: [], deferredInFlight: [] };
  presence = 'sleeping';
  controllers = [];
});
afterEach(() => {
  for (const { controller } of controllers) controller.close();
  vi.useRealTimers();
});

/** The application starts, with what its last run left on the disk. */
function started(save: (lists: Partial<DeferredLists>) => void = keep) {
  const here = new Controlling([other]);
  controllers.push(here);
  const messages = new DeferredMessages({
    stored: () => disk,
    save,
    publish: () => {},
    assertPeer: () => {},
    presence: () => presence,
    isActive: () => true,
    isAllowed: () => true,
    send: (message, beforeDispatch) => here.controller.sendDeferred(message, beforeDispatch),
    recover: message => here.controller.recoverDeferred(message),
  });
  return { here, messages };
}

function keep(lists: Partial<DeferredLists>): void {
  disk = { ...disk, ...lists };
}

const arrived = () => other.asked('chat.send').map(({ text }) => text);

test('messages wait for their computer and arrive in the order in which they were written', async () => {
  const { messages } = started();
  for (const text of ['one', 'two', 'three']) {
    messages.defer('other', 'chat_1', text);
    vi.advanceTimersByTime(1);
  }
  other.reach = 'offline';
  await messages.flush('other');
  expect([arrived(), messages.messages.length]).toEqual([[], 3]);

  other.reach = 'online';
  await Promise.all([messages.flush('other'), messages.flush('other')]);
  expect([arrived(), messages.messages]).toEqual([['one', 'two', 'three'], []]);
  presence = 'online';
  messages.defer('other', 'chat_1', 'at once');
  await vi.waitFor(() => expect(arrived()).toHaveLength(4));
});

test.each<[string, boolean, unknown, object]>([
  ['after it arrived', true, { state: 'done' }, { state: 'done' }],
  [
    'before it left',
    false,
    { state: 'not-found' },
    { state: 'unknown', error: 'remote-control-deferred-delivery-unconfirmed' },
  ],
])(
  'a message whose sending was killed %s is not sent again',
  async (_, hasArrived, receipt, fate) => {
    const first = started(lists => {
      // Killed right after it has noted the message as sent: it writes nothing more.
      if (disk.deferredInFlight.length > 0) return;
      keep(lists);
      if (disk.deferredInFlight.length > 0 && !hasArrived) other.reach = 'silent';
    });
    other.answers['chat.send'] = () => new Promise(() => {});
    for (const text of ['one', 'two', 'three']) first.messages.defer('other', 'chat_1', text);
    void first.messages.flush('other');
    await vi.waitFor(() => expect(disk.deferredInFlight).toHaveLength(1));
    await vi.waitFor(() => expect(arrived()).toHaveLength(hasArrived ? 1 : 0));
    first.here.controller.close();

    other.reach = 'online';
    delete other.answers['chat.send'];
    other.answers['receipt.status'] = () => receipt;
    const { here, messages } = started();
    expect(messages.checkingIds).toHaveLength(1);
    expect(() => messages.cancel(messages.checkingIds[0] ?? '')).toThrow('deferred-sending');
    await messages.flush('other');
    expect(arrived()).toEqual(hasArrived ? ['one', 'two', 'three'] : ['two', 'three']);
    expect(here.told('outcome')[0]?.outcome).toMatchObject(fate);
    expect(disk).toEqual({ deferred: [], deferredInFlight: [] });
  },
);

test('a message that cannot be noted as sent is not sent', async () => {
  let isFull = false;
  const { messages } = started(lists => {
    if (isFull) throw new Error('full');
    keep(lists);
  });
  messages.defer('other', 'chat_1', 'one');
  isFull = true;
  await messages.flush('other');
  expect([arrived(), messages.messages.length, messages.sendingIds]).toEqual([[], 1, []]);
  isFull = false;
  await messages.flush('other');
  expect(arrived()).toEqual(['one']);
});

test('a message can be taken back until it is on its way, and one that is refused is dropped', async () => {
  const { here, messages } = started();
  messages.defer('other', 'chat_1', 'back');
  messages.defer('other', 'chat_1', 'refused');
  const [back = '', refused = ''] = messages.messages.map(({ id }) => id);
  messages.cancel(back);
  expect(() => messages.cancel(back)).toThrow('deferred-unavailable');
  other.answers['chat.send'] = () => {
    expect(() => messages.cancel(refused)).toThrow('deferred-sending');
    throw new RemoteError('unknown-chat');
  };
  await messages.flush('other');
  expect([arrived(), messages.messages]).toEqual([['refused'], []]);
  expect(here.controller.outcomes.list()).toMatchObject([
    { requestId: refused, state: 'rejected', error: 'unknown-chat' },
  ]);
});

test('so many messages wait for a computer, for a day', () => {
  const { messages } = started();
  expect(() => messages.defer('other', 'chat_1', ' \n')).toThrow('empty-message');
  for (let count = 0; count < 20; count += 1) messages.defer('other', 'chat_1', 'Hello');
  expect(() => messages.defer('other', 'chat_1', 'Hello')).toThrow('deferred-limit');
  messages.defer('third', 'chat_1', 'Hello');
  vi.advanceTimersByTime(DEFERRED_TTL_MS);
  expect(messages.messages).toEqual([]);
  messages.defer('other', 'chat_1', 'Hello');
  expect(disk.deferred).toHaveLength(1);
});
