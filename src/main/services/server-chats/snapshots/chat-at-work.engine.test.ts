import { expect, onTestFinished, test } from 'vitest';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { chatsOnServer } from '../../../../../test/support/servers/chats-on-server.ts';

test('a task is at work while its server has yet to give the message to the agent', async () => {
  const chats = await chatsOnServer('supervisor', () => [{ say: 'Done' }]);
  const service = chats.start();
  const { id } = await service.sessions.create(chats.settings());
  await chats.say(id, 'One');
  const { promise, resolve } = Promise.withResolvers<void>();
  onTestFinished(() => resolve());
  chats.server.holdMessages(promise);
  await service.send(id, 'Two', []);
  const status = () => chats.store.getChat(id)?.status;
  for (let look = 0; look < 3; look += 1) {
    await service.messages(id);
    expect(status()).toBe('running');
  }
  resolve();
  await expect.poll(status, { timeout: PATIENCE_MS }).toBe('done');
  expect(chats.store.listMessages(id)).toHaveLength(4);
});
