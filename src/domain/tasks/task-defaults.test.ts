import { expect, test } from 'vitest';
import { agentOf, isPlanMode, profileTaskSettings } from '../agent/agents.ts';
import { adoptTaskDefaults, reasoningEffortFor, taskFolderGrant } from './task-defaults.ts';
import { DEFAULT_TASK_SETTINGS, type PermissionRule, type TaskSettings } from './task-settings.ts';

test.each([
  [[], 'none', null],
  [['none'], 'high', null],
  [['low', 'high'], null, 'low'],
  [['low', 'high'], 'high', 'high'],
  [['low', 'high'], 'minimal', 'low'],
  [['medium', 'high'], 'xhigh', 'medium'],
  [['medium', 'high'], 'none', 'none'],
  [['none', 'high', 'medium'], null, 'medium'],
] as const)('asks a model that offers %j for %s as %s', (reasoningEfforts, selected, effort) => {
  expect(reasoningEffortFor({ reasoningEfforts }, selected)).toBe(effort);
});

const saved: TaskSettings = {
  ...DEFAULT_TASK_SETTINGS,
  isolation: 'vm',
  approvals: 'always',
  modelId: 'some/model',
  reasoningEffort: 'high',
  network: { mode: 'allowlist', allowlist: ['example.com'] },
  tools: { ...DEFAULT_TASK_SETTINGS.tools, computerUse: false, browser: false },
};
const adopted: TaskSettings = {
  ...saved,
  modelId: '',
  reasoningEffort: 'medium',
  tools: { ...saved.tools, computerUse: true },
};

test('brings a saved task to the defaults of today where the machine allows it', () => {
  expect(adoptTaskDefaults(saved, 'win32')).toStrictEqual({ ...adopted, approvals: 'auto' });
  expect(adoptTaskDefaults(saved, 'darwin')).toStrictEqual({ ...adopted, isolation: 'none' });
  const remote: TaskSettings = {
    ...saved,
    executionTarget: { kind: 'remote', connectionId: 'c1', directory: '/' },
  };
  expect(adoptTaskDefaults(remote, 'darwin')).toBe(remote);
});

test('lets the rules of a task decide after those of its agent', () => {
  const rule = (action: PermissionRule['action']): PermissionRule => ({
    tool: 'bash',
    pattern: '*',
    action,
  });
  const task = { ...saved, permissionRules: [rule('allow')] };
  const profile = {
    id: 'a1',
    name: 'Reader',
    description: '',
    prompt: '',
    modelId: null,
    use: 'both',
    canEdit: false,
  } as const;
  expect(profileTaskSettings(task, profile)).toBe(task);
  const ruled = profileTaskSettings(task, { ...profile, permissionRules: [rule('deny')] });
  expect(ruled.permissionRules).toStrictEqual([rule('deny'), rule('allow')]);
});

test('plans only when told to', () => {
  expect([agentOf(saved), isPlanMode(saved)]).toStrictEqual(['verdal', false]);
  expect(isPlanMode({ ...saved, agent: 'verdal-plan' })).toBe(true);
});

test.each([
  [null, true, 'missing'],
  ['/granted', true, 'keep'],
  ['/other', true, 'refuse'],
  ['/other', false, 'ignore'],
] as const)('judges the folder %s, interactive %s: %s', (path, interactive, verdict) => {
  expect(taskFolderGrant(path, folder => folder === '/granted', interactive)).toBe(verdict);
});
