import { expect, test } from 'vitest';
import {
  ALLOCATION,
  chatsOnServer,
  LOST,
  sessionsBeside,
} from '../../../../../test/support/servers/chats-on-server.ts';
import type { RemoteTarget } from './environments.ts';

const SESSION = { method: 'POST', path: /\/session$/, what: 'lost' } as const;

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
