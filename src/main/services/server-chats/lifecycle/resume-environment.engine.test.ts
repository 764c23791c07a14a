import { expect, test } from 'vitest';
import {
  ALLOCATION,
  chatsOnServer,
  LOST,
} from '../../../../../test/support/servers/chats-on-server.ts';

const COPY = { call: 'bash', with: { command: 'cp a.md made.md', description: 'Copies' } };

test('a chat goes on in one copy of its stopped environment, also after a stop in between', async () => {
  const { start, say, settings, server, connections, connectionId } = await chatsOnServer(
    'supervisor',
    [[COPY], [{ say: 'Done' }], [{ say: 'And on' }]],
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
