import { randomUUID } from 'node:crypto';
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { codeFor } from '../../../../test/support/computers/authenticator.ts';
import { startTestComputer } from '../../../../test/support/computers/test-computer.ts';
import {
  startTestDevice,
  type TestDeviceOptions,
} from '../../../../test/support/computers/test-device.ts';
import { answer, permission } from '../../../../test/support/records/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import type { SecureChannel } from '../../services/computers/channel/secure-channel.ts';
import { Store } from '../../services/store/store.ts';

const router = await startStandInRouter();
afterAll(() => router[Symbol.asyncDispose]());

/** A computer that hosts, with one task, and another device with a channel to it. */
async function hosted(options: TestDeviceOptions = {}) {
  const host = await startTestComputer(router);
  await host.call('remoteControl.enable');
  const id = await host.deviceId();
  await host.call('sandbox.confirmHostAccess');
  const chat = await host.call('agent.createChat', DEFAULT_TASK_SETTINGS);
  const device = await startTestDevice(router, { name: 'Phone', ...options });
  const channel = await device.open(id);
  return { host, id, chat, device, channel };
}

const forked = (channel: SecureChannel, request_id: string, chat_id: string) =>
  channel.request('chat.fork', { request_id, chat_id, message_id: null });

function portCall(channel: SecureChannel, method: string, args: readonly unknown[], more = {}) {
  const call = { call_id: randomUUID(), issued_at: Date.now(), method, args, ...more };
  return channel.request('port.call', { ...call, structured_errors: true });
}

test('a device does what the policy of the moment lets it, and is gone once it is blocked', async () => {
  const { host, id, chat, device, channel } = await hosted();
  const rename = (title: string) => portCall(channel, 'agent.rename', [chat.id, title]);
  expect(await rename('Driven')).toEqual({ ok: true, value: null });
  await channel.request('port.events', { on: true });
  const told: { readonly type?: string }[] = [];
  channel.handlers.event = event => told.push(Object(event));

  await host.call('remoteControl.setPolicy', { levels: { [device.id]: 'view' } });
  await expect(rename('Still driven')).rejects.toThrow('forbidden');
  await host.call('agent.rename', chat.id, 'Watched');
  await expect
    .poll(() => told.at(-1))
    .toMatchObject({ type: 'chats', chats: [{ title: 'Watched' }] });
  expect(told.filter(({ type }) => type === 'port')).toEqual([]);
  expect(await channel.request('host.info')).toMatchObject({ level: 'view' });

  const closed = Promise.withResolvers<string>();
  channel.handlers.closed = closed.resolve;
  await host.call('remoteControl.setPolicy', { blocked: [device.id] });
  expect(await closed.promise).toBe('peer');
  const refused = await device.begin(id);
  await host.call('remoteControl.setPolicy', { blocked: [] });
  await device.open(id);
  expect(refused.closed).toBe(false);
  await expect.poll(async () => (await host.state()).controllers).toEqual([device.id]);
});

test('what is asked again is not done again, also after a restart and by another device', async () => {
  const { host, id, chat, device, channel } = await hosted();
  const request = randomUUID();
  // The second may find the first still at work, or done.
  const twins = [forked(channel, request, chat.id), forked(channel, request, chat.id)];
  await Promise.allSettled(twins);
  const made = await twins[0];
  const call = { call_id: randomUUID() };
  await portCall(channel, 'agent.pin', [chat.id, true], call);
  await host.stop();
  await host.start();
  await host.deviceId();

  const again = await device.open(id);
  expect(await forked(again, request, chat.id)).toEqual(made);
  expect(await portCall(again, 'agent.pin', [chat.id, true], call)).toMatchObject({
    code: 'remote-control-call-outcome-unknown',
  });
  expect(await again.request('receipt.status', { request_id: call.call_id })).toEqual({
    state: 'done',
  });
  const other = await (await startTestDevice(router)).open(id);
  await expect(forked(other, request, chat.id)).rejects.toThrow('invalid');
  expect(await host.call('agent.listChats')).toHaveLength(2);
});

test('files are read in the folders of a chat, and no link leads out of them', async () => {
  const { host, chat, channel } = await hosted();
  const folder = join(host.folder, 'work', chat.id);
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, 'notes.txt'), 'x'.repeat(500_000));
  symlinkSync('/etc/hostname', join(folder, 'link'));
  const chat_id = chat.id;
  const read = (path: string) => channel.request('files.read', { chat_id, path });
  expect(await read(join(folder, 'notes.txt'))).toEqual({
    kind: 'text',
    text: 'x'.repeat(400_000),
    size: 500_000,
    truncated: true,
  });
  await expect(read(join(folder, 'link'))).rejects.toThrow('forbidden');
  await expect(read('/etc/hostname')).rejects.toThrow('forbidden');
  const find = { chat_id, root: '/etc', query: 'host' };
  await expect(channel.request('files.find', find)).rejects.toThrow('forbidden');
});

