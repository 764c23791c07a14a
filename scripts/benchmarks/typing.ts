import { setTimeout as pause } from 'node:timers/promises';
import type { App } from '../../test/support/application/app.ts';
import { createAppProfile } from '../../test/support/application/app-profile.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const TYPED = 'And then tell me what else could go wrong with it. '.repeat(4);
const KEY_PAUSE_MS = 40;
const PARAGRAPH = `Here is **one more** step, with \`code\` in it. ${'Some more words. '.repeat(15)}\n\n`;
/** At 100 words a second it outlasts the typing by far. */
const ANSWER = PARAGRAPH.repeat(200);

/**
 * A key costs the time from its press until the page has handled it, waiting for other work
 * included, and then the drawing of its frame. The wait for the display's next beat is not ours.
 */
const TIME_KEYS = `
  globalThis.keyTimes = [];
  addEventListener('keydown', ({ timeStamp }) => { globalThis.pressedAt = timeStamp; }, true);
  addEventListener('input', () => {
    const handled = performance.now() - pressedAt;
    requestAnimationFrame(() => {
      const begin = performance.now();
      const drawn = () => keyTimes.push(handled + performance.now() - begin);
      scheduler.postTask(drawn, { priority: 'user-blocking' });
    });
  });
`;

/** People write their next message while the agent still answers: a key has to fit into a frame. */
export const typicalKey: Benchmark = {
  name: 'a key in the composer while an answer streams (under 16 ms)',
  reference: 'a key while nothing streams',
  measure: display => keys(display),
};

export const slowKeys: Benchmark = {
  name: 'the slowest tenth of those keys',
  reference: 'the same while nothing streams',
  measure: async display => (await keys(display)).slice(-TYPED.length / 10),
};

let measured: Promise<readonly Sample[]> | undefined;

/** From the quickest to the slowest. Both benchmarks look at the same keys. */
function keys(display: string): Promise<readonly Sample[]> {
  measured ??= typeDuringAndAfterAnswer(display);
  return measured;
}

async function typeDuringAndAfterAnswer(display: string): Promise<readonly Sample[]> {
  await using profile = await createAppProfile({
    pace: 10,
    script: ({ tools }) => [{ say: tools.length > 0 ? ANSWER : 'Task' }],
  });
  const app = await profile.start({ display });
  await app.choose({ language: 'en' });
  await app.click('Describe the task');
  await app.type('Explain it');
  await app.click('Send');
  await app.see('Some more words.');
  await app.evaluate(`(() => {${TIME_KEYS}})()`);
  const streaming = await timeKeys(app);
  await app.press('Control+a');
  await app.press('Backspace');
  // It is only there as long as the answer streams.
  await app.click('Stop');
  await app.gone({ css: '[aria-label="Stop"]' });
  const resting = await timeKeys(app);
  return streaming.map((ours, index) => ({ ours, reference: resting[index] ?? Number.NaN }));
}

async function timeKeys(app: App): Promise<readonly number[]> {
  await app.evaluate('keyTimes.length = 0');
  for (const sign of TYPED) {
    await app.type(sign);
    await pause(KEY_PAUSE_MS);
  }
  const times = (await app.evaluate('keyTimes')) as number[];
  return times.toSorted((a, b) => a - b);
}
