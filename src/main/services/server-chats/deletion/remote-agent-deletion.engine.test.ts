import { expect, test } from 'vitest';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { chatsOnServer } from '../../../../../test/support/servers/chats-on-server.ts';

const PENDING = 'remote-chat-delete-pending';
const DELETION = { method: 'DELETE', path: /\/session\/\w+$/, what: 'lost' } as const;

test('a chat stays until its server has confirmed that it is gone there', async () => {
  const { start, settings, server, store, connections, connectionId } =
    await chatsOnServer('opencode');
  const chats = start();
  const [lost = '', away = '', elsewhere = ''] = await Promise.all(
    ['lost', 'away', 'elsewhere'].map(async agent => {
      const { id } = await chats.sessions.create(settings({ agent }));
      return id;
    }),
  );
  server.cause(DELETION);
  await expect(chats.remove(lost)).rejects.toThrow(PENDING);
  expect(store.getChat(lost)).not.toBeNull();
  await chats.remove(lost);

  const { client, binding } = await chats.authority.context(elsewhere);
  await server.goDown();
  // A server that can't be reached deletes nothing.
  expect(await chats.dropIfDeleted(elsewhere)).toBe(false);
  const deletions = [chats.remove(away), chats.remove(away)];
  for (const deletion of deletions) await expect(deletion).rejects.toThrow(PENDING);
  start();
  await server.comeBack();
  await connections.connect(connectionId);
  await expect.poll(() => store.getChat(away), { timeout: PATIENCE_MS }).toBeNull();

  await client.v2.session.delete({ sessionID: binding.sessionId });
  await start().dropIfDeleted(elsewhere);
  expect((await client.v2.session.list({})).data).toEqual([]);
  expect(store.listChats()).toEqual([]);
});

test('an environment ends with its last chat, whatever it has been through', async () => {
  const { start, settings, server, store, connections, connectionId } =
    await chatsOnServer('supervisor');
  const running = async () =>
    (await connections.environments(connectionId)).filter(({ status }) => status !== 'stopped');
  const chats = start();

  // Deleted there, and then the application ended.
  const first = await chats.sessions.create(settings());
  const { binding, client } = await chats.authority.context(first.id);
  await client.v2.session.delete({ sessionID: binding.sessionId });
  await connections.stopEnvironment(connectionId, binding.environmentId ?? '', binding.generation);
  const later = start();
  await later.remove(first.id);
  expect(await running()).toEqual([]);

  // The server has started anew meanwhile.
  const second = await later.sessions.create(settings());
  await server.startEnvironmentAnew(later.authority.binding(second.id).environmentId ?? '');
  server.cause({ method: 'POST', path: /\/stop$/, what: 'lost' });
  await later.remove(second.id);
  expect(await running()).toEqual([]);

  // The server has cleared the environment away.
  const third = await later.sessions.create(settings());
  const path = `/v1/environments/${later.authority.binding(third.id).environmentId}`;
  server.cause({ path, what: 404, times: 100 });
  server.cause({ method: 'GET', path: /\/environments$/, changed: () => [] });
  await later.remove(third.id);
  expect(store.listChats()).toEqual([]);
});
