import { expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { SettingsDocument } from '../../../domain/settings-document.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/task-settings.ts';
import { validatePortArguments } from '../../port-arguments.ts';
import { setLogConsole } from '../../services/log.ts';
import { Store } from '../../services/store/store.ts';
import { createSettings } from '../settings/create-settings.ts';
import { settingsSaver } from '../settings/settings-saver.ts';
import { connectorsToStore } from '../settings/stored-connectors.ts';
import { keepServerHomes } from '../settings/stored-projects.ts';
import { settingsMethods } from './settings.ts';

setLogConsole(false);

test('two pages change different settings, and both changes stay', async () => {
  const profile = profileWith({ theme: 'light', language: 'ru' });
  const loaded = await profile.load();
  await profile.save({ ...loaded, theme: 'dark' }, loaded);
  await profile.save({ ...loaded, language: 'en' }, loaded);
  expect(profile.stored()).toEqual({ theme: 'dark', language: 'en' });
  expect(profile.settings.doc).toEqual(profile.stored());
});

test('two pages change one setting differently, and the second is told', async () => {
  const profile = profileWith({ theme: 'light' });
  const loaded = await profile.load();
  const saves = ['dark', 'system'].map(theme =>
    profile.save({ ...loaded, theme, notifications: false }, loaded),
  );
  await expect(saves[0]).resolves.toBeUndefined();
  await expect(saves[1]).rejects.toMatchObject({ code: 'settings-conflict' });
  expect(profile.stored()).toEqual({ theme: 'dark', notifications: false });
});

test('a page that knows nothing of a connection can still change the connectors', async () => {
  const [connected, other] = ['memory', 'filesystem'].map(id => ({
    id,
    catalogId: id,
    enabled: true,
  }));
  const profile = profileWith({});
  await profile.save({ connectors: [connected] });
  const [entry] = profile.settings.doc.connectors ?? [];
  if (!entry) throw new Error('no connector was stored');
  profile.settings.doc.connectors = [{ ...entry, status: 'connected' }];

  const loaded = await profile.load();
  await profile.save({ connectors: [connected, other] }, loaded);
  expect(profile.stored().connectors).toMatchObject([
    { id: 'memory', status: 'connected' },
    { id: 'filesystem', status: 'unknown' },
  ]);
});

test('a page can switch an imported connector off, but neither remove nor invent one', async () => {
  const imported = { id: 'files', name: 'Files', url: '', auth: 'none', hosted: 'command' };
  const profile = profileWith({ connectors: [{ ...imported, enabled: true, status: 'unknown' }] });
  await profile.save({ connectors: [{ ...imported, id: 'invented' }] });
  expect(profile.stored().connectors).toMatchObject([{ id: 'files', enabled: true }]);
  await profile.save({ connectors: [{ ...imported, name: 'Renamed', enabled: false }] });
  expect(profile.stored().connectors).toMatchObject([{ name: 'Files', enabled: false }]);
});

const recentFolders = Array.from({ length: 150 }, (_, index) => `/recent/${index}`);
const folders = Array.from({ length: 40 }, (_, index) => ({ path: `/task/${index}`, mode: 'rw' }));

test('lists longer than a page sees stay whole until the page changes them', async () => {
  const defaultTask = { ...DEFAULT_TASK_SETTINGS, folders };
  const profile = profileWith({ recentFolders, defaultTask });
  const loaded = await profile.load();
  expect(loaded.recentFolders).toHaveLength(64);
  expect(loaded.defaultTask?.folders).toHaveLength(32);

  const plannedTask = { ...loaded.defaultTask, approvals: 'always' };
  await profile.save({ ...loaded, theme: 'dark', defaultTask: plannedTask }, loaded);
  expect(profile.stored()).toMatchObject({
    theme: 'dark',
    recentFolders,
    defaultTask: { folders, approvals: 'always' },
  });

  const reloaded = await profile.load();
  await profile.save({ ...reloaded, recentFolders: recentFolders.slice(1, 64) }, reloaded);
  expect(profile.stored().recentFolders).toEqual(recentFolders.slice(1, 64));
});

test('a profile with more projects than today’s limit keeps them and gets no new ones', async () => {
  const projects = Array.from({ length: 70 }, (_, index) => projectAt(`/project/${index}`));
  const profile = profileWith({ projects });
  const refused = [
    [...projects, projectAt('/new')],
    [...projects.slice(1), projectAt('/new')],
  ];
  for (const list of refused) {
    await expect(profile.save({ theme: 'dark', projects: list })).rejects.toThrow('project-limit');
  }
  expect(profile.stored()).toEqual({ projects });
  await profile.save({ projects: projects.slice(1) });
  expect(profile.stored().projects).toHaveLength(69);
});

test('only the main process says on which server a project lives', async () => {
  const home = { connectionId: 'server', projectId: 'p', directory: '/srv/p' };
  const away = { ...projectAt('/away'), remote: home };
  const profile = profileWith({ projects: [away, projectAt('/here')] });
  const loaded = await profile.load();
  await profile.save({ ...loaded, theme: 'dark' }, loaded);
  expect(profile.stored().projects?.[0]).toEqual(away);
  await profile.save({ projects: [{ ...projectAt('/here'), remote: home }] });
  expect(profile.stored().projects).toEqual([projectAt('/here'), away]);
});

test('the automatic choice of a model is no change of the old default behind it', async () => {
  const defaultTask = { ...DEFAULT_TASK_SETTINGS, modelId: 'kimi-k3' };
  const profile = profileWith({ defaultTask });
  const loaded = await profile.load();
  expect(loaded).toMatchObject({ explicitDefaultModel: true });
  const shown = { ...defaultTask, modelId: '', approvals: 'always' };
  await profile.save({ defaultTask: shown }, { ...loaded, legacyDefaultModelPlaceholder: true });
  expect(profile.stored().defaultTask).toMatchObject({ modelId: 'kimi-k3', approvals: 'always' });
});

test.each([
  ['another list', ['a.org'], 1],
  ['another order', ['c.org', 'b.org'], 1],
  ['the same list', ['b.org', 'c.org'], 0],
])('who runs tasks hears of new network defaults: %s', async (_, domainAllowlist, calls) => {
  const profile = profileWith({ domainAllowlist: ['b.org', 'c.org'] });
  await profile.save({ domainAllowlist });
  expect(profile.networkDefaultsChanged).toHaveBeenCalledTimes(calls);
});

test('what could not be written does not show', async () => {
  const profile = profileWith({ theme: 'light' });
  const followed = vi.fn();
  profile.settings.onPreferences(followed);
  profile.store.close();
  await expect(profile.save({ theme: 'dark', closeToTray: false })).rejects.toThrow();
  expect(profile.settings.doc).toEqual({ theme: 'light' });
  expect(followed).not.toHaveBeenCalled();
});

function projectAt(path: string) {
  return { path, name: path, mode: 'rw', createdAt: 1, updatedAt: 2 };
}

/** The settings of a profile as its pages reach them. */
function profileWith(document: object) {
  const store = new Store(temporaryFolder());
  store.setSetting('settings', document);
  store.setSetting('taskDefaultsVersion', 6);
  const settings = createSettings(
    { os: 'linux', packaged: false, setTheme() {}, launchAtLogin() {} },
    store,
  );
  const networkDefaultsChanged = vi.fn();
  const saveSettings = settingsSaver(settings, {
    projects: saved => keepServerHomes(saved, settings.doc.projects),
    connectors: saved => ({ connectors: connectorsToStore(saved, settings.doc.connectors) }),
    defaultTask: async task => task,
    networkDefaultsChanged,
  });
  const methods = settingsMethods({ settings, saveSettings });
  return {
    store,
    settings,
    networkDefaultsChanged,
    load: () => methods['settings.load']() as Promise<SettingsDocument>,
    async save(...args: readonly object[]) {
      const parsed = validatePortArguments('settings.save', args);
      return methods['settings.save'](...(parsed as Parameters<(typeof methods)['settings.save']>));
    },
    stored: () => store.getSetting('settings', {}) as SettingsDocument,
  };
}
