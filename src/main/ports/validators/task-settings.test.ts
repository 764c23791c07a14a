import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { IpcValidationError } from './ipc-validate.ts';
import { enforceTaskSettingsLimits, taskSettings } from './task-settings.ts';

const task = DEFAULT_TASK_SETTINGS;

const FULL = {
  folders: [{ path: '/data', mode: 'rw' }],
  projectId: null,
  projectPath: '/data',
  executionTarget: { kind: 'remote', connectionId: 'c1', directory: '/srv' },
  isolation: 'vm',
  network: { mode: 'off', allowlist: ['example.com'] },
  tools: {
    browser: true,
    computerUse: false,
    documents: true,
    servers: false,
    terminal: false,
    connectors: ['memory'],
    skills: ['tidy-up'],
    skillVersions: { 'tidy-up': 'a'.repeat(64) },
  },
  approvals: 'always',
  languageTools: { lspEnabled: true, formattersEnabled: false, servers: [], formatters: [] },
  permissionRules: [{ tool: 'bash', pattern: 'git *', action: 'allow' }],
  modelId: 'some/model',
  reasoningEffort: 'high',
  agent: 'custom-1',
  subagents: { enabled: true, maxParallel: 16 },
};

test('keeps every field of valid settings, and none that it does not know', () => {
  expect(taskSettings({ ...FULL, extra: 1 })).toStrictEqual(FULL);
});

test('reads what is missing as little as it can', () => {
  const { isolation, network, approvals, modelId } = task;
  expect(
    taskSettings({ isolation, network: { mode: network.mode }, approvals, modelId, agent: null }),
  ).toStrictEqual({
    ...task,
    tools: { browser: false, computerUse: false, documents: false, connectors: [] },
    reasoningEffort: null,
  });
});

test('brings folders, switches and domains to the form in which they are kept', () => {
  const kept = taskSettings({
    ...task,
    folders: [{ path: 'notes', mode: 'RW', extra: 1 }],
    tools: { browser: 'false', documents: 0, servers: '' },
    network: { mode: 'allowlist', allowlist: ['*.Example.COM.'] },
  });
  expect(kept.folders).toStrictEqual([{ path: 'notes', mode: 'ro' }]);
  expect(kept.tools).toMatchObject({ browser: true, documents: false, servers: false });
  expect(kept.network.allowlist).toStrictEqual(['*.example.com']);
});

test.each([
  ['settings', []],
  ['isolation', { ...task, isolation: 'jail', approvals: 'never' }],
  ['approvals', { ...task, approvals: 'never', network: null }],
  ['network', { ...task, network: null }],
  ['network.mode', { ...task, network: { mode: 'on', allowlist: ['a/b'] } }],
  ['domain', { ...task, network: { mode: 'full', allowlist: ['a/b'] }, folders: [1] }],
  ['folder', { ...task, folders: ['/data'] }],
  ['folder.path is not a path', { ...task, folders: [{ path: '  ' }] }],
  ['project.id', { ...task, projectId: `project_${'a'.repeat(31)}` }],
  ['projectPath is not a source path', { ...task, projectPath: `project_${'a'.repeat(32)}` }],
  ['connector is not an id', { ...task, tools: { connectors: ['a b'] } }],
  ['modelId must be a string ≤ 200', { ...task, modelId: undefined }],
  ['reasoningEffort', { ...task, reasoningEffort: 'huge' }],
  ['agent is not an id', { ...task, agent: 'my agent' }],
  ['subagents', { ...task, subagents: true }],
  ['subagents.enabled', { ...task, subagents: { maxParallel: 4 } }],
  ['subagents.maxParallel', { ...task, subagents: { enabled: true, maxParallel: 17 } }],
])('refuses with "%s"', (message, value) => {
  expect(() => taskSettings(value)).toThrow(new IpcValidationError(message));
});

test.each([
  ['a local target with a server', { executionTarget: { kind: 'local', connectionId: 'c1' } }],
  ['a skill twice', { tools: { skills: ['tidy', 'tidy'] } }],
  ['a skill version that is no digest', { tools: { skillVersions: { tidy: 'latest' } } }],
])('refuses %s', (_, fault) => {
  expect(() => taskSettings({ ...task, ...fault })).toThrow();
});

test('cuts a list that is too long, which the strict check refuses', () => {
  const folders = (count: number) =>
    Array.from({ length: count }, (_, index) => ({ path: `/${index}`, mode: 'ro' }));
  const allowlist = Array.from({ length: 65 }, (_, index) => `${index}.example.com`);
  const connectors = Array.from({ length: 129 }, (_, index) => `c${index}`);
  const long = {
    ...task,
    folders: folders(33),
    network: { ...task.network, allowlist },
    tools: { ...task.tools, connectors },
  };
  const cut = taskSettings(long);
  expect(cut.folders).toStrictEqual(folders(32));
  expect(cut.network.allowlist).toStrictEqual(allowlist.slice(0, 64));
  expect(cut.tools.connectors).toStrictEqual(connectors.slice(0, 128));

  const refusal = (value: unknown) => () => enforceTaskSettingsLimits(value);
  expect(refusal(long)).toThrow('folders: maximum 32 entries');
  expect(refusal({ ...long, folders: [] })).toThrow('network.allowlist: maximum 64 entries');
  expect(refusal({ tools: long.tools })).toThrow('tools.connectors: maximum 128 entries');
  expect(refusal(cut)).not.toThrow();
});
