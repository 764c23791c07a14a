import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { chat } from '../../../test/support/records/chat-records.ts';
import { SIGNED_IN, startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { BrowserNotifications } from '../settings/notifications-controller.ts';
import { PEER_APP_IDLE_MS, PeerApps, peerPortsFactory } from './peer-apps.ts';
import { activeState, device, peerView } from './peers.fixture.ts';

const desk = device('desk');

/** What the other computer answers to its own application. */
const THERE: Readonly<Record<string, unknown>> = {
  'auth.state': { ...SIGNED_IN, user: { name: 'Grace', email: 'grace@example.test' } },
  'balance.snapshot': { balance: null, router: { kind: 'online' }, fetchedAt: 1 },
  'sandbox.state': { kind: 'idle' },
  'settings.load': { language: 'ru', sidebarCollapsed: true },
  'agent.listChats': [chat('there')],
  'catalog.list': [],
};

afterEach(() => vi.useRealTimers());

async function opened() {
  const window = await startScriptedWindow({
    'remoteControl.state': activeState(desk),
    'remoteControl.outcomes': [],
    'remoteControl.open': (id: string) => peerView(id),
    'remoteControl.portEvents': undefined,
    'remoteControl.portCall': (_: string, method: string) =>
      method in THERE ? THERE[method] : new VerdalError('forbidden'),
    'agent.listChats': [chat('here')],
  });
  const { app: home } = window;
  await expect.poll(() => home.store.get().peers.state.status).toBe('active');
  const open = peerPortsFactory(home.ports.remoteControl, {});
  const apps = new PeerApps(home, open, async () => null);
  onTestFinished(() => apps.disposeAll());
  return { ...window, home, apps, followed: () => window.argumentsOf('remoteControl.portEvents') };
}

test('each application has its own chats, and pages of all computers are in the own one', async () => {
  const { home, apps } = await opened();
  home.peers.select('desk');
  const there = await apps.acquire(desk).ready;
  const chatsOf = ({ store }: typeof home) => store.get().chats.map(({ id }) => id);
  expect([chatsOf(home), chatsOf(there)]).toEqual([['here'], ['there']]);

  there.showView('chats');
  expect(there.store.get().ui.view).toBe('task');
  expect(home.store.get()).toMatchObject({ ui: { view: 'chats' }, peers: { selected: null } });
  home.peers.select('desk');
  there.openSearch();
  expect(home.store.get()).toMatchObject({ ui: { searchOpen: true }, peers: { selected: null } });
});

test("what the browser around the page does is there for the other computer's screens too", async () => {
  const { home, apps } = await opened();
  const release = { version: '2.0.0', date: null, installers: [], checksums: null };
  vi.spyOn(home, 'desktopRelease').mockResolvedValue(release);
  const browserNotifications: BrowserNotifications = {
    enabled: () => true,
    setEnabled() {},
    requestPermission: async permission => permission,
    subscribe(listener) {
      listener('granted');
      return () => {};
    },
  };
  Object.assign(home, { browserNotifications });
  const there = await apps.acquire(desk).ready;
  expect(await there.desktopRelease()).toBe(release);
  const told: unknown[] = [];
  there.notifications.subscribeBrowser(state => told.push(state));
  expect(told).toEqual([{ enabled: true, permission: 'granted' }]);
});

test('an application that is left stays for a while', async () => {
  const { apps, followed } = await opened();
  vi.useFakeTimers();
  const first = apps.acquire(desk);
  const app = await first.ready;
  first.release();
  first.release();
  vi.advanceTimersByTime(PEER_APP_IDLE_MS - 1);
  const second = apps.acquire(desk);
  vi.advanceTimersByTime(PEER_APP_IDLE_MS);
  expect(await second.ready).toBe(app);
  expect(app.disposed).toBe(false);
  second.release();
  vi.advanceTimersByTime(PEER_APP_IDLE_MS);
  expect(app.disposed).toBe(true);
  expect(followed()).toEqual([
    ['desk', true],
    ['desk', false],
  ]);
});

test('what ends while it is being built leaves nothing behind, and can be begun anew', async () => {
  const { apps, answers, hold, followed } = await opened();
  const answer = answers['remoteControl.portCall'];
  const release = hold('remoteControl.portCall');
  const { ready } = apps.acquire(desk);
  await expect.poll(followed).toHaveLength(1);
  apps.disposeAll();
  release({});
  await expect(ready).rejects.toThrow('remote-control-channel-closed');
  answers['remoteControl.portCall'] = answer;
  expect((await apps.acquire(desk).ready).disposed).toBe(false);
  expect(followed().map(([, on]) => on)).toEqual([true, false, true]);
});

test('a computer that refuses a call is asked what it still allows', async () => {
  const { home, apps, answers, argumentsOf } = await opened();
  const there = await apps.acquire(desk).ready;
  const before = argumentsOf('remoteControl.open').length;
  answers['remoteControl.portCall'] = new VerdalError('forbidden');
  await expect(there.ports.agent.listChats()).rejects.toThrow('forbidden');
  expect(argumentsOf('remoteControl.open').slice(before)).toEqual([['desk', null]]);
  expect(home.disposed).toBe(false);
});
