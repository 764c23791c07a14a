import { expect, test } from 'vitest';
import { taskScript } from '../../../../stand-ins/router/script.ts';
import { startTestServer } from '../../../../test/support/servers/stand-in-server.ts';
import {
  FILE_MADE,
  GROWING,
  makeFile,
  NEVER_ENDS,
  PATIENCE,
  partsOf,
  signedIn,
  startTask,
} from '../../../../test/support/servers/tasks-on-servers.ts';
import type { RemoteConnectionInfo } from '../../../domain/servers/remote-connections.ts';
import { createCore } from '../create-core.ts';

test('a managed server sends what waits itself, in the order that the user wants', async () => {
  const profile = await signedIn(taskScript([...FILE_MADE, NEVER_ENDS]));
  const { core, router, call, chatOf, feedOf, queueOf } = profile;
  const models = { url: router.url, key: router.issueKey().key };
  const server = await startTestServer({ kind: 'supervisor', router: models });
  await server.addProject('Notes', { 'a.md': 'first' });
  const { id: connectionId } = await call<RemoteConnectionInfo>('remote.add', server.input);
  const id = await makeFile(profile, connectionId);

  await call('agent.send', id, 'Go on', []);
  await expect.poll(() => partsOf(feedOf(id)).at(-1), PATIENCE).toMatchObject(GROWING);
  for (const text of ['One', 'Two', 'Three']) await call('agent.enqueue', id, text, []);
  const [one, , three] = queueOf(id)?.items ?? [];
  await call('agent.moveQueued', id, three?.id, 0);
  await call('agent.removeQueued', id, queueOf(id)?.items[2]?.id);
  expect(queueOf(id)?.items.map(({ text }) => text)).toEqual(['Three', 'One']);
  await call('agent.stop', id);
  expect(chatOf(id)?.status).toBe('stopped');
  expect(queueOf(id)).toMatchObject({ paused: 'stopped', items: [three, one] });
  await core.shutdown();
});

test('a managed server works on while nobody is there, and a chat goes only when it says so', async () => {
  const asked: string[] = [];
  const free = Promise.withResolvers<void>();
  const profile = await signedIn(async ({ tools, messages }) => {
    if (tools.length === 0) return [{ say: 'Task' }];
    asked.push(messages.findLast(({ role }) => role === 'user')?.text ?? '');
    if (asked.length === 1) await free.promise;
    return [{ say: 'Done' }];
  });
  const { platform, core, router, call, feedOf, queueOf } = profile;
  const models = { url: router.url, key: router.issueKey().key };
  const server = await startTestServer({ kind: 'supervisor', router: models });
  await server.addProject('Notes');
  const { id: connectionId } = await call<RemoteConnectionInfo>('remote.add', server.input);
  const { id } = await startTask(profile, connectionId, 'Go on');
  await expect.poll(() => asked.length, PATIENCE).toBe(1);
  for (const text of ['One', 'Two', 'Three']) await call('agent.enqueue', id, text, []);
  await call('agent.moveQueued', id, queueOf(id)?.items[2]?.id, 0);
  await core.shutdown();
  free.resolve();
  await expect.poll(() => asked, PATIENCE).toEqual(['Go on', 'Three', 'One', 'Two']);

  const next = await createCore(platform);
  next.onLoaded();
  const chats = () => next.dispatch('agent.listChats', []);
  await expect.poll(chats, PATIENCE).toMatchObject([{ id, status: 'done' }]);
  const words = () => feedOf(id).filter(({ role }) => role === 'user');
  await expect.poll(words, PATIENCE).toHaveLength(4);

  await server.goDown();
  const removal = next.dispatch('agent.remove', [id]);
  await expect(removal).rejects.toThrow('remote-chat-delete-pending');
  expect(await chats()).toHaveLength(1);
  await server.comeBack();
  await expect.poll(chats, PATIENCE).toEqual([]);
  await next.shutdown();
});
