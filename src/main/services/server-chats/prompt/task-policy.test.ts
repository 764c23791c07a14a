import { expect, test } from 'vitest';
import { permissionMatches } from '../../../../domain/permissions/permission-globs.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../../domain/tasks/task-settings.ts';
import { policyNeedsUpgrade, remotePermissionRules, taskPolicyMatches } from './task-policy.ts';

const task = (changes: Partial<TaskSettings>): TaskSettings => ({
  ...DEFAULT_TASK_SETTINGS,
  ...changes,
});
const NO_TOUCH = { tool: 'bash', pattern: 'touch *', action: 'deny' } as const;
const READER: AgentProfile = {
  id: 'reader',
  name: 'Reader',
  description: '',
  prompt: '',
  modelId: null,
  use: 'primary',
  canEdit: false,
};

/** As engines decide: by the last rule that matches. */
function decision(settings: TaskSettings, profile: AgentProfile | undefined, asked: string) {
  const [tool = '', argument = ''] = asked.split(': ');
  return remotePermissionRules(settings, profile).findLast(
    ({ permission, pattern }) =>
      permissionMatches(tool, permission) && permissionMatches(argument, pattern),
  )?.action;
}

test.each([
  [{}, undefined, 'bash: npm test', 'allow'],
  [{}, undefined, 'bash: sudo id', 'deny'],
  [
    { permissionRules: [{ ...NO_TOUCH, pattern: '*', action: 'allow' }] },
    undefined,
    'bash: sudo id',
    'deny',
  ],
  [{ permissionRules: [NO_TOUCH] }, undefined, 'bash: touch a', 'deny'],
  [{ permissionRules: [NO_TOUCH] }, undefined, 'server_start: web', 'ask'],
  [{ approvals: 'always' }, undefined, 'read: a', 'ask'],
  [{ approvals: 'auto-read' }, undefined, 'read: a', 'allow'],
  [{ approvals: 'auto-read' }, undefined, 'external_directory: /etc', 'ask'],
  [{}, undefined, 'connector_mail_send: a', 'deny'],
  [{ agent: 'verdal-plan' }, undefined, 'edit: a', 'deny'],
  [{}, READER, 'edit: a', 'deny'],
  [{}, READER, 'bash: ls', 'ask'],
  [{}, READER, 'bash: sudo id', 'deny'],
  [{}, { ...READER, canEdit: true, disabledTools: ['web*'] }, 'webfetch: a', 'deny'],
] as const)('%j, %j: %s is answered by "%s"', (changes, profile, asked, action) => {
  expect(decision(task(changes), profile, asked)).toBe(action);
});

test('a rule about subagents that no server has is refused', () => {
  const rule = { tool: 'task', pattern: 'custom-a', action: 'deny' } as const;
  expect(() => remotePermissionRules(task({ permissionRules: [rule] }))).toThrow(
    'remote-task-pattern-unavailable',
  );
});

test('a session keeps the policy that an earlier version gave it, until it is renewed', () => {
  const settings = task({ approvals: 'auto' });
  const own = { permission: 'todowrite', pattern: '*', action: 'allow' } as const;
  const current = remotePermissionRules(settings);
  const earlier = remotePermissionRules(settings, undefined, 'earlier');
  const locked = [...current.slice(0, -1), { ...current.at(-1), action: 'deny' }];
  const judged = [current, earlier, locked, current.slice(1)].map(rules => {
    const permission = [own, ...rules];
    return [taskPolicyMatches(permission, settings), policyNeedsUpgrade(permission, settings)];
  });
  expect(judged).toEqual([
    [true, false],
    [true, true],
    [true, false],
    [false, false],
  ]);
});
