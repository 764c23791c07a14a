import { AsyncLocalStorage } from 'node:async_hooks';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import {
  Controlling,
  DrivenComputer,
} from '../../../../../test/support/computers/driven-computer.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';

const KIB = 1024;
const windows = new AsyncLocalStorage<string>();

let other: DrivenComputer;
let here: Controlling;

beforeEach(() => {
  vi.useFakeTimers();
  other = new DrivenComputer('other');
  here = new Controlling([other], {
    shell: async (deviceId, method, parameters) => ({
      deviceId,
      method,
      parameters,
      window: windows.getStore(),
    }),
  });
});
afterEach(() => {
  here.controller.close();
  vi.useRealTimers();
});

const call = (method: string, ...values: readonly unknown[]) =>
  here.controller.portCalls.call('other', method, values);

test('a method runs there, and its result or its own words come back', async () => {
  other.answers['port.call'] = ({ method, args }) => ({ ok: true, value: [method, args] });
  expect(await call('agent.send', 'chat_1', 'Hello')).toEqual(['agent.send', ['chat_1', 'Hello']]);
  await call('agent.listChats');
  expect(other.asked('port.call')).toMatchObject([
    { strict_limits: true, structured_errors: true },
    { structured_errors: true },
  ]);
  expect(other.asked('port.call')[1]).not.toHaveProperty('strict_limits');

  other.answers['port.call'] = () => ({ ok: false, error: 'No such chat', code: 'unknown-chat' });
  await expect(call('agent.send')).rejects.toMatchObject({
    code: 'unknown-chat',
    message: 'No such chat',
  });
  other.answers['port.call'] = () => ({ ok: false, error: 'No such chat' });
  await expect(call('agent.send')).rejects.toThrow('No such chat');
  expect(here.told('outcome')).toEqual([]);
});

test.each([
  ['agent.send', 'remote-control-call-outcome-unknown', 'chat_1'],
  ['agent.listChats', 'remote-control-call-outcome-unknown', undefined],
  ['terminal.write', 'remote-control-call-outcome-unknown', undefined],
])('when the answer to %s is lost, only a change leaves a doubt', async (method, error, chatId) => {
  other.answers['port.call'] = () => {
    here.controller.closePeer('other');
  };
  await expect(call(method, 'chat_1')).rejects.toMatchObject({ code: error });
  const doubts = here.controller.outcomes.list();
  expect(doubts.map(doubt => doubt.chatId)).toEqual(chatId ? [chatId] : []);

  const [sent] = other.asked('port.call');
  other.answers['receipt.status'] = ({ request_id }) => ({
    state: request_id === sent?.call_id ? 'done' : 'not-found',
  });
  await here.controller.views.open('other', null);
  await vi.waitFor(() => expect(here.controller.outcomes.list()).toEqual([]));
  expect(other.asked('port.call')).toHaveLength(1);
});

test('a call whose limits matter needs to know what the other application can do', async () => {
  const info = other.answers['host.info']?.({}) as object;
  other.answers['port.call'] = () => ({ ok: true });
  other.answers['host.info'] = () => ({ ...info, atomic_chat_start: false, version: '0.1.74' });
  await expect(call('agent.startChat')).rejects.toMatchObject({
    code: 'host-chat-start-upgrade-required',
  });

  here.controller.closePeer();
  other.answers['host.info'] = () => {
    throw new RemoteError('busy');
  };
  await expect(call('agent.startChat')).rejects.toThrow('busy');
  expect(await call('agent.listChats')).toBeNull();
});

test('a dialog opens for the window that made the call, and only while the call runs', async () => {
  const ask = (call_id: unknown, method = 'shell.openDialog') =>
    other.channel?.request(method, { call_id, params: { title: 'Choose' } });
  other.answers['port.call'] = async ({ call_id }) => {
    await expect(ask(call_id, 'port.call')).rejects.toThrow('forbidden');
    return { ok: true, value: await ask(call_id) };
  };
  expect(await windows.run('window 2', () => call('folders.pick'))).toEqual({
    deviceId: 'other',
    method: 'shell.openDialog',
    parameters: { title: 'Choose' },
    window: 'window 2',
  });
  await expect(ask(other.asked('port.call')[0]?.call_id)).rejects.toThrow('forbidden');
});

const links = () => here.told('port-link').map(({ connected, error }) => error ?? connected);
const event = { port: 'scheduled', event: { type: 'updated' } };

