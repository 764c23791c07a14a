/** A chat of 5,000 messages in the real application: opening it, and an answer that streams into it. */
import { setTimeout as pause } from 'node:timers/promises';
import { taskScript } from '../../stand-ins/router/script.ts';
import type { App } from '../../test/support/application/app.ts';
import { createAppProfile } from '../../test/support/application/app-profile.ts';
import { storeConversations } from '../../test/support/application/stored-conversation.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const CHATS = { First: 4, Short: 20, Long: 5000 };
const REPEATS = 5;
const PIECE_MS = 10;
const FRAME_MS = 1000 / 60;
const SAMPLES = 10;
const SAMPLE_MS = 1000;
const PARAGRAPH = `${'The **second** quarter was better than the first, as `march.csv` shows. '.repeat(5)}\n\n`;

export const openLongChat: Benchmark = {
  name: 'open a chat of 5,000 messages',
  reference: 'one of 20 messages',
  async measure(display) {
    await using profile = await createAppProfile();
    storeConversations(profile.dataDir, CHATS);
    const samples: Sample[] = [];
    // A window keeps the chats that it has read: each time needs a new one.
    for (let repeat = 0; repeat < REPEATS; repeat += 1) {
      await using app = await profile.start({ display });
      await timeToOpen(app, 'First');
      const reference = await timeToOpen(app, 'Short');
      samples.push({ ours: await timeToOpen(app, 'Long'), reference });
    }
    return samples;
  },
};

export const streamIntoLongChat: Benchmark = {
  name: "the page's work in a frame while 100 pieces a second stream into that chat",
  reference: 'half of a frame',
  async measure(display) {
    const script = taskScript([[{ say: `Beginning.\n\n${PARAGRAPH.repeat(60)}` }]]);
    await using profile = await createAppProfile({ pace: PIECE_MS, script });
    storeConversations(profile.dataDir, CHATS);
    const app = await profile.start({ display });
    await timeToOpen(app, 'Long');
    await app.call('agent.send', `chat-${CHATS.Long}`, 'Go on', []);
    await app.see('Beginning.');
    await app.devtools('Performance.enable', { timeDomain: 'threadTicks' });
    const samples: Sample[] = [];
    for (let sample = 0; sample < SAMPLES; sample += 1) {
      const before = await pageTimes(app);
      await pause(SAMPLE_MS);
      const after = await pageTimes(app);
      const share = (after.busy - before.busy) / (after.now - before.now);
      samples.push({ ours: share * FRAME_MS, reference: FRAME_MS / 2 });
    }
    return samples;
  },
};

/** From the click in the sidebar until the last message is painted. */
async function timeToOpen(app: App, title: keyof typeof CHATS): Promise<number> {
  await app.hover(title);
  await app.evaluate(`void (window.opened = new Promise(done => {
    addEventListener('click', ({ timeStamp }) => {
      const look = () => document.getElementById('msg-m${CHATS[title] - 1}')
        ? setTimeout(() => done(performance.now() - timeStamp))
        : requestAnimationFrame(look);
      requestAnimationFrame(look);
    }, { capture: true, once: true });
  }))`);
  await app.click(title);
  return Number(await app.evaluate('opened'));
}

/** In seconds: the page's clock, and how long it has worked so far on scripts, layout and painting. */
export async function pageTimes(app: App) {
  const { metrics } = (await app.devtools('Performance.getMetrics')) as {
    readonly metrics: readonly { readonly name: string; readonly value: number }[];
  };
  const metric = (wanted: string) =>
    metrics.find(({ name }) => name === wanted)?.value ?? Number.NaN;
  return { now: metric('Timestamp'), busy: metric('TaskDuration') };
}
