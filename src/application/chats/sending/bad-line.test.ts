import { expect, test } from 'vitest';
import { startScriptedWindow } from '../../../../test/support/window/scripted-window.ts';
import { UnreliableHost } from '../../../../test/support/window/unreliable-host.ts';
import type { MessageRecord } from '../../../domain/chats/chat-records.ts';
import { userTurns } from '../chat-feed.ts';
import { draftKeyOf } from '../draft-store.ts';
import { isSentMessageId } from './sent-messages.ts';

const RUNS = 300;
const ACTIONS = 80;

const settled = () => new Promise(setImmediate);
const textsOf = (feed: readonly MessageRecord[] = []) => userTurns(feed).map(({ text }) => text);

/** The same numbers for the same seed, so that a run that fails can be made again. */
function seededRandom(seed: number): () => number {
  let state = Math.imul(seed, 0x9e3779b1);
  return () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
}

/** A hasty user, until the line is good again and everything on it has arrived. */
async function hastyUse(seed: number) {
  const random = seededRandom(seed);
  const pick = <Item>(items: readonly Item[]) => items[Math.floor(random() * items.length)];
  const host = new UnreliableHost(random);
  const { app, answers, tell } = await startScriptedWindow();
  Object.assign(answers, host.answers);
  host.tell = tell;
  host.trouble = (seed % 3) / 10;
  const { chats, drafts, store } = app;
  const sent: string[] = [];
  /** What the composer held when the user sent something else: that is the user's to drop. */
  const dropped: string[] = [];
  const send = (method: 'send' | 'sendNow') => {
    dropped.push(...drafts.get(draftKeyOf(store.get().activeChatId)).text.split('\n\n'));
    sent.push(`message ${sent.length}`);
    void chats[method](`message ${sent.length - 1}`);
  };
  const resendLast = () => {
    const chatId = store.get().activeChatId ?? '';
    const id = store.get().messages[chatId]?.at(-1)?.id ?? '';
    if (isSentMessageId(id)) void chats.resend(chatId, id);
  };
  const actions = [
    resendLast,
    () => send('send'),
    () => send('send'),
    () => send('sendNow'),
    () => void chats.stop(),
    () => chats.newChat(),
    () => chats.selectChat(pick(store.get().chats)?.id ?? null),
    () => app.settings.patchSettings({ sidebarWidth: 250 + sent.length }),
    () => host.tellList(),
  ];
  store.subscribe(() => {
    const shown = Object.values(store.get().messages).flatMap(textsOf);
    expect.soft(shown, `seed ${seed}`).toEqual([...new Set(shown)]);
  });
  const drain = async () => {
    do await settled();
    while (host.step());
  };
  for (let count = 0; count < ACTIONS; count++) {
    if (random() < 0.35) pick(actions)?.();
    else host.step();
    await settled();
  }
  host.trouble = 0;
  await drain();
  host.tellList();
  await drain();
  const state = store.get();
  const returned = state.chats.flatMap(({ id }) => drafts.get(id).text.split('\n\n'));
  app.dispose();
  return { host, state, sent, returned: [...dropped, ...returned] };
}

test('over a bad line no message is lost or doubled, and no chat is left at work', async () => {
  for (let seed = 1; seed <= RUNS; seed++) {
    const { host, state, sent, returned } = await hastyUse(seed);
    const held = [...host.chats.values()].flatMap(({ feed, queue }) => [
      ...textsOf(feed),
      ...queue,
    ]);
    const shown = Object.values(state.messages).flatMap(textsOf);
    for (const text of sent) {
      const places = [...held, ...returned].filter(one => one === text).length;
      // Of a request that got lost the user was told: nobody here can know more.
      if (places === 0 && host.unheard.has(text)) continue;
      expect(places, `seed ${seed}: ${text}`).toBe(1);
      if (returned.includes(text)) expect(shown, `seed ${seed}`).not.toContain(text);
    }
    for (const { id, status } of state.chats) {
      const feed = textsOf(host.chats.get(id)?.feed);
      const seen = textsOf(state.messages[id]).filter(text => feed.includes(text));
      expect(seen.toSorted(), `seed ${seed}`).toEqual(feed.toSorted());
      expect(status, `seed ${seed}`).not.toBe('running');
    }
  }
});
