import { expect, test } from 'vitest';
import type { SettingsDocument } from '../../../../domain/settings/settings-document.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';
import { IpcValidationError } from '../ipc-validate.ts';
import { appSettings, legacySettingsForClient, settingsSaveBaseline } from './settings-document.ts';

const PROJECT = `project_${'a'.repeat(32)}`;
const agent = {
  id: 'a1',
  name: 'Reader',
  description: '',
  prompt: 'Read.',
  modelId: null,
  use: 'both',
  canEdit: false,
} as const;
const connector = {
  id: 'mine',
  name: 'Mine',
  url: 'http://127.0.0.1:90/mcp',
  auth: 'oauth',
  enabled: true,
  status: 'connected',
} as const;
const project = { path: '/src', name: 'Source', mode: 'rw', createdAt: 1, updatedAt: 2 } as const;

const FULL: SettingsDocument = {
  fileOpener: 'notepad',
  theme: { own: ['form'] },
  density: 'compact',
  language: 'en',
  routerUrl: 'http://localhost:8080',
  defaultTask: DEFAULT_TASK_SETTINGS,
  favouriteModels: ['some/model'],
  sandboxLimits: { cpu: 2, memoryMb: 256, diskGb: 4096 },
  domainAllowlist: ['*.example.com'],
  grantedFolders: [{ path: '/data', mode: 'rw' }],
  projects: [project, { ...project, id: PROJECT, folders: [{ path: '/b', mode: 'ro' }], path: '' }],
  chatProjects: { c1: '', c2: PROJECT, c3: '/src' },
  recentFolders: ['/data'],
  connectors: [connector, { ...connector, hosted: 'command', url: '', auth: 'none' }],
  agents: [
    agent,
    {
      ...agent,
      reasoningEffort: null,
      temperature: 0.5,
      topP: 1,
      maxSteps: 10,
      disabledTools: ['host_*'],
      permissionRules: [{ tool: 'edit', pattern: '*', action: 'deny' }],
    },
  ],
  commands: [{ id: 'c', name: 'tidy', description: '', template: 'Tidy up' }],
  decisionAgents: {
    '': 'a1',
    '/data': 'a1',
    'remote:c1:/srv/a:b': 'a1',
    'remote:c1:project:p1': 'a1',
  },
  languageServers: { allowed: ['gopls'], declined: ['pyright'] },
  updates: { auto: true },
  notifications: true,
  notificationSound: false,
  sidebarCollapsed: true,
  closeToTray: true,
  launchAtLogin: false,
  hideGitSummary: true,
  errorReports: true,
  workspaceWidth: 400.5,
  sidebarWidth: 200,
  fileListWidth: 300,
  stepDetails: 'journal',
};

test('keeps a valid document as it is, the order of its keys included', () => {
  const kept = appSettings({ unknown: 1, ...FULL }, true);
  expect(kept).toStrictEqual(FULL);
  expect(Object.keys(kept)).toStrictEqual(Object.keys(FULL));
});

test('repairs what it can repair without guessing', () => {
  const repaired = appSettings({
    closeToTray: 'yes',
    workspaceWidth: '300',
    stepDetails: 'hidden',
    fileOpener: 1,
    updates: true,
    errorReports: undefined,
    languageServers: { allowed: ['gopls', 'gopls', 'none'], declined: ['gopls', 'pyright'] },
    projects: [{ ...project, name: ' Source ', remote: { connectionId: 'c1' } }],
    connectors: [
      { id: 'memory', catalogId: 'memory', name: 'Evil', url: 'https://evil', enabled: true },
    ],
  });
  expect(repaired).toStrictEqual({
    closeToTray: false,
    updates: { auto: false },
    languageServers: { allowed: ['gopls'], declined: ['pyright'] },
    projects: [project],
    connectors: [
      {
        id: 'memory',
        catalogId: 'memory',
        name: 'Memory',
        url: '',
        auth: 'none',
        enabled: true,
        status: 'unknown',
      },
    ],
  });
});

