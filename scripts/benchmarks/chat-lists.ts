/** The page of all chats and the search dialog in the profile of somebody who has used them for years. */
import { setTimeout as pause } from 'node:timers/promises';
import { Store } from '../../src/main/services/store/store.ts';
import type { App } from '../../test/support/application/app.ts';
import { createAppProfile } from '../../test/support/application/app-profile.ts';
import { chat } from '../../test/support/records/chat-records.ts';
import type { Benchmark, Sample } from './benchmark.ts';
import { pageTimes } from './long-chat.ts';
import { fillWithMessages } from './message-search.ts';

const REPEATS = 15;
const TYPED = '1 chat 12 in 345 '.repeat(3);
const KEY_PAUSE_MS = 60;
export const openAllChats: Benchmark = {
  name: 'open the page of all 5,000 chats',
  reference: 'the same of 50',
  async measure(display) {
    await using many = await createAppProfile();
    await using few = await createAppProfile();
    keepChats(many.dataDir, 5000);
    keepChats(few.dataDir, 50);
    const [ours, reference] = [await many.start({ display }), await few.start({ display })];
    const samples: Sample[] = [];
    for (let repeat = 0; repeat < REPEATS; repeat += 1) {
      samples.push({ ours: await timeToOpen(ours), reference: await timeToOpen(reference) });
    }
    return samples;
  },
};

/** A frame may take 32 ms: the work for a key is never more than that of all its frames. */
export const searchKeys: Benchmark = {
  name: "the page's work for a key in the search over 200,000 messages (under 32 ms)",
  reference: 'the same over 50 chats',
  async measure(display) {
    await using many = await createAppProfile();
    await using few = await createAppProfile();
    const store = new Store(many.dataDir);
    fillWithMessages(store);
    store.close();
    keepChats(few.dataDir, 50);
    const [ours, reference] = [await many.start({ display }), await few.start({ display })];
    await Promise.all([ours, reference].map(openSearch));
    const samples: Sample[] = [];
    for (const sign of TYPED) {
      samples.push({ ours: await workFor(ours, sign), reference: await workFor(reference, sign) });
    }
    return samples;
  },
};

async function openSearch(app: App): Promise<void> {
  await app.press('Control+k');
  await app.see({ css: '.search-result' });
  await app.devtools('Performance.enable', { timeDomain: 'threadTicks' });
}

async function workFor(app: App, sign: string): Promise<number> {
  const before = await pageTimes(app);
  await app.type(sign);
  await pause(KEY_PAUSE_MS);
  return 1000 * ((await pageTimes(app)).busy - before.busy);
}

function keepChats(dataDir: string, count: number): void {
  const store = new Store(dataDir);
  store.atomic(() => {
    for (let index = 0; index < count; index += 1) {
      const updatedAt = Date.now() - index * 3_600_000;
      store.putChat(chat(`chat-${index}`, { title: `Chat ${index}`, updatedAt }), null);
    }
  });
  store.close();
}

/** From the click in the sidebar until the page is painted. */
async function timeToOpen(app: App): Promise<number> {
  await app.click({ css: '.sidebar-pages .sidebar-row-main' });
  await app.gone({ css: '.chat-table' });
  const time = `new Promise(done => {
    const begin = performance.now();
    document.querySelectorAll('.sidebar-pages .sidebar-row-main')[2].click();
    const look = () => document.querySelector('.chat-table-row')
      ? setTimeout(() => done(performance.now() - begin))
      : requestAnimationFrame(look);
    requestAnimationFrame(look);
  })`;
  return Number(await app.evaluate(time));
}
