import { expect, test } from 'vitest';
import { chatsOnServer } from '../../../../../test/support/servers/chats-on-server.ts';
import type { PermissionRule } from '../../../../domain/tasks/task-settings.ts';
import type { RemoteAgentService } from '../remote-agent-service.ts';
import type { RemoteTarget } from './environments.ts';

const LOST = 'remote-connection-failed';
const ALLOCATION = { method: 'POST', path: /\/environments$/, what: 'lost' } as const;
const SESSION = { method: 'POST', path: /\/session$/, what: 'lost' } as const;
const FORK = { method: 'POST', path: /\/fork$/, what: 'lost' } as const;
const NO_TOUCH: PermissionRule = { tool: 'bash', pattern: 'touch *', action: 'deny' };
const run = (command: string) => ({ call: 'bash', with: { command, description: command } });

/** What the engine of the chat has, whatever our own records say. */
async function sessionsBeside(chats: RemoteAgentService, chatId: string) {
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
    await expect(start().sessions.create(settings())).rejects.toThrow(code);
  }
  const chats = start();
  const chat = await chats.sessions.create(settings());
  expect(await sessionsBeside(chats, chat.id)).toHaveLength(1);
  const environments = await connections.environments(connectionId);
  expect(environments).toHaveLength(kind === 'opencode' ? 0 : 1);
  const other = await chats.sessions.create(settings());
  expect(chats.authority.binding(other.id).sessionId).not.toBe(
    chats.authority.binding(chat.id).sessionId,
  );
});

test('a session that somebody found and works in belongs to no other chat', async () => {
  const { start, settings, server, connections, connectionId } = await chatsOnServer('opencode');
  server.cause(SESSION);
  const lost = start().sessions.create(settings());
  await expect(lost).rejects.toThrow('remote-session-create-failed');
  const chats = start();
  const { directory } = settings().executionTarget as RemoteTarget;
  const { v2 } = await connections.clients(connectionId, directory);
  const [{ id = '' } = {}] = (await v2.session.list({ directory })).data ?? [];
  const found = await chats.attachSession(settings(), id);
  await chats.settings.update(found.id, settings({ modelId: found.settings.modelId }), true);
  const made = await chats.sessions.create(settings());
  expect(chats.authority.binding(made.id).sessionId).not.toBe(id);
  expect(await sessionsBeside(chats, found.id)).toHaveLength(2);
});

test.each([
  ['has ended', 2],
  ['was cleared away', 1],
])('an environment that %s before its chat was made gives way to another', async (what, left) => {
  const { start, settings, server, connections, connectionId } = await chatsOnServer('supervisor');
  server.cause(SESSION);
  const lost = start().sessions.create(settings());
  await expect(lost).rejects.toThrow('remote-session-create-failed');
  const [{ id = '' } = {}] = await connections.environments(connectionId);
  if (what === 'has ended') await connections.stopEnvironment(connectionId, id, 1);
  else {
    server.cause({
      method: 'GET',
      path: /\/environments$/,
      times: 100,
      changed: (known: readonly { id: string }[]) => known.filter(one => one.id !== id),
    });
  }
  const chats = start();
  const chat = await chats.sessions.create(settings());
  expect(chats.authority.binding(chat.id).environmentId).not.toBe(id);
  expect(await connections.environments(connectionId)).toHaveLength(left);
});

test('a fork knows the conversation up to its message, and may do no more than its source', async () => {
  const { start, say, settings, server, connections, connectionId } = await chatsOnServer(
    'supervisor',
    [
      [{ say: 'First answer' }],
      [{ say: 'Second answer' }],
      [run('touch forbidden.txt'), run('cp a.md allowed.md')],
      [{ say: 'Done' }],
    ],
  );
  const chats = start();
  const source = await chats.sessions.create(settings({ permissionRules: [NO_TOUCH] }));
  await say(source.id, 'First');
  await say(source.id, 'Second');
  const [, answer] = await chats.messages(source.id);
  server.cause(ALLOCATION);
  const messageId = answer?.id ?? '';
  await expect(chats.fork(source.id, messageId)).rejects.toThrow(LOST);

  const later = start();
  const fork = await later.fork(source.id, messageId);
  expect(fork).toMatchObject({ title: 'First (форк)', forkSource: source.id });
  expect(await later.messages(fork.id)).toMatchObject([{ text: 'First' }, { role: 'assistant' }]);
  await say(fork.id, 'Third');
  const environmentId = later.authority.binding(fork.id).environmentId ?? '';
  const { manifest } = await connections.resultSource(connectionId, environmentId);
  expect(manifest.files.map(({ path }) => path).sort()).toEqual(['a.md', 'allowed.md']);
  expect(await connections.environments(connectionId)).toHaveLength(2);
});

