import { expect, test, vi } from 'vitest';
import { agentProfile } from '../../../../test/support/agent/agent-profile.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { SettingsDocument } from '../../../domain/settings/settings-document.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { ConnectorList } from '../../core/connectors/connector-list.ts';
import { createSettings } from '../../core/settings/create-settings.ts';
import { settingsSaver } from '../../core/settings/settings-saver.ts';
import { setLogConsole } from '../../services/log/log.ts';
import { ProjectHomes } from '../../services/servers/projects/project-homes.ts';
import { Store } from '../../services/store/store.ts';
import { methodTable } from '../method-table.ts';
import { PORT_ARGUMENTS } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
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

const unnamed = {
  id: 'a1',
  description: '',
  prompt: '',
  modelId: null,
  use: 'both',
  canEdit: true,
};
const longAgent = { ...unnamed, name: 'x'.repeat(61) };
const foreign = { id: 'gone', catalogId: 'gone', name: 'Gone', url: '', auth: 'none' };
const foreignConnector = { ...foreign, enabled: true, status: 'unknown' };

test('what today’s rules refuse locks nobody out of the settings that hold it', async () => {
  const document = {
    theme: 'light',
    agents: [longAgent],
    connectors: [foreignConnector],
    chatProjects: { 'old chat': '' },
    defaultTask: { ...DEFAULT_TASK_SETTINGS, agent: 'old agent', modelId: 'x'.repeat(201) },
  };
  const profile = profileWith(document);
  const loaded = await profile.load();
  await profile.save({ ...loaded, theme: 'dark' }, loaded);
  expect(profile.stored()).toEqual({ ...document, theme: 'dark' });

  const agents = [{ ...unnamed, id: 'a2', name: 'New' }, longAgent];
  const chatProjects = { ...document.chatProjects, chat: '/src' };
  const connectors = [foreignConnector, { id: 'memory', catalogId: 'memory', enabled: true }];
  const defaultTask = { ...document.defaultTask, modelId: '' };
  const changes = { agents, chatProjects, connectors, defaultTask };
  const reloaded = await profile.load();
  await profile.save({ ...reloaded, ...changes }, reloaded);
  expect(profile.stored()).toMatchObject(changes);

  const renamed = { ...longAgent, name: 'y'.repeat(61) };
  await expect(profile.save({ agents: [renamed] })).rejects.toThrow('agent.name');
});

test('a profile full of projects can still be changed, but not by any amount of text', async () => {
  const paths = Array.from({ length: 8000 }, (_, index) => `/project/${index}`);
  const projects = paths.map(path => ({ ...projectAt(path), remote: home }));
  const profile = profileWith({ projects }, paths);
  const loaded = await profile.load();
  const changed = { theme: 'dark', chatProjects: { chat: '/project/1' } };
  await profile.save({ ...loaded, ...changed }, loaded);
  const renamed = projects.with(1, { ...projectAt('/project/1'), name: 'First', remote: home });
  await profile.save({ ...loaded, projects: renamed }, loaded);
  expect(profile.stored()).toEqual({ ...changed, projects: renamed });
  const tooMuch = { ...loaded, theme: 'x'.repeat(512 * 1024) };
  await expect(profile.save(tooMuch, loaded)).rejects.toThrow('settings too large');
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

test('agents of which a page is not shown all outlive its changes of the others', async () => {
  const agents = Array.from({ length: 40 }, (_, index) => agentProfile(`a${index}`, 'Old'));
  const profile = profileWith({ agents });
  const loaded = await profile.load();
  const [first, ...others] = loaded.agents ?? [];
  expect(others).toHaveLength(31);
  await profile.save({ ...loaded, agents: [{ ...first, name: 'New' }, ...others] }, loaded);
  expect(profile.stored().agents).toEqual([agentProfile('a0', 'New'), ...agents.slice(1)]);
  await profile.save({ ...loaded, agents: others }, await profile.load());
  expect(profile.stored().agents).toEqual(agents.slice(1));
});

test('only the main process says on which server a project lives', async () => {
  const away = { ...projectAt('/away'), remote: home };
  const profile = profileWith({ projects: [away, projectAt('/here')] }, ['/away']);
  const loaded = await profile.load();
  await profile.save({ ...loaded, theme: 'dark' }, loaded);
  expect(profile.stored().projects?.[0]).toEqual(away);
  await profile.save({ projects: [{ ...projectAt('/here'), remote: home }] });
  const times = { createdAt: expect.any(Number), updatedAt: expect.any(Number) };
  expect(profile.stored().projects).toEqual([projectAt('/here'), { ...away, ...times }]);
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

const home = { connectionId: 'server', projectId: 'p', directory: '/srv/p' };

/** The settings of a profile as its pages reach them. The folders that are `away` live on a server. */
function profileWith(document: object, away: readonly string[] = []) {
  const store = new Store(temporaryFolder());
  const homes = away.map(path => ({
    ...{ key: path, source: path, name: path },
    ...{ home, requestId: 'upload', ready: true },
  }));
  store.setSetting('remoteProjectHomes', homes);
  const projectHomes = new ProjectHomes(store);
  store.setSetting('settings', document);
  store.setSetting('taskDefaultsVersion', 6);
  const settings = createSettings(
    { os: 'linux', packaged: false, setTheme() {}, launchAtLogin() {} },
    store,
  );
  const networkDefaultsChanged = vi.fn();
  const connectors = new ConnectorList(settings, { async disconnect() {}, async dropTools() {} });
  const saveSettings = settingsSaver(settings, {
    projects: saved => projectHomes.projectSettings(saved),
    connectors: connectors.fromSave,
    defaultTask: async task => task,
    networkDefaultsChanged,
  });
  const context = { platform: { localExecution: true }, settings, saveSettings } as PortContext;
  const methods = methodTable(context, undefined, {
    families: { settings: settingsMethods },
    arguments: PORT_ARGUMENTS,
  });
  return {
    store,
    settings,
    networkDefaultsChanged,
    load: () => methods.get('settings.load')?.([]) as Promise<SettingsDocument>,
    save: async (...args: readonly object[]) => methods.get('settings.save')?.(args),
    stored: () => store.getSetting('settings', {}) as SettingsDocument,
  };
}
