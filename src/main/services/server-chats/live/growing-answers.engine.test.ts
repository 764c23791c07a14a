import { expect, onTestFinished, test, vi } from 'vitest';
import { taskScript } from '../../../../../stand-ins/router/script.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { servedChats } from '../../../../../test/support/servers/served-chats.ts';

const PATIENCE = { timeout: PATIENCE_MS };

test('an answer grows while its turn runs, and keeps its words over reads and restarts', async () => {
  const chats = await servedChats(
    taskScript([[{ say: 'One two' }, { pause: 60_000 }, { say: ' three' }]]),
  );
  const { id } = await chats.create();
  await chats.service.messages(id);
  await chats.service.send(id, 'Count', []);
  const grown = [{ type: 'text', markdown: 'One two', streaming: true }];
  await expect.poll(() => chats.lastParts(id), PATIENCE).toMatchObject(grown);
  await chats.service.messages(id);
  expect(chats.lastParts(id)).toMatchObject(grown);

  const second = chats.restart();
  await second.messages(id);
  expect(chats.lastParts(id)).toMatchObject(grown);
  await second.stop(id);
  await chats.until(id, 'stopped');
  expect(chats.store.listMessages(id).at(-1)).toMatchObject({
    status: 'stopped',
    parts: [{ markdown: 'One two', streaming: false }],
  });
});

test('what a crash of the engine leaves of an answer stays, and is told to be cut off', async () => {
  const chats = await servedChats(
    taskScript([[{ say: 'One two' }, { pause: 60_000 }], [{ say: 'Done.' }]]),
  );
  const { id } = await chats.create();
  await chats.service.messages(id);
  await chats.service.send(id, 'Count', []);
  await expect.poll(() => chats.lastParts(id), PATIENCE).toMatchObject([{ markdown: 'One two' }]);
  await chats.server.changePassword(chats.server.password);
  await chats.connections.connect(chats.connectionId);
  await chats.service.messages(id);
  expect(chats.store.getChat(id)?.status).toBe('running');

  const now = performance.now.bind(performance);
  const clock = vi.spyOn(performance, 'now').mockImplementation(() => now() + 30_000);
  onTestFinished(() => clock.mockRestore());
  await chats.service.messages(id);
  expect(chats.store.getChat(id)?.status).toBe('error');
  const lost = { error: 'remote-session-interrupted', parts: [{ markdown: 'One two' }] };
  expect(chats.store.listMessages(id).at(-1)).toMatchObject(lost);
  await chats.service.send(id, 'Go on', []);
  await chats.until(id, 'done');
  expect(chats.store.listMessages(id)).toMatchObject([{}, lost, {}, { status: 'done' }]);
});

test('a lost stretch of events leaves no hole in the text', async () => {
  const words = Array.from({ length: 60 }, (_, index) => `word${index} `);
  const chats = await servedChats(taskScript([words.flatMap(say => [{ say }, { pause: 50 }])]));
  const { id } = await chats.create();
  await chats.service.messages(id);
  await chats.say(id, 'Tell me words');
  const shown = () =>
    chats.lastParts(id).flatMap(part => (part.type === 'text' ? part.markdown : []));
  await expect.poll(() => shown().join(''), PATIENCE).toContain('word3');
  await chats.server.goDown();
  await chats.server.comeBack();
  await chats.connections.connect(chats.connectionId);
  await chats.until(id, 'done');
  expect(shown()).toEqual([words.join('')]);
  const texts = chats.told.flatMap(event =>
    event.type === 'message.updated' && event.message.role === 'assistant'
      ? event.message.parts.flatMap(part => (part.type === 'text' ? part.markdown : []))
      : [],
  );
  for (const text of texts) expect(words.join('')).toContain(text);
});

test('a chat at rest writes nothing and tells nothing, however often it is read', async () => {
  const chats = await servedChats(taskScript([[{ say: 'Done.' }]]));
  const { id } = await chats.create();
  await chats.service.messages(id);
  await chats.say(id, 'Hello');
  await chats.until(id, 'done');
  await chats.service.messages(id);
  const before = chats.written();
  chats.told.length = 0;
  for (let reads = 0; reads < 3; reads += 1) await chats.service.messages(id);
  expect(chats.told).toEqual([]);
  expect(chats.written()).toBe(before);
});

test('a message that the server can do nothing with says so at once', async () => {
  const chats = await servedChats(taskScript([[{ say: 'Done.' }]]));
  const { id } = await chats.create();
  await chats.service.messages(id);
  await chats.say(id, 'Hello', 'no-such-model');
  await chats.until(id, 'error');
  const failure = { status: 'error', error: expect.stringContaining('no-such-model') };
  expect(chats.store.listMessages(id)).toMatchObject([{ text: 'Hello' }, failure]);
  await chats.restart().messages(id);
  expect(chats.store.getChat(id)?.status).toBe('error');
  await chats.service.send(id, 'Again', []);
  await chats.until(id, 'done');
  expect(chats.store.listMessages(id)).toMatchObject([
    { text: 'Hello' },
    failure,
    { text: 'Again' },
    { status: 'done', parts: [{ markdown: 'Done.' }] },
  ]);
});

test('a session that was deleted elsewhere takes its chat along, also when nobody watched', async () => {
  const chats = await servedChats([]);
  const [watched, unwatched] = [
    await chats.create(),
    await chats.create({ reasoningEffort: null }),
  ];
  const remove = async (chatId: string) => {
    const { client, binding } = await chats.service.authority.context(chatId);
    const { sessionId: sessionID, directory } = binding;
    await client.v2.session.delete({ sessionID, directory });
  };
  await chats.service.messages(watched.id);
  await remove(watched.id);
  await expect.poll(() => chats.store.getChat(watched.id), PATIENCE).toBeNull();
  chats.restart();
  await remove(unwatched.id);
  expect(await chats.service.messages(unwatched.id)).toEqual([]);
  expect(chats.store.getChat(unwatched.id)).toBeNull();
});
