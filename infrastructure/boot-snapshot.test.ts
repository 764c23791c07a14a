import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { type AppState, INITIAL_APP_STATE } from '../src/application/app/app-state.ts';
import { AppStore } from '../src/application/app/app-store.ts';
import { scheduledTask } from '../test/support/records/scheduled-task.ts';
import {
  applyBootSnapshot,
  BOOT_SNAPSHOT_DELAY_MS,
  BOOT_SNAPSHOT_KEY,
  BOOT_SNAPSHOT_MAX_AGE_MS,
  loadBootSnapshot,
  makeBootSnapshot,
  persistBootSnapshot,
} from './boot-snapshot.ts';

const TASK = scheduledTask('task', { prompt: 'a secret plan' });
const SIGNED_IN: AppState = {
  ...INITIAL_APP_STATE,
  auth: {
    kind: 'signed-in',
    routerUrl: 'https://router.test',
    user: { name: 'Ada', email: 'ada@example.test' },
    keyLabel: 'browser',
  },
  balance: { balance: 5, held: 0, available: 5 },
  scheduledTasks: [TASK],
};

const stored = new Map<string, string>();

beforeEach(() => {
  vi.useFakeTimers();
  stored.clear();
  vi.stubGlobal('addEventListener', vi.fn());
  vi.stubGlobal('removeEventListener', vi.fn());
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
    removeItem: (key: string) => stored.delete(key),
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a reload shows what was shown last, without what the user told a task to do', () => {
  persistBootSnapshot({ store: new AppStore(SIGNED_IN) }, 'ada');
  expect(stored.get(BOOT_SNAPSHOT_KEY)).not.toContain('secret');
  const snapshot = loadBootSnapshot(Date.now(), 'ada');
  const state = snapshot && applyBootSnapshot(INITIAL_APP_STATE, snapshot);
  expect(state).toEqual({ ...SIGNED_IN, scheduledTasks: [{ ...TASK, prompt: '' }] });
});

test.each([
  ['another user', {}, 'bob'],
  ['no user', {}, undefined],
  ['14 days ago', { savedAt: Date.now() - BOOT_SNAPSHOT_MAX_AGE_MS }, 'ada'],
  ['the future', { savedAt: Date.now() + 60_000 }, 'ada'],
  ['an old version', { schema: 2 }, 'ada'],
  ['a version whose default model may be an automatic one', { schema: 3 }, 'ada'],
  ['a broken page', { state: {} }, 'ada'],
])('a snapshot of %s is removed and not used', (_, change, scope) => {
  const { settings } = SIGNED_IN;
  const defaultTask = { ...settings.defaultTask, modelId: 'kimi-k3' };
  const state = { ...SIGNED_IN, settings: { ...settings, defaultTask } };
  const snapshot = makeBootSnapshot(state, Date.now(), 'ada');
  stored.set(BOOT_SNAPSHOT_KEY, JSON.stringify({ ...snapshot, ...change }));
  expect(loadBootSnapshot(Date.now(), scope)).toBeNull();
  expect(stored.size).toBe(0);
});

test('it is written once for many changes, and goes at once when the user signs out', () => {
  const store = new AppStore(SIGNED_IN);
  const stop = persistBootSnapshot({ store }, 'ada');
  const written = vi.spyOn(localStorage, 'setItem');
  for (const name of ['a', 'b', 'c']) store.patch({ activeChatId: name });
  vi.advanceTimersByTime(BOOT_SNAPSHOT_DELAY_MS);
  expect(written).toHaveBeenCalledOnce();

  store.patch({ activeChatId: 'd' });
  store.patch({ auth: { kind: 'signed-out', routerUrl: 'https://router.test' } });
  expect(stored.size).toBe(0);
  vi.advanceTimersByTime(BOOT_SNAPSHOT_DELAY_MS);
  expect(written).toHaveBeenCalledOnce();
  stop();
});

test('a browser that refuses its storage starts without', () => {
  vi.stubGlobal('localStorage', undefined);
  persistBootSnapshot({ store: new AppStore(SIGNED_IN) }, 'ada');
  expect(loadBootSnapshot(Date.now(), 'ada')).toBeNull();
});
