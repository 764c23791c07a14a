import { expect, onTestFinished, test } from 'vitest';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { chatsOnServer } from '../../../../../test/support/servers/chats-on-server.ts';
import type { TerminalEvent } from '../../../../domain/terminals/terminal-tab.ts';
import { RemoteTerminalService } from './remote-terminal-service.ts';

const PATIENCE = { timeout: PATIENCE_MS, interval: 20 };
const LAST = 200_000;

test('a flood arrives whole and once, however often the line is cut, and the application ends', async () => {
  const { server, chatId, start } = await servedTerminals();
  let shell = start();
  const { id } = await shell.terminals.open(chatId, 100, 30);
  await shell.terminals.write(id, 'stty size; echo привет\r');
  await expect.poll(() => shell.said(id), PATIENCE).toMatch(/\r30 100\r\nпривет\r\n/);

  await shell.terminals.write(id, `seq 1 ${LAST}; echo all-$((1 + 1))\r`);
  for (const reached of ['20000', '90000']) {
    await expect.poll(() => shell.said(id).includes(`\n${reached}\r`), PATIENCE).toBe(true);
    server.cutLines();
  }
  await expect.poll(() => shell.said(id).includes('\nall-2\r'), PATIENCE).toBe(true);
  expect(numbersIn(shell.said(id))).toEqual(Array.from({ length: LAST }, (_, index) => index + 1));

  shell.terminals.detachAll();
  shell = start();
  expect(await shell.terminals.list(chatId)).toMatchObject([{ id, exited: false }]);
  await shell.terminals.write(id, 'exit\r');
  await expect.poll(() => shell.events.at(-1), PATIENCE).toEqual({ type: 'exit', id, code: null });
  expect(numbersIn(shell.said(id))).toEqual([]);
});

test('terminals have their limits, end on their server, and are gone with their chat', async () => {
  const { server, chatId, start, shells } = await servedTerminals();
  const { terminals } = start();
  const opened = await Promise.allSettled(
    Array.from({ length: 9 }, () => terminals.open(chatId, 80, 24)),
  );
  const [refused, ...others] = opened.filter(({ status }) => status === 'rejected');
  expect(refused).toMatchObject({ reason: { code: 'remote-terminal-limit' } });
  expect(others).toEqual([]);
  const [first, second] = await terminals.list(chatId);
  await terminals.close(first?.id ?? '');
  expect(await shells()).toHaveLength(7);

  server.cause({ path: '/pty/', method: 'DELETE', what: 500 });
  await expect(terminals.close(second?.id ?? '')).rejects.toThrow('close-not-confirmed');
  expect(await terminals.list(chatId)).toHaveLength(7);
  await terminals.closeForChat(chatId);
  expect(await terminals.list(chatId)).toEqual([]);
  expect(await shells()).toEqual([]);
});

test('a terminal of a managed server ends with its environment, and can then be closed', async () => {
  const { chatId, start, stopEnvironment } = await servedTerminals('supervisor');
  const { terminals, events, said } = start();
  const { id } = await terminals.open(chatId, 100, 30);
  await terminals.write(id, 'pwd\r');
  await expect.poll(() => said(id), PATIENCE).toMatch(/[\r\n]\/workspace\r/);
  await stopEnvironment();
  expect(await terminals.list(chatId)).toMatchObject([{ id, exited: true }]);
  expect(events.at(-1)).toEqual({ type: 'exit', id, code: null });
  await terminals.close(id);
  expect(await terminals.list(chatId)).toEqual([]);
});

async function servedTerminals(kind: 'opencode' | 'supervisor' = 'opencode') {
  const served = await chatsOnServer(kind);
  const { server, store, connections, settings } = served;
  const chats = served.start();
  const { id: chatId } = await chats.sessions.create(settings());
  const { authority, events: chatEvents } = chats;
  return {
    server,
    chatId,
    async stopEnvironment() {
      const { connectionId, environmentId, generation } = authority.binding(chatId);
      await connections.stopEnvironment(connectionId, environmentId ?? '', generation);
    },
    /** Those that run on the server. */
    async shells() {
      const { client, binding } = await authority.context(chatId);
      return (await client.v2.pty.list({ directory: binding.directory })).data;
    },
    start() {
      const events: TerminalEvent[] = [];
      const terminals = new RemoteTerminalService({
        store,
        authority,
        connections,
        events: chatEvents,
        emit: event => events.push(event),
      });
      onTestFinished(() => terminals.detachAll());
      const said = (id: string) =>
        events.map(event => (event.type === 'data' && event.id === id ? event.data : '')).join('');
      return { terminals, events, said };
    },
  };
}

function numbersIn(text: string): readonly number[] {
  return text
    .split(/[\r\n]+/)
    .filter(line => /^\d+$/.test(line))
    .map(Number);
}
