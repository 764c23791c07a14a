import { expect, test } from 'vitest';
import { portErrorCode } from '../src/domain/ports/port-errors.ts';
import { feedOf, ID, saidIn, startChat, statusOf } from './support/application/one-chat.ts';
import { talkingApp } from './support/application/talking-app.ts';

test('a chat that is asked for twice is started once', async () => {
  const { start, asked, engineHolds } = await talkingApp();
  const app = await start();
  const chats = await Promise.all([startChat(app), startChat(app)]);
  expect(chats.map(({ id }) => id)).toEqual([ID, ID]);
  await expect.poll(() => statusOf(app)).toBe('done');
  await expect.poll(() => startChat(app)).toMatchObject({ id: ID, title: 'Title' });
  expect(asked).toEqual(['Hello']);
  expect(await saidIn(app)).toEqual(['Hello', 'Done']);
  expect(engineHolds()).toEqual({ sessions: 1, requests: 1 });
});

test.each([
  { end: 'kill', ended: 'sending' },
  { end: 'stop', ended: 'unknown' },
] as const)(
  'a first message that was on its way at the $end of the application stays, and goes again only by hand',
  async ({ end, ended }) => {
    const { start, profile, asked, engineHolds } = await talkingApp();
    const first = await start();
    startChat(first).catch(() => {});
    const phase = () =>
      profile(`SELECT value ->> '$.phase' FROM settings WHERE key = 'chatStart:${ID}'`);
    await expect.poll(phase, { interval: 5 }).toBe('sending');
    await first[end]();
    expect(phase()).toBe(ended);

    const app = await start();
    expect(await startChat(app).catch(portErrorCode)).toBe('chat-start-outcome-unknown');
    await expect.poll(() => statusOf(app)).toBe('error');
    expect(await saidIn(app)).toEqual(['Hello']);
    expect(engineHolds().requests).toBeLessThanOrEqual(1);

    const [message] = await feedOf(app);
    await app.call('agent.resend', ID, message?.id);
    await expect.poll(() => statusOf(app)).toBe('done');
    expect((await saidIn(app)).slice(-2)).toEqual(['Hello', 'Done']);
    expect(asked).toEqual(['Hello']);
  },
);

test.each([
  ['stop', 'stopped'],
  ['purge', undefined],
])('a start that the user calls off sends nothing: %s', async (how, status) => {
  const { start, engineHolds } = await talkingApp();
  const app = await start();
  const started = startChat(app).catch(portErrorCode);
  await expect.poll(() => statusOf(app), { interval: 5 }).toBe('running');
  await app.call(`agent.${how}`, ID);
  expect(await started).toBe('chat-start-cancelled');
  expect(await statusOf(app)).toBe(status);
  if (status) expect(await saidIn(app)).toEqual([]);
  // The engine may still be laying out its database.
  await expect.poll(engineHolds).toEqual({ sessions: 0, requests: 0 });
});
