import { expect, test } from 'vitest';
import type { MessageQueue } from '../src/domain/chats/message-queue.ts';
import {
  feedOf,
  ID,
  queueOf,
  saidIn,
  startChat,
  statusOf,
} from './support/application/one-chat.ts';
import { talkingApp } from './support/application/talking-app.ts';

test.each(['kill', 'stop'] as const)(
  'a message that was on its way at the %s of the application waits in the queue',
  async end => {
    const { start, profile, asked } = await talkingApp();
    const onTheirWay = () =>
      profile(`SELECT count(*) FROM settings WHERE key LIKE 'messageOnItsWay:%'`);
    const before = await start();
    await startChat(before);
    await expect.poll(() => statusOf(before)).toBe('done');
    await before.stop();

    const ended = await start();
    ended.call('agent.send', ID, 'And now?', []).catch(() => {});
    await expect.poll(onTheirWay, { interval: 5 }).toBe('1');
    await ended[end]();

    const app = await start();
    const queues = async () => (await app.call('agent.queues')) as Record<string, MessageQueue>;
    const [message] = (await queues())[ID]?.items ?? [];
    expect(message).toMatchObject({ text: 'And now?' });
    await app.call('agent.sendQueuedNow', ID, message?.id);
    await expect.poll(() => asked).toEqual(['Hello', 'And now?']);
    await expect.poll(queues).toEqual({});
    // A slow agent takes a message before its chat shows it.
    await expect.poll(onTheirWay).toBe('0');
  },
);

test('what was written ahead outlives the application, and then waits for the user', async () => {
  const { start, asked, profile } = await talkingApp([{ pause: 600_000 }]);
  const killed = await start();
  await startChat(killed);
  const note = `[new File(['Keep this'], 'note.txt')]`;
  const files = await killed.evaluate(`tarn.ports.sandbox.attachFiles(${note})`);
  await killed.call('agent.enqueue', ID, 'one', files);
  for (const text of ['two', 'three']) await killed.call('agent.enqueue', ID, text, []);
  await expect.poll(() => asked).toEqual(['Hello']);
  await killed.kill();
  const rows = `SELECT count(*), value ->> '$.items[2].text' FROM settings WHERE key LIKE 'messageQueue%'`;
  expect(profile(rows)).toBe('1|three');

  const app = await start();
  await expect.poll(() => statusOf(app)).toBe('error');
  expect(await queueOf(app)).toMatchObject({
    paused: 'restart',
    items: [
      { text: 'one', attachments: [{ name: 'note.txt' }] },
      { text: 'two' },
      { text: 'three' },
    ],
  });
  expect(asked).toEqual(['Hello']);
  await app.call('agent.resumeQueue', ID);
  await expect.poll(() => asked).toEqual(['Hello', 'one', 'two', 'three']);
  await expect.poll(() => statusOf(app)).toBe('done');
  expect((await saidIn(app)).slice(-6)).toEqual(['one', 'Done', 'two', 'Done', 'three', 'Done']);
  const sent = (await feedOf(app)).find(
    message => message.role === 'user' && message.text === 'one',
  );
  expect(sent).toMatchObject({ attachments: [{ name: 'note.txt', size: 9 }] });
  await expect.poll(() => queueOf(app)).toBeUndefined();
});
