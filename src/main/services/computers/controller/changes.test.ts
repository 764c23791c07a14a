import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  Controlling,
  DrivenComputer,
} from '../../../../../test/support/computers/driven-computer.ts';
import type { DeferredMessage } from '../../../../domain/computers/deferred-message.ts';
import type { PeerOutcome } from '../../../../domain/computers/peer-views.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';

let other: DrivenComputer;
let here: Controlling;

beforeEach(() => {
  vi.useFakeTimers();
  other = new DrivenComputer('other');
  here = new Controlling([other]);
});
afterEach(() => {
  here.controller.close();
  vi.useRealTimers();
});

/** The other computer acts, and its answer never arrives. */
async function losingTheAnswer<Result>(change: () => Promise<Result>): Promise<Result> {
  other.answers['chat.send'] = () => {
    here.controller.closePeer('other');
    return {};
  };
  return change();
}

const states = () => here.told('outcome').map(({ outcome }) => outcome.state);

test.each<[string, unknown, Partial<PeerOutcome>]>([
  ['done', { state: 'done' }, { state: 'done' }],
  ['refused', { state: 'rejected', error: 'busy' }, { state: 'rejected', error: 'busy' }],
  ['never received', { state: 'not-found' }, { state: 'rejected', error: 'mutation-not-found' }],
])('the receipt tells that a change without an answer was %s', async (_, receipt, fate) => {
  const { controller } = here;
  const sent = await losingTheAnswer(() => controller.changes.send('other', 'chat_1', 'Hello'));
  expect(sent).toMatchObject({ state: 'unknown', error: 'remote-control-channel-closed' });

  // While it still runs there, nobody knows.
  other.answers['receipt.status'] = () => ({ state: 'running' });
  await controller.views.open('other', null);
  await vi.waitFor(() => expect(other.asked('receipt.status')).toHaveLength(1));
  expect(controller.outcomes.list()).toEqual([sent]);

  other.answers['receipt.status'] = () => receipt;
  await controller.views.open('other', null);
  await vi.waitFor(() => expect(here.told('outcome').at(-1)?.outcome).toMatchObject(fate));
  expect(other.asked('receipt.status').at(-1)).toEqual({ request_id: sent.requestId });
  expect(other.asked('chat.send')).toHaveLength(1);
  expect(controller.outcomes.list()).toHaveLength(fate.state === 'done' ? 0 : 1);
});

const kept: DeferredMessage = {
  id: '5f0c0c0e-8d6b-4c3e-9a57-0f8d3f3f9d11',
  deviceId: 'other',
  chatId: 'chat_1',
  text: 'Hello',
  createdAt: 1,
  expiresAt: 2,
};
const unconfirmed = {
  requestId: kept.id,
  state: 'unknown',
  error: 'remote-control-deferred-delivery-unconfirmed',
};

test('a kept message without an answer stays unknown even when its receipt is missing', async () => {
  const { controller } = here;
  const sent = await losingTheAnswer(() => controller.sendDeferred(kept, () => true));
  expect(sent).toMatchObject(unconfirmed);
  await controller.views.open('other', null);
  await vi.waitFor(() => expect(other.asked('receipt.status')).toHaveLength(1));
  await controller.recoverDeferred(kept);
  expect(controller.outcomes.list()).toMatchObject([unconfirmed]);
  expect(other.asked('chat.send')).toHaveLength(1);
});

test('a kept message goes out only after it was noted as sent', async () => {
  const { changes } = here.controller;
  const noted = vi.fn(() => {
    expect(other.asked('chat.send')).toHaveLength(0);
    return true;
  });
  expect(await changes.sendDeferred(kept, () => false)).toMatchObject({
    state: 'rejected',
    error: 'remote-control-deferred-unavailable',
  });
  const fullDisk = () => {
    throw new Error('full');
  };
  await expect(changes.sendDeferred(kept, fullDisk)).rejects.toThrow('full');
  expect(here.told('outcome').at(-1)?.outcome.error).toBe('remote-control-deferred-save-failed');

  expect((await changes.sendDeferred(kept, noted)).state).toBe('done');
  expect(noted).toHaveBeenCalledOnce();
  expect(other.asked('chat.send')).toEqual([
    { request_id: kept.id, chat_id: 'chat_1', text: 'Hello' },
  ]);
});

test('an answer names what was made, and a refusal its reason', async () => {
  const { changes } = here.controller;
  other.answers['chat.create'] = () => ({ chat_id: 'chat_2' });
  expect(await changes.createChat('other', 'chat_1', 'Go on')).toMatchObject({
    state: 'done',
    createdChatId: 'chat_2',
  });
  other.answers['chat.create'] = () => ({ chat_id: 'not an id' });
  expect(await changes.createChat('other', 'chat_1', 'Go on')).not.toHaveProperty('createdChatId');
  other.answers['chat.stop'] = () => {
    throw new RemoteError('forbidden');
  };
  expect(await changes.stop('other', 'chat_1')).toMatchObject({
    state: 'rejected',
    error: 'forbidden',
  });
  expect(states()).toEqual(['pending', 'done', 'pending', 'done', 'pending', 'rejected']);
});

test('the oldest of a hundred failures makes room, and what still waits always stays', async () => {
  const { changes, outcomes } = here.controller;
  const waiting = Promise.withResolvers<unknown>();
  other.answers['chat.compact'] = () => waiting.promise;
  const compacting = changes.compact('other', 'chat_1');
  other.answers['chat.stop'] = () => {
    throw new RemoteError('forbidden');
  };
  for (let count = 0; count < 101; count += 1) await changes.stop('other', `chat_${count}`);
  const chats = outcomes.list().map(({ chatId }) => chatId);
  expect([chats.length, ...chats.slice(0, 2)]).toEqual([100, 'chat_1', 'chat_2']);
  waiting.resolve({});
  await compacting;
});

test('nothing is told of a computer that was forgotten meanwhile', async () => {
  const { changes, outcomes } = here.controller;
  const answer = Promise.withResolvers<unknown>();
  other.answers['chat.stop'] = () => answer.promise;
  const stopping = changes.stop('other', 'chat_1');
  await vi.waitFor(() => expect(other.asked('chat.stop')).toHaveLength(1));
  here.controller.forget('other');
  expect((await stopping).state).toBe('unknown');
  expect(states()).toEqual(['pending']);
  expect(outcomes.list()).toEqual([]);
});
