import { expect, onTestFinished, test, vi } from 'vitest';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { RemoteBrowserView } from '../../domain/browser/remote-browser-schema.ts';
import { RemoteBrowserLink } from './remote-browser-link.ts';

const view = (revision: number): RemoteBrowserView => ({
  scope: 's',
  instanceId: 'i',
  revision,
  status: 'ready',
  url: 'https://a.test/',
  title: '',
  viewport: { width: 1280, height: 720 },
  image: { mime: 'image/jpeg', data: 'AAAA' },
  tabs: [{ id: '0', title: '', url: '' }],
  activeTabId: '0',
  canGoBack: false,
  canGoForward: false,
  dialog: null,
});

async function openLink() {
  const window = await startScriptedWindow({ 'remote.browserView': view(1) });
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
  });
  const link = new RemoteBrowserLink(window.app.ports.remote, 'c');
  const views = () => window.argumentsOf('remote.browserView').length;
  return { ...window, link, views, stop: link.watch() };
}

test('what is done is aimed at the newest view, one thing at a time', async () => {
  const { link, answers, hold, argumentsOf } = await openLink();
  await vi.advanceTimersByTimeAsync(0);
  const bring = hold('remote.browserView');
  await vi.advanceTimersByTimeAsync(1000);
  answers['remote.browserAction'] = view(3);
  const clicks = [1, 2].map(x => link.act({ kind: 'click', x, y: 0 }));
  bring(view(2));
  expect(await Promise.all(clicks)).toEqual([true, false]);
  expect(argumentsOf('remote.browserAction')).toEqual([
    ['c', { kind: 'click', x: 1, y: 0, scope: 's', instanceId: 'i', expectedRevision: 2 }],
  ]);
  expect(link.get()).toMatchObject({ view: { revision: 3 }, busy: false, failure: null });
});

test('a refused action leaves the view, and the next one takes the notice away', async () => {
  const { link, answers } = await openLink();
  await vi.advanceTimersByTimeAsync(0);
  answers['remote.browserAction'] = new Error('remote-browser-stale-view');
  expect(await link.act({ kind: 'reload' })).toBe(false);
  expect(link.get()).toMatchObject({ view: { revision: 1 }, failure: { of: 'browser' } });
  answers['remote.browserView'] = view(2);
  await vi.advanceTimersByTimeAsync(1000);
  expect(link.get()).toMatchObject({ view: { revision: 2 }, failure: null });
});

test('a profile whose browser shows nothing can be removed', async () => {
  const { link, answers, argumentsOf } = await openLink();
  await vi.advanceTimersByTimeAsync(0);
  answers['remote.removeBrowserProfile'] = true;
  expect([await link.removeProfile(), await link.removeProfile()]).toEqual([true, true]);
  expect(link.get().view).toBeNull();
  expect(argumentsOf('remote.removeBrowserProfile')).toHaveLength(2);
});

test('nobody is asked while nobody looks, and an answer that comes then is dropped', async () => {
  const { link, hold, views, stop, answers } = await openLink();
  await vi.advanceTimersByTimeAsync(0);
  const bring = hold('remote.browserView');
  await vi.advanceTimersByTimeAsync(1000);
  stop();
  bring(view(2));
  await vi.advanceTimersByTimeAsync(10_000);
  expect([views(), link.get().view?.revision]).toEqual([2, 1]);
  expect(await link.act({ kind: 'reload' })).toBe(false);
  answers['remote.browserView'] = view(3);
  link.watch();
  await vi.advanceTimersByTimeAsync(0);
  expect([views(), link.get().view?.revision]).toEqual([3, 3]);
});
