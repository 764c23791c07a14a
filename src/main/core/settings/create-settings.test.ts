import { afterEach, expect, test, vi } from 'vitest';
import { chat } from '../../../../test/support/records/chat-records.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { DONE_PROGRESS, NEW_PROGRESS } from '../../../domain/onboarding/onboarding.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { setLogConsole } from '../../services/log/log.ts';
import { Store } from '../../services/store/store.ts';
import { createSettings, type SettingsPlatform } from './create-settings.ts';

setLogConsole(false);
afterEach(() => vi.unstubAllEnvs());

test('a fresh profile begins with the first steps and stores no document', () => {
  const { store, platform, settings } = startedWith({});
  expect(settings.onboardingLoad()).toEqual(NEW_PROGRESS);
  expect(settings.preferences()).toEqual({ closeToTray: true, language: 'ru', errorReports: true });
  expect(platform.setTheme).toHaveBeenCalledExactlyOnceWith('system');
  expect(platform.launchAtLogin).toHaveBeenCalledExactlyOnceWith(false);
  expect(rows(store)).toEqual({
    onboarding: NEW_PROGRESS,
    searchBackfilled: true,
    settingsVersion: 1,
    taskDefaultsVersion: 6,
  });
});

test.each([
  ['never began', NEW_PROGRESS, DONE_PROGRESS],
  ['have begun', { ...NEW_PROGRESS, step: 'tasks' }, { ...NEW_PROGRESS, step: 'tasks' }],
])('first steps that %s, for a user with chats', (_, stored, expected) => {
  const { store, platform } = startedWith({ onboarding: stored });
  expect(createSettings(platform, store).onboardingLoad()).toEqual(stored);
  store.putChat(chat('a'), null);
  expect(createSettings(platform, store).onboardingLoad()).toEqual(expected);
});

const isolated = {
  ...DEFAULT_TASK_SETTINGS,
  isolation: 'vm',
  approvals: 'auto-read',
  modelId: 'kimi-k3',
};

test.each([
  ['is missing', undefined, { isolation: 'none', approvals: 'auto', modelId: '' }],
  ['is 4', 4, { isolation: 'vm', approvals: 'auto', modelId: '' }],
  ['is current', 6, { isolation: 'vm', approvals: 'auto-read', modelId: 'kimi-k3' }],
  ['cannot be read', 'six', { isolation: 'vm', approvals: 'auto-read', modelId: 'kimi-k3' }],
])('a default task whose version %s', (_, taskDefaultsVersion, expected) => {
  const { store, settings } = startedWith({
    settings: { defaultTask: isolated },
    ...(taskDefaultsVersion !== undefined && { taskDefaultsVersion }),
  });
  expect(settings.doc.defaultTask).toMatchObject(expected);
  expect(rows(store)).toMatchObject({
    settings: { defaultTask: expected },
    taskDefaultsVersion: 6,
    onboarding: DONE_PROGRESS,
  });
});

test('a default task of which the earliest versions saved little is completed', () => {
  const { settings } = startedWith({ settings: { defaultTask: { tools: { browser: false } } } });
  expect(settings.doc.defaultTask).toEqual({
    ...DEFAULT_TASK_SETTINGS,
    tools: { ...DEFAULT_TASK_SETTINGS.tools, browser: false },
  });
});

test('the settings of the first versions lose what has become the default or is offered no more', () => {
  const stored = { sidebarWidth: 260, stepDetails: 'hidden', theme: 'dark' };
  const { store, platform } = startedWith({ settings: stored });
  expect(rows(store).settings).toEqual({ stepDetails: 'summary', theme: 'dark' });
  expect(platform.setTheme).toHaveBeenCalledExactlyOnceWith('dark');
  const chosen = startedWith({ settings: { sidebarWidth: 260 }, settingsVersion: 1 });
  expect(chosen.settings.doc.sidebarWidth).toBe(260);
});

test('no connector counts as connected after a start', () => {
  const connectors = [
    { id: 'a', catalogId: 'a', status: 'connected' },
    { id: 'b', hosted: 'http', status: 'error' },
    { id: 'c', url: 'https://c.org', status: 'connected' },
  ];
  const { settings } = startedWith({ settings: { connectors } });
  expect(settings.doc.connectors?.map(({ status }) => status)).toEqual([
    'unknown',
    'unknown',
    'connected',
  ]);
});

test('changes run one after another, and one that fails holds up none', async () => {
  const { settings } = startedWith({});
  const order: string[] = [];
  const slow = Promise.withResolvers<void>();
  const first = settings.queued(async () => {
    await slow.promise;
    order.push('first');
    throw new Error('refused');
  });
  const second = settings.queued(() => order.push('second'));
  slow.resolve();
  await expect(first).rejects.toThrow('refused');
  await second;
  expect(order).toEqual(['first', 'second']);
});

test.each([
  ['development', false, { forced: DONE_PROGRESS, quiet: true }],
  ['a packaged build', true, { forced: NEW_PROGRESS, quiet: false }],
])('the switches of %s', (_, packaged, { forced, quiet }) => {
  vi.stubEnv('TARN_VERDAL_ONBOARDING', 'done');
  vi.stubEnv('TARN_VERDAL_QUIET_NOTIFICATIONS', '1');
  const { settings } = startedWith({}, packaged);
  expect(settings.onboardingLoad()).toEqual(forced);
  expect(settings.quietNotifications).toBe(quiet);
});

function startedWith(stored: Readonly<Record<string, unknown>>, packaged = false) {
  const store = new Store(temporaryFolder());
  for (const [key, value] of Object.entries(stored)) store.setSetting(key, value);
  const platform = {
    os: 'linux',
    packaged,
    setTheme: vi.fn(),
    launchAtLogin: vi.fn(),
  } satisfies SettingsPlatform;
  return { store, platform, settings: createSettings(platform, store) };
}

function rows(store: Store): Record<string, unknown> {
  return Object.fromEntries(
    store.settingKeys('').map(key => [key, store.getSetting(key, undefined)]),
  );
}
