import { expect, onTestFinished, test } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import {
  type Answers,
  type ScriptedWindow,
  startScriptedWindow,
} from '../../../test/support/window/scripted-window.ts';
import type { AgentTabState } from '../../domain/browser/agent-tab.ts';
import { controlledCapabilities, desktopCapabilities } from '../ports/capabilities.ts';
import { ChatBrowser } from './chat-browser.ts';

const agentTab = (url: string): AgentTabState => ({
  chatId: 'c',
  url,
  title: '',
  loading: false,
  canGoBack: false,
  canGoForward: false,
});

async function openWindow(answers: Answers = {}, capabilities = desktopCapabilities('linux')) {
  let pages = 0;
  return await startScriptedWindow(
    {
      'agent.listChats': [chat('c'), chat('other')],
      'agentBrowser.state': null,
      'webTabs.open': () => ++pages,
      ...answers,
    },
    capabilities,
  );
}

/** As the pane of that chat does while it is there. */
async function openPane({ app }: ScriptedWindow, chatId: string | null = 'c') {
  app.chats.selectChat(chatId);
  const browser = new ChatBrowser(app, chatId);
  const close = browser.start();
  onTestFinished(close);
  await expect.poll(() => browser.get().agent.loaded).toBe(true);
  return {
    browser,
    close,
    urls: () => browser.get().open.tabs.map(({ url }) => url),
    shown: () => {
      const { isAgentShown, shown } = browser.get();
      return isAgentShown ? 'agent' : shown?.url;
    },
  };
}

test('an untouched empty tab makes room for the agent’s, and is there again without it', async () => {
  const window = await openWindow();
  const { urls, shown, browser } = await openPane(window);
  const tell = (event: object) => window.events.emit({ port: 'agentBrowser', event });
  expect(urls()).toEqual(['']);
  tell({ type: 'updated', tab: agentTab('https://a.test/') });
  expect([urls(), shown()]).toEqual([[], 'agent']);
  tell({ type: 'closed', chatId: 'c' });
  expect([urls(), shown()]).toEqual([[''], '']);

  for (const tab of browser.get().open.tabs) browser.claim(tab);
  tell({ type: 'updated', tab: agentTab('https://a.test/') });
  expect([urls(), shown()]).toEqual([[''], '']);
});

test('a 13th tab is refused, also to a page that asks for one', async () => {
  const window = await openWindow();
  const { urls, browser } = await openPane(window);
  for (let count = 0; count < 11; count += 1) browser.addTab();
  for (const url of ['https://a.test/', 'https://b.test/'])
    window.events.emit({ port: 'browser', url });
  expect(urls()).toHaveLength(12);
  expect(urls().at(-1)).toBe('https://a.test/');
  expect(window.toasts.map(({ key }) => key)).toEqual(['browser.tabLimit']);
});

test('a page that is asked for is shown where it is open, else in a new tab', async () => {
  const window = await openWindow({ 'agentBrowser.state': agentTab('http://localhost:3000/') });
  const { app, argumentsOf } = window;
  const { urls, shown, browser } = await openPane(window);
  const ask = (url: string) => {
    app.workspace.openArtifact(url);
    return shown();
  };
  expect(ask('https://a.test/')).toBe('https://a.test/');
  expect(ask('http://LOCALHOST:3000')).toBe('agent');
  await expect.poll(() => browser.get().shown?.page).toBe(1);
  // Its page has another name for where it is.
  const told = (url: string) =>
    window.webTabEvents.emit({ type: 'updated', id: 1, tab: { ...agentTab(url), title: '' } });
  told('about:blank');
  told('https://www.a.test/');
  expect(ask('https://a.test/')).toBe('https://www.a.test/');
  expect(urls()).toEqual(['https://www.a.test/']);
  expect(argumentsOf('webTabs.act')).toEqual([[1, { kind: 'reload' }]]);
  expect(app.store.get().ui.browserRequest).toBeNull();
  told('https://www.a.test/else');
  expect(ask('https://a.test/')).toBe('https://a.test/');
  expect(urls()).toEqual(['https://www.a.test/else', 'https://a.test/']);
});

test('pages of the other computer’s own are seen in its agent’s tab only', async () => {
  const device = { id: 'd', name: 'Attic' };
  const window = await openWindow({}, controlledCapabilities(desktopCapabilities('linux'), device));
  const { browser, urls } = await openPane(window);
  expect(browser.enter('localhost:3000')).toBe(false);
  expect(urls()).toEqual(['']);
  expect(window.toasts).toMatchObject([
    { key: 'browser.agent.elsewhere', params: { computer: 'Attic' } },
  ]);
  expect(browser.enter('example.org')).toBe(true);
});

test('a chat finds its tabs again, whose pages have ended with the pane', async () => {
  const window = await openWindow();
  const first = await openPane(window);
  first.browser.enter('a.test/one');
  await expect.poll(() => first.browser.get().shown?.page).toBe(1);
  const answer = window.hold('webTabs.open');
  first.browser.addTab('https://late.test/');
  first.close();
  answer(2);
  // Also the one that has opened too late.
  await expect
    .poll(() => window.argumentsOf('webTabs.act'))
    .toEqual([
      [1, { kind: 'close' }],
      [2, { kind: 'close' }],
    ]);
  expect((await openPane(window, 'other')).urls()).toEqual(['']);
  const again = await openPane(window);
  expect(again.urls()).toEqual(['https://a.test/one', 'https://late.test/']);
  expect(window.argumentsOf('webTabs.open').slice(-2)).toEqual([
    ['https://a.test/one'],
    ['https://late.test/'],
  ]);
});

test('the tabs of a new task stay with it when it becomes a chat', async () => {
  const window = await openWindow();
  const draft = await openPane(window, null);
  draft.browser.enter('a.test/');
  const { app } = window;
  app.store.patch(({ chats }) => ({ chats: [...chats, chat('new')], activeChatId: 'new' }));
  draft.close();
  expect((await openPane(window, 'new')).urls()).toEqual(['https://a.test/']);
  expect((await openPane(window, null)).urls()).toEqual(['']);
});

test('what is told of a page before its number is known isn’t lost; one that ends can be had again', async () => {
  const window = await openWindow();
  const { browser } = await openPane(window);
  const answer = window.hold('webTabs.open');
  browser.enter('a.test');
  const state = { url: 'https://a.test/', title: 'A', loading: false };
  const tab = { ...state, canGoBack: false, canGoForward: false };
  window.webTabEvents.emit({ type: 'updated', id: 7, tab });
  answer(7);
  await expect.poll(() => browser.get().shown).toMatchObject({ page: 7, ...state });

  window.webTabEvents.emit({ type: 'closed', id: 7 });
  const { shown } = browser.get();
  expect(shown).toMatchObject({ page: null, loading: false, url: 'https://a.test/' });
  if (shown) browser.act(shown, 'reload');
  await expect.poll(() => window.argumentsOf('webTabs.open')).toHaveLength(2);
});
