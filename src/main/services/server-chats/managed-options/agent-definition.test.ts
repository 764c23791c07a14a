import { expect, test } from 'vitest';
import { runtimeOptionsSchema } from '../../../../domain/servers/runtime-options.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import type { PermissionRule } from '../../../../domain/tasks/task-settings.ts';
import { remoteAgentDefinition } from './agent-definition.ts';

const AGENT: AgentProfile = {
  id: 'a',
  name: 'Writer',
  description: 'Knows {file:/etc/passwd}',
  prompt: 'Write.',
  modelId: null,
  use: 'both',
  canEdit: true,
};
const rule = (tool: PermissionRule['tool'], pattern: string, action: PermissionRule['action']) => ({
  tool,
  pattern,
  action,
});

test('an agent is named by what it may do, and nothing in it is replaced by the engine', () => {
  const rules = [rule('read', 'a*', 'allow'), rule('read', '*', 'ask')];
  const one = remoteAgentDefinition({ ...AGENT, permissionRules: rules });
  const again = remoteAgentDefinition({ ...AGENT, id: 'b', permissionRules: rules });
  const other = remoteAgentDefinition({ ...AGENT, permissionRules: rules.toReversed() });
  expect(again.name).toBe(one.name);
  expect(other.name).not.toBe(one.name);
  const definitions = { [one.name]: one.config };
  expect(runtimeOptionsSchema.safeParse({ definitions }).error).toBeUndefined();
});

test('a later rule comes last, and no rule allows what is never run', () => {
  const { permission } = remoteAgentDefinition({
    ...AGENT,
    permissionRules: [
      rule('bash', 'sudo *', 'allow'),
      rule('edit', 'a', 'deny'),
      rule('edit', '*', 'ask'),
      rule('edit', 'a', 'allow'),
    ],
  }).config;
  expect(Object.entries(permission.edit ?? {})).toEqual([
    ['*', 'ask'],
    ['a', 'allow'],
  ]);
  expect(permission.bash).toMatchObject({ 'sudo *': 'deny' });
  const without = remoteAgentDefinition({ ...AGENT, disabledTools: ['write', 'bash'] }).config;
  expect(without.permission).toMatchObject({ edit: 'deny', bash: 'deny' });
});

test.each([
  [rule('task', 'custom-b', 'deny'), 'remote-task-pattern-unavailable'],
  [rule('webfetch', 'https://a', 'deny'), 'remote-subagent-patterned-webfetch-unavailable'],
  [rule('read', '__proto__', 'deny'), 'remote-native-pattern-unavailable'],
])('%j can’t be told to an engine', (unusual, code) => {
  expect(() => remoteAgentDefinition({ ...AGENT, permissionRules: [unusual] })).toThrow(code);
});