test('what the application would show here is shown to whoever drives it', async () => {
  const { host, chat, channel } = await hosted();
  const asked: unknown[] = [];
  channel.handlers.request = (method, request) => {
    asked.push([method, request]);
    return method === 'shell.openDialog' ? { paths: [host.folder] } : {};
  };
  const call = { call_id: randomUUID() };
  await portCall(channel, 'files.saveText', ['../Notes.md', 'Written afar'], call);
  const data = Buffer.from('Written afar').toString('base64');
  expect(asked).toEqual([['shell.saveFile', { ...call, params: { name: 'Notes.md', data } }]]);
  expect(await portCall(channel, 'files.showInFolder', ['/etc'])).toMatchObject({ ok: false });
  expect(await portCall(channel, 'sandbox.pickFolder', [])).toEqual({ ok: true, value: null });
  expect(await portCall(channel, 'remoteControl.state', []).catch(String)).toContain('forbidden');
  expect(await host.call('agent.listChats')).toMatchObject([{ id: chat.id }]);
});

test('a browser lets agents do more only with a code of the owner, and never without approvals', async () => {
  const { host, chat, channel } = await hosted({ platform: 'web' });
  const wider = { ...DEFAULT_TASK_SETTINGS, folders: [{ path: '/etc', mode: 'rw' }] };
  const widen = (more = {}) => portCall(channel, 'agent.updateSettings', [chat.id, wider], more);
  await expect(widen()).rejects.toThrow('forbidden');
  const { secret } = await host.call('remoteControl.beginWebApprovals');
  const [code, next] = [codeFor(secret), codeFor(secret, 1)];
  await host.call('remoteControl.confirmWebApprovals', code);
  await expect(widen()).rejects.toThrow('approval-code-required');
  await expect(widen({ otp: code })).rejects.toThrow('approval-code-invalid');
  const change = { request_id: randomUUID(), chat_id: chat.id };
  const configure = { ...change, settings: wider, expected: chat.settings };
  await expect(channel.request('session.configure', configure)).rejects.toThrow('forbidden');
  // The code is right; that nobody has granted the folder is another matter.
  expect(await widen({ otp: next })).toMatchObject({
    ok: false,
    error: expect.stringContaining('folder is outside the folders granted'),
  });
  expect(await portCall(channel, 'agent.rename', [chat.id, 'Narrow'])).toMatchObject({ ok: true });
});

test('the audit names what was changed and refused, and nobody can push it out', async () => {
  const { host, chat, channel, device } = await hosted();
  await portCall(channel, 'agent.rename', [chat.id, 'Seen']);
  await portCall(channel, 'agent.listChats', []);
  for (let index = 0; index < 20; index += 1) {
    await portCall(channel, 'terminal.write', ['tab', 'x']);
    await channel.request(`made.up${index}`).catch(() => {});
    await portCall(channel, `made.up${'x'.repeat(index)}`, []).catch(() => {});
  }
  const audit = await host.call('remoteControl.audit');
  expect(audit.map(({ method, result, code }) => [method, result, code])).toEqual([
    ['app:made.up', 'error', 'unknown-port-method'],
    ['made.up0', 'rejected', 'forbidden'],
    ['app:terminal.write', 'ok', null],
    ['app:agent.rename', 'ok', null],
  ]);
  expect(audit.at(-1)).toMatchObject({ deviceId: device.id, deviceName: 'Phone', chatId: chat.id });
});

test('a recorded first message opens nothing that counts as a computer', async () => {
  const { host, id, device } = await hosted();
  router.relay.cause({ kind: 'replay', times: 70, from: device.id });
  await device.open(id);
  await expect.poll(async () => (await host.state()).controllers).toEqual([device.id]);
});

test('a request to act outside the sandbox is answered from afar only where the owner allows it', async () => {
  const { host, chat, channel } = await hosted();
  const store = new Store(host.folder);
  const inside = permission({ id: 'inside', outsideSandbox: false });
  const outside = permission({ id: 'outside', outsideSandbox: true });
  store.putMessage(chat.id, { ...answer('asks', ''), parts: [inside, outside] });
  store.close();
  const decide = (part_id: string, decision: string) =>
    channel
      .request('decision.permission', {
        request_id: randomUUID(),
        chat_id: chat.id,
        part_id,
        decision,
      })
      .then(() => 'answered', String);
  expect(await decide('outside', 'reject')).toContain('forbidden');
  expect(await decide('gone', 'once')).toContain('decision-already-answered');
  const answerPort = [chat.id, 'outside', 'once'];
  await expect(portCall(channel, 'agent.answerPermission', answerPort)).rejects.toThrow(
    'forbidden',
  );
  await host.call('remoteControl.setPolicy', { desktopActions: true });
  const outcomes = [await decide('inside', 'once'), await decide('outside', 'once')];
  expect(outcomes.join()).not.toMatch(/forbidden|approval/);
});
