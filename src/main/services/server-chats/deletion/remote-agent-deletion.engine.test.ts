import { expect, test } from 'vitest';
import { chatsOnServer } from '../../../../../test/support/servers/chats-on-server.ts';

const PENDING = 'remote-chat-delete-pending';
const DELETION = { method: 'DELETE', path: /\/session\/\w+$/, what: 'lost' } as const;

test('a chat stays until its server has confirmed that it is gone there', async () => {
  const { start, settings, server, store, connections, connectionId } =
    await chatsOnServer('opencode');
  const chats = start();
  const [lost, away, elsewhere] = await Promise.all(
    ['lost', 'away', 'elsewhere'].map(agent => chats.create(settings({ agent }))),
  );
  const [lostId, awayId, elsewhereId] = [lost?.id ?? '', away?.id ?? '', elsewhere?.id ?? ''];
  server.cause(DELETION);
  await expect(chats.deletion.remove(lostId)).rejects.toThrow(PENDING);
  expect(store.getChat(lostId)).not.toBeNull();
  await chats.deletion.remove(lostId);

  const { client, binding } = await chats.authority.context(elsewhereId);
  await server.goDown();
  // A server that can't be reached deletes nothing.
  expect(await chats.deletion.dropIfDeleted(elsewhereId)).toBe(false);
  const deletions = [chats.deletion.remove(awayId), chats.deletion.remove(awayId)];
  for (const deletion of deletions) await expect(deletion).rejects.toThrow(PENDING);
  await server.comeBack();
  await connections.connect(connectionId);
  const later = start();
  later.deletion.retryDeletes(new Set([connectionId]));
  await expect.poll(() => later.removed).toEqual([awayId]);

  await client.v2.session.delete({ sessionID: binding.sessionId });
  expect(await later.deletion.dropIfDeleted(elsewhereId)).toBe(true);
  expect((await client.v2.session.list({})).data).toEqual([]);
  expect(store.listChats()).toEqual([]);
});

test('an environment ends with its last chat, whatever it has been through', async () => {
  const { start, settings, server, store, connections, connectionId } =
    await chatsOnServer('supervisor');
  const running = async () =>
    (await connections.environments(connectionId)).filter(({ status }) => status !== 'stopped');
  const chats = start();

  // Only the answer of the last step is lost, and then the application ends.
  const first = await chats.create(settings());
  const { environmentId = '', sessionId, generation } = chats.authority.binding(first.id);
  const { client } = await chats.authority.context(first.id);
  await client.v2.session.delete({ sessionID: sessionId });
  await connections.stopEnvironment(connectionId, environmentId ?? '', generation);
  const later = start();
  await later.deletion.remove(first.id);
  expect(await running()).toEqual([]);

  // The server has started anew meanwhile.
  const second = await later.create(settings());
  const place = later.authority.binding(second.id);
  await server.startEnvironmentAnew(place.environmentId ?? '');
  server.cause({ method: 'POST', path: /\/stop$/, what: 'lost' });
  await later.deletion.remove(second.id);
  expect(await running()).toEqual([]);
  expect(store.listChats()).toEqual([]);
});
