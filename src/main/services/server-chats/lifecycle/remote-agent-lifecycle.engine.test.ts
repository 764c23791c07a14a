import { expect, test } from 'vitest';
import {
  chatsOnServer,
  type ServerChats,
} from '../../../../../test/support/servers/chats-on-server.ts';
import type { PermissionRule } from '../../../../domain/tasks/task-settings.ts';

const LOST = 'remote-connection-failed';
const ALLOCATION = { method: 'POST', path: /\/environments$/, what: 'lost' } as const;
const SESSION = { method: 'POST', path: /\/session$/, what: 'lost' } as const;
const NO_TOUCH: PermissionRule = { tool: 'bash', pattern: 'touch *', action: 'deny' };
const run = (command: string) => ({ call: 'bash', with: { command, description: command } });

/** What the engine of the chat has, whatever our own records say. */
async function sessionsBeside(chats: ServerChats, chatId: string) {
  const { client, binding } = await chats.authority.context(chatId);
  const { data = [] } = await client.v2.session.list({ directory: binding.directory });
  return data;
}

test.each([
  ['opencode', [[SESSION, 'remote-session-create-failed']]],
  [
    'supervisor',
    [
      [ALLOCATION, LOST],
      [SESSION, 'remote-session-create-failed'],
    ],
  ],
] as const)('%s: whatever answer is lost, a new chat has one session', async (kind, faults) => {
  const { start, settings, server, connections, connectionId } = await chatsOnServer(kind);
  for (const [fault, code] of faults) {
    server.cause(fault);
    await expect(start().create(settings())).rejects.toThrow(code);
  }
  const chats = start();
  const chat = await chats.create(settings());
  expect(await sessionsBeside(chats, chat.id)).toHaveLength(1);
  const environments = await connections.environments(connectionId);
  expect(environments).toHaveLength(kind === 'opencode' ? 0 : 1);
  const other = await chats.create(settings());
  expect(chats.authority.binding(other.id).sessionId).not.toBe(
    chats.authority.binding(chat.id).sessionId,
  );
});

test('a fork knows the conversation up to its message, and may do no more than its source', async () => {
  const { start, settings, server, connections, connectionId } = await chatsOnServer('supervisor', [
    [{ say: 'First answer' }],
    [{ say: 'Second answer' }],
    [run('touch forbidden.txt'), run('cp a.md allowed.md')],
    [{ say: 'Done' }],
  ]);
  const chats = start();
  const source = await chats.create(settings({ permissionRules: [NO_TOUCH] }));
  await chats.say(source.id, 'First');
  await chats.say(source.id, 'Second');
  const [, answer] = await chats.messages(source.id);
  server.cause(ALLOCATION);
  const messageId = answer?.id ?? '';
  await expect(chats.turns.fork(source.id, messageId)).rejects.toThrow(LOST);

  const later = start();
  const fork = await later.turns.fork(source.id, messageId);
  expect(fork).toMatchObject({ title: 'Новая задача (форк)', forkSource: source.id });
  expect(await later.messages(fork.id)).toMatchObject([{ text: 'First' }, { role: 'assistant' }]);
  await later.say(fork.id, 'Third');
  const environmentId = later.authority.binding(fork.id).environmentId ?? '';
  const { manifest } = await connections.resultSource(connectionId, environmentId);
  expect(manifest.files.map(({ path }) => path).sort()).toEqual(['a.md', 'allowed.md']);
  expect(await connections.environments(connectionId)).toHaveLength(2);
});

test('a direct fork has the rules of its source, and is made once', async () => {
  const { start, settings, server } = await chatsOnServer('opencode');
  const chats = start();
  const source = await chats.create(settings({ permissionRules: [NO_TOUCH] }));
  const fork = await chats.turns.fork(source.id, null);
  const [its, own] = await Promise.all(
    [source, fork].map(async ({ id }) => {
      const { client, binding } = await chats.authority.context(id);
      return client.v2.session.get({ sessionID: binding.sessionId });
    }),
  );
  expect(own?.data?.permission).toEqual(its?.data?.permission);
  server.cause({ method: 'POST', path: /\/fork$/, what: 'lost' });
  const lost = chats.turns.fork(source.id, null);
  await expect(lost).rejects.toThrow('remote-fork-outcome-unknown');
  expect(await sessionsBeside(chats, source.id)).toHaveLength(3);
});

test('a chat goes on in one copy of its stopped environment, also after a stop in between', async () => {
  const { start, settings, server, connections, connectionId } = await chatsOnServer('supervisor', [
    [run('cp a.md made.md')],
    [{ say: 'Done' }],
  ]);
  const chats = start();
  const { id } = await chats.create(settings());
  await chats.say(id, 'Go');
  const before = chats.authority.binding(id);
  await connections.stopEnvironment(connectionId, before.environmentId ?? '', before.generation);

  server.cause(ALLOCATION);
  await expect(chats.lifecycle.resumeEnvironment(id)).rejects.toThrow(LOST);
  const later = start();
  // The user stops the chat while its copy is looked at.
  const looking = Promise.withResolvers<void>();
  server.cause({ path: new RegExp(`/session/${before.sessionId}$`), until: looking.promise });
  const resumed = later.lifecycle.resumeEnvironment(id);
  const intent = () => later.state.resumeIntents.get(id)?.destinationId;
  await expect.poll(intent).toBeDefined();
  const stopped = later.turns.stop(id);
  looking.resolve();
  await expect(resumed).rejects.toThrow();
  await stopped;
  const copies = async () =>
    (await connections.environments(connectionId)).map(({ status }) => status);
  expect(await copies()).toEqual(['stopped', 'stopped']);

  await later.lifecycle.resumeEnvironment(id);
  expect(await copies()).toEqual(['stopped', 'stopped', 'ready']);
  expect(await later.messages(id)).toHaveLength(2);
  const { environmentId } = later.authority.binding(id);
  const { manifest } = await connections.resultSource(connectionId, environmentId ?? '');
  expect(manifest.files).toHaveLength(2);
});
