import { expect, test } from 'vitest';
import { ID, queueOf, saidIn, startChat, statusOf } from './support/application/one-chat.ts';
import type { SlowEngine } from './support/application/slow-engine.ts';
import { talkingApp } from './support/application/talking-app.ts';

test.each([
  { method: 'send', stores: true, acknowledges: false, again: 'sendQueuedNow' },
  { method: 'enqueue', stores: true, acknowledges: false, again: 'resumeQueue' },
  { method: 'send', stores: true, acknowledges: true, again: 'sendQueuedNow' },
  { method: 'enqueue', stores: false, acknowledges: true, again: 'sendQueuedNow' },
])('a message is there once after a kill at a slow engine: %j', async slow => {
  const { method, stores, acknowledges, again } = slow;
  const { start, profile, asked, engineHolds } = await talkingApp();
  const words = 'And now?';
  const killed = await start(withSlowEngine({ words, stores, acknowledges }));
  await startChat(killed);
  await expect.poll(() => statusOf(killed)).toBe('done');
  const sent = killed.call(`agent.${method}`, ID, words, []);
  if (acknowledges) {
    await sent;
    const queued = `SELECT count(*) FROM settings WHERE key LIKE 'messageQueue:%'`;
    await expect.poll(() => profile(queued)).toBe('0');
  } else sent.catch(() => {});
  await expect.poll(() => asked).toHaveLength(stores ? 2 : 1);
  await killed.kill();

  const app = await start();
  const waiting = (await queueOf(app))?.items;
  expect(waiting).toMatchObject([{ text: words }]);
  if (again === 'resumeQueue') await app.call('agent.resumeQueue', ID);
  else await app.call('agent.sendQueuedNow', ID, waiting?.[0]?.id);
  expect(await queueOf(app)).toBeUndefined();
  await expect.poll(() => statusOf(app)).not.toBe('running');
  expect((await saidIn(app)).filter(said => said === words)).toEqual([words]);
  expect(engineHolds().requests).toBe(2);
  expect(profile(`SELECT count(*) FROM settings WHERE key LIKE 'messageOnItsWay:%'`)).toBe('0');
});

function withSlowEngine(slow: SlowEngine) {
  const NODE_OPTIONS = `--import=${new URL('./support/application/slow-engine.ts', import.meta.url)}`;
  return { env: { NODE_OPTIONS, TARN_VERDAL_TEST_SLOW_ENGINE: JSON.stringify(slow) } };
}
