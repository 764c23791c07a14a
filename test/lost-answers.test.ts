import { expect, test } from 'vitest';
import type { App } from './support/application/app.ts';
import { talkingApp } from './support/application/talking-app.ts';

const FEED = { css: '[role=log]' };

/** Runs before the page: the first start gets lost, on the way there or back. */
const badLine = (arrives: boolean) => `{
  const { ports } = tarn;
  const { onEvent, agent: { startChat } } = ports;
  const listeners = [];
  ports.agent.startChat = async (...request) => {
    const isFirst = requests.push(request) === 1;
    const chat = (!isFirst || ${arrives}) && (await startChat(...request));
    if (!isFirst) return chat;
    globalThis.isLost = true;
    throw new Error('host-call-outcome-unknown');
  };
  ports.onEvent = listener => (listeners.push(listener), onEvent(listener));
  globalThis.requests = [];
  globalThis.tellList = async () => {
    const event = { type: 'chats.reset', chats: await ports.agent.listChats() };
    for (const listener of listeners) listener({ port: 'agent', event });
  };
}`;

const nextList = (app: App) => app.evaluate('tellList()');

async function resendButton(app: App): Promise<void> {
  await app.hover({ name: 'Hello', within: FEED });
  await app.click({ css: '.user-message [aria-label="Run message again"]' });
}

test.each([
  ['answer', 'the next list', true, nextList],
  ['request', 'the next list', false, nextList],
  ['request', 'sending it again', false, resendButton],
])('a start whose %s is lost is made once after %s', async (_lost, _way, arrives, clearUp) => {
  const { start, profile, asked, engineHolds } = await talkingApp();
  const app = await start();
  await app.choose({ language: 'en' });
  await reloadWith(app, badLine(arrives));
  await app.type('Hello');
  await app.see({ css: '[aria-label="Send"]:enabled' });
  await app.press('Enter');
  await expect.poll(() => app.evaluate('globalThis.isLost')).toBe(true);
  await app.see({ name: 'Hello', within: FEED });

  await clearUp(app);
  await app.see({ name: 'Done', within: FEED });
  await app.gone({ css: '[aria-label="Stop"]' });
  await expect.poll(() => app.evaluate('requests.length')).toBe(2);
  const feed = await app.evaluate(`document.querySelector('${FEED.css}').innerText`);
  expect(String(feed).match(/Hello/g)).toHaveLength(1);
  expect(profile('SELECT id FROM chats')).toMatch(/^chat_req_[0-9a-f]{32}$/);
  expect(engineHolds()).toEqual({ sessions: 1, requests: 1 });
  expect(asked).toEqual(['Hello']);
});

async function reloadWith(app: App, source: string): Promise<void> {
  await app.devtools('Page.addScriptToEvaluateOnNewDocument', { source });
  await app.devtools('Page.reload');
  await expect.poll(() => app.evaluate('typeof tellList')).toBe('function');
  await app.see({ css: 'textarea:focus' });
}