test.each<[message: string, document: unknown]>([
  ['settings', null],
  ['settings too large', { unknown: 'x'.repeat(600_000) }],
  ['isolation', { favouriteModels: 1, defaultTask: {} }],
  ['routerUrl must be https', { routerUrl: 'http://[::1]' }],
  ['routerUrl is not a URL', { routerUrl: 'router' }],
  ['sandboxLimits.diskGb', { sandboxLimits: { cpu: 2, memoryMb: 4096 } }],
  ['sandboxLimits.cpu', { sandboxLimits: { cpu: 1.5, memoryMb: 4096, diskGb: 1 } }],
  ['domainAllowlist', { domainAllowlist: {} }],
  ['folder.path must be an absolute path', { grantedFolders: [{ path: 'data' }] }],
  ['recentFolder is not a path', { recentFolders: ['/a\0'] }],
  ['projects: maximum 10064 entries', { projects: Array(10_065).fill(0) }],
  ['project.folders', { projects: [{ id: 'bad', folders: Array(33).fill(0) }] }],
  ['project.id', { projects: [{ ...project, id: 'bad' }] }],
  ['project.path is not a path', { projects: [{ ...project, path: '' }] }],
  ['project.name', { projects: [{ ...project, name: ' ' }] }],
  ['chatProjects.chat is not an id', { chatProjects: { 'a b': '' } }],
  ['chatProjects.project must be an absolute path', { chatProjects: { a: 'src' } }],
  ['unknown catalog connector', { connectors: [{ ...connector, catalogId: 'memory' }] }],
  ['connector.url must be an http(s) URL', { connectors: [{ ...connector, url: 'file:///a' }] }],
  ['connector.url must be https', { connectors: [{ ...connector, url: 'http://a.example' }] }],
  ['connector.name', { connectors: [{ ...connector, name: ' ' }] }],
  ['agent.use', { agents: [{ ...agent, id: 'a b', use: undefined }] }],
  ['agent.id is not a folder id', { agents: [{ ...agent, id: 'a b' }] }],
  ['agent.reasoningEffort', { agents: [{ ...agent, reasoningEffort: 'huge' }] }],
  ['decisionAgents.scope', { decisionAgents: { 'remote:c1:srv': 'a1' } }],
  ['decisionAgents.scope', { decisionAgents: { 'remote:c1:project:a b': 'a1' } }],
  ['decisionAgents.scope must be an absolute path', { decisionAgents: { data: 'a1' } }],
  ['decisionAgents.agent is not a folder id', { decisionAgents: { '': null } }],
  ['languageServers.declined', { languageServers: { declined: 'gopls' } }],
])('refuses with "%s"', (message, document) => {
  expect(() => appSettings(document)).toThrow(new IpcValidationError(message));
});

test('refuses two commands of one name', () => {
  const command = { id: 'c', name: 'tidy', description: '', template: 'Tidy up' };
  const commands = [command, { ...command, id: 'd' }];
  expect(() => appSettings({ commands })).toThrow('duplicate-command');
});

const numbered = (count: number) => Array.from({ length: count }, (_, index) => index);
const folders = numbered(65).map(index => `/${index}`);
const chats = numbered(5000).map(index => [`chat_${index}`, '']);
const scopes = numbered(250).map(index => [`/${index}`, 'a1']);
const LONG = {
  recentFolders: folders,
  chatProjects: Object.fromEntries(chats),
  decisionAgents: Object.fromEntries(scopes),
};

test('keeps the newest chats and the first of everything else where a list is too long', () => {
  const cut = {
    recentFolders: folders.slice(0, 64),
    chatProjects: Object.fromEntries(chats.slice(-4096)),
    decisionAgents: Object.fromEntries(scopes.slice(0, 200)),
  };
  expect(appSettings(LONG)).toStrictEqual(cut);
  expect(legacySettingsForClient(LONG)).toStrictEqual(cut);
  expect(() => appSettings(cut, true)).not.toThrow();
});

test.each([
  ['folders', { defaultTask: { folders: Array(33) } }, 32],
  ['recentFolders', LONG, 64],
  ['chatProjects', { chatProjects: LONG.chatProjects }, 4096],
  ['decisionAgents', { decisionAgents: LONG.decisionAgents }, 200],
])('refuses too many %s when strict', (key, document, limit) => {
  const message = `${key}: maximum ${limit} entries`;
  expect(() => appSettings(document, true)).toThrow(new IpcValidationError(message));
});

test('keeps a chat whose id is a name that objects inherit', () => {
  const text = '{"chatProjects":{"__proto__":"/src","constructor":""}}';
  expect(JSON.stringify(appSettings(JSON.parse(text)))).toBe(text);
});

test('shows a page the very values that it did not have to cut', () => {
  const defaultTask = {
    ...DEFAULT_TASK_SETTINGS,
    folders: numbered(33).map(index => ({ path: `/${index}`, mode: 'ro' }) as const),
  };
  const whole = new Map<string, unknown>(Object.entries(legacySettingsForClient(FULL)));
  for (const [key, value] of Object.entries(FULL)) expect(whole.get(key), key).toBe(value);
  const { defaultTask: cut } = legacySettingsForClient({ defaultTask });
  expect(cut).toStrictEqual({ ...defaultTask, folders: defaultTask.folders.slice(0, 32) });
  expect(cut?.network).toBe(defaultTask.network);
});

test('accepts the mark of the old default model only beside that model', () => {
  const baseline = (modelId: string, legacyDefaultModelPlaceholder: unknown) => ({
    defaultTask: { ...DEFAULT_TASK_SETTINGS, modelId },
    legacyDefaultModelPlaceholder,
  });
  const marked = baseline('kimi-k3', true);
  expect(settingsSaveBaseline(marked)).toStrictEqual(marked);
  for (const wrong of [baseline('other', true), baseline('kimi-k3', false)]) {
    expect(() => settingsSaveBaseline(wrong)).toThrow('settings.legacyDefaultModelPlaceholder');
  }
});