test('an application is followed until the last follower leaves', async () => {
  const { portLinks } = here.controller;
  await portLinks.follow('other', 'window 1');
  await portLinks.follow('other', 'window 2');
  await portLinks.follow('other', 'window 2');
  other.channel?.event({ type: 'port', event });
  await vi.waitFor(() => expect(here.told('port')).toHaveLength(1));
  expect(here.told('port')[0]).toEqual({ type: 'port', deviceId: 'other', event });

  portLinks.dropFollower('window 1');
  // Keeps the channel open all day.
  await vi.advanceTimersByTimeAsync(60 * 60_000);
  expect(links()).toEqual([true, true, true]);
  portLinks.unfollow('other', 'window 2');
  await vi.waitFor(() => expect(other.asked('port.events').at(-1)).toEqual({ on: false }));
  other.channel?.event({ type: 'port', event });
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(here.told('port')).toHaveLength(1);
  expect(other.channel?.closed).toBe(true);
});

test('a broken link is made anew, ever more patiently, and what was missed is read again', async () => {
  const { portLinks } = here.controller;
  await portLinks.follow('other', 'window');
  other.answers['port.events'] = () => {
    throw new RemoteError('busy');
  };
  other.channel?.close('ended');
  await vi.waitFor(() => expect(links()).toEqual([true, 'remote-control-channel-peer']));
  const attempts = () => other.asked('port.events').length;
  const before = attempts();
  for (const [index, seconds] of [1.5, 3, 6, 12, 24, 30, 30].entries()) {
    await vi.advanceTimersByTimeAsync(seconds * 1000 - 100);
    expect(attempts()).toBe(before + index);
    await vi.advanceTimersByTimeAsync(100);
    expect(attempts()).toBe(before + index + 1);
  }
  delete other.answers['port.events'];
  expect(here.told('port-resync')).toEqual([]);
  await vi.advanceTimersByTimeAsync(30_000);
  expect([links().at(-1), here.told('port-resync').length]).toEqual([true, 1]);
});

test('an application that could only be watched for a while is followed again', async () => {
  const hostInfo = other.answers['host.info'];
  const see = (level: string) => {
    other.answers['host.info'] = parameters => ({ ...Object(hostInfo?.(parameters)), level });
    return here.controller.views.open('other', null);
  };
  await here.controller.portLinks.follow('other', 'window');
  await see('drive');
  await see('view');
  await vi.advanceTimersByTimeAsync(1);
  expect(other.asked('port.events')).toHaveLength(1);
  await see('drive');
  await vi.advanceTimersByTimeAsync(1);
  expect(other.asked('port.events')).toEqual([{ on: true }, { on: true }]);
  expect(here.told('port-resync')).toHaveLength(1);
});

test('while the relay is away nobody tries, and its return mends the link at once', async () => {
  await here.controller.portLinks.follow('other', 'window');
  here.isConnected = false;
  here.controller.closePeer();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(links()).toEqual([true, 'remote-control-channel-closed']);
  here.isConnected = true;
  here.controller.reconnect();
  await vi.advanceTimersByTimeAsync(1);
  expect([links().at(-1), here.told('port-resync').length]).toEqual([true, 1]);
});

test('a file goes up in pieces that together are the file', async () => {
  const id = 'b8a2a2f4-6f9c-4a39-8a52-3b8d1f2f7a10';
  const attachment = { id: 'att_1', name: 'a.bin', kind: 'file', size: 600 * KIB };
  other.answers['upload.begin'] = () => ({ id });
  other.answers['upload.finish'] = () => ({ id: 'att_1', attachment });
  const bytes = crypto.getRandomValues(new Uint8Array(60 * KIB));
  const file = Buffer.concat(Array(10).fill(bytes));

  const { files } = here.controller;
  expect(await files.upload('other', 'chat_1', 'a.bin', file)).toBe('att_1');
  const pieces = other.asked('upload.chunk');
  expect(pieces.map(({ offset }) => offset)).toEqual([0, 256 * KIB, 512 * KIB]);
  const sent = pieces.map(({ data }) => Buffer.from(String(data), 'base64'));
  expect(Buffer.concat(sent).equals(file)).toBe(true);
  expect(await files.portUpload('other', 'a.bin', file)).toEqual(attachment);
  expect(other.asked('upload.finish')).toEqual([{ chat_id: 'chat_1', id }, { id }]);
});
