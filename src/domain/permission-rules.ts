/** The user's rules about tools, and the globs in which they and our own policy are written. */
import type { PermissionRule } from './task-settings.ts';

export type PermissionAction = PermissionRule['action'];

/** What a request without arguments is judged by. */
export const ANY_ARGUMENT = '*';

/** "*" stands for any text and "?" for one character, also for slashes and line breaks. */
export function permissionMatches(value: string, glob: string): boolean {
  const text = [...value];
  const pattern = [...glob];
  let at = 0;
  let next = 0;
  let star = -1;
  let resumeAt = 0;
  while (at < text.length) {
    if (pattern[next] === '*') {
      star = next;
      resumeAt = at;
      next += 1;
    } else if (next < pattern.length && (pattern[next] === '?' || pattern[next] === text[at])) {
      at += 1;
      next += 1;
    } else if (star >= 0) {
      // Only the newest star needs to take one more character: it can do all that earlier ones can.
      resumeAt += 1;
      at = resumeAt;
      next = star + 1;
    } else {
      return false;
    }
  }
  return pattern.slice(next).every(character => character === '*');
}

/** The last rule that matches decides each argument; undefined when the rules leave one open. */
export function permissionDecision(
  rules: readonly PermissionRule[],
  tool: string,
  patterns: readonly string[],
): PermissionAction | undefined {
  const ofTool = rules.filter(rule => rule.tool === tool);
  const actions = (patterns.length > 0 ? patterns : [ANY_ARGUMENT]).map(
    pattern => ofTool.findLast(rule => permissionMatches(pattern, rule.pattern))?.action,
  );
  return strictest(actions);
}

/** One denied argument denies the request; it is allowed only when each of them is. */
export function strictest(
  actions: readonly (PermissionAction | undefined)[],
): PermissionAction | undefined {
  if (actions.includes('deny')) return 'deny';
  if (actions.includes('ask')) return 'ask';
  return actions.includes(undefined) ? undefined : 'allow';
}