test('a direct fork has the rules of its source, and is made once', async () => {
  const { start, settings, server } = await chatsOnServer('opencode');
  const chats = start();
  const source = await chats.sessions.create(settings({ permissionRules: [NO_TOUCH] }));
  const fork = await chats.fork(source.id, null);
  const [its, own] = await Promise.all(
    [source, fork].map(async ({ id }) => {
      const { client, binding } = await chats.authority.context(id);
      return client.v2.session.get({ sessionID: binding.sessionId });
    }),
  );
  expect(own?.data?.permission).toEqual(its?.data?.permission);
  server.cause(FORK);
  await expect(chats.fork(source.id, null)).rejects.toThrow('remote-fork-outcome-unknown');
  expect(await sessionsBeside(chats, source.id)).toHaveLength(3);
});

test('a chat goes on in one copy of its stopped environment, also after a stop in between', async () => {
  const { start, say, settings, server, connections, connectionId } = await chatsOnServer(
    'supervisor',
    [[run('cp a.md made.md')], [{ say: 'Done' }], [{ say: 'And on' }]],
  );
  const chats = start();
  const { id } = await chats.sessions.create(settings());
  await say(id, 'Go');
  const before = chats.authority.binding(id);
  await connections.stopEnvironment(connectionId, before.environmentId ?? '', before.generation);

  server.cause(ALLOCATION);
  await expect(chats.send(id, 'Lost', [])).rejects.toThrow(LOST);
  const later = start();
  // The user stops the chat while its copy is looked at.
  const looked = Promise.withResolvers<void>();
  const looking = Promise.withResolvers<void>();
  server.cause({
    path: new RegExp(`/session/${before.sessionId}$`),
    get until() {
      looking.resolve();
      return looked.promise;
    },
  });
  const sent = later.send(id, 'Stopped', []);
  await looking.promise;
  const stopped = later.stop(id);
  looked.resolve();
  expect(await sent).toBe(false);
  await stopped;
  const copies = async () =>
    (await connections.environments(connectionId)).map(({ status }) => status);
  expect(await copies()).toEqual(['stopped', 'stopped']);

  await say(id, 'Go on');
  expect(await copies()).toEqual(['stopped', 'stopped', 'ready']);
  const texts = (await later.messages(id)).flatMap(one => (one.role === 'user' ? one.text : []));
  expect(texts).toEqual(['Go', 'Go on']);
  const { environmentId } = later.authority.binding(id);
  const { manifest } = await connections.resultSource(connectionId, environmentId ?? '');
  expect(manifest.files).toHaveLength(2);
});

test('a stop does not wait for the copy in which the chat was to go on', async () => {
  const { start, settings, server, connections, connectionId } = await chatsOnServer('supervisor');
  const chats = start();
  const { id } = await chats.sessions.create(settings());
  const { environmentId, generation } = chats.authority.binding(id);
  await connections.stopEnvironment(connectionId, environmentId ?? '', generation);
  const preparing = Promise.withResolvers<void>();
  server.cause({
    path: /\/environments\/env_[^/]+$/,
    times: 1000,
    changed(environment) {
      if (environment.id === environmentId) return environment;
      preparing.resolve();
      return { ...environment, status: 'preparing' };
    },
  });
  const sent = chats.send(id, 'Go on', []);
  await preparing.promise;
  const stopped = chats.stop(id);
  expect(await sent).toBe(false);
  await stopped;
  const copies = await connections.environments(connectionId);
  expect(copies.map(({ status }) => status)).toEqual(['stopped', 'stopped']);
});

test('a chat whose server has crashed is found again, and goes on', async () => {
  const { start, say, settings, server, store } = await chatsOnServer('supervisor', [
    [{ say: 'Done' }],
  ]);
  const chats = start();
  const { id } = await chats.sessions.create(settings());
  const { environmentId, sessionId } = chats.authority.binding(id);
  await server.startEnvironmentAnew(environmentId ?? '');
  await chats.messages(id);
  expect(store.getChat(id)?.status).toBe('error');
  const found = await chats.attachSession(chats.authority.chat(id).settings, sessionId);
  expect(found.id).toBe(id);
  await say(id, 'Go on');
});
