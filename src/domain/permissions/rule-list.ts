/** The rules of a task as its user sees them: as one list, of which the settings gave the beginning. */
import { equal } from '../../shared/unknown-values.ts';
import type { PermissionRule } from '../tasks/task-settings.ts';
import { permissionMatches } from './permission-globs.ts';

type Rules = readonly PermissionRule[];

/** How many rules at the beginning of a task's list are still those of the settings; all or none. */
export function inheritedRuleCount(rules: Rules, defaults: Rules): number {
  return defaults.every((rule, index) => equal(rule, rules[index])) ? defaults.length : 0;
}

/** The place of the rule that decides on a value; -1 when none does. */
export function decidingRule(rules: Rules, tool: PermissionRule['tool'], value: string): number {
  return rules.findLastIndex(rule => rule.tool === tool && permissionMatches(value, rule.pattern));
}
