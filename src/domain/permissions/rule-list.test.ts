import { expect, test } from 'vitest';
import type { PermissionRule } from '../tasks/task-settings.ts';
import { decidingRule, inheritedRuleCount } from './rule-list.ts';

const push: PermissionRule = { tool: 'bash', pattern: 'git push*', action: 'ask' };
const all: PermissionRule = { tool: 'bash', pattern: '*', action: 'deny' };
const edit: PermissionRule = { tool: 'edit', pattern: '*', action: 'allow' };

test.each<[string, number, PermissionRule[], PermissionRule[]]>([
  ['all that follow the settings’', 2, [push, all, edit], [push, all]],
  ['none when one of them was changed', 0, [{ ...push, action: 'deny' }, all], [push, all]],
  ['none when one of them was removed', 0, [push], [push, all]],
  ['none without any in the settings', 0, [push], []],
])('the rules that a task has from the settings: %s', (_, count, rules, defaults) => {
  expect(inheritedRuleCount(rules, defaults)).toBe(count);
});

test('the lowest rule for the tool that matches the whole value decides', () => {
  expect(decidingRule([push, all, edit], 'bash', 'git push origin main')).toBe(1);
  expect(decidingRule([push, edit], 'bash', 'git push origin main')).toBe(0);
  expect(decidingRule([push, edit], 'bash', 'cd /src; git push')).toBe(-1);
});
