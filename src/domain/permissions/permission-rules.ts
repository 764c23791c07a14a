/** What an agent asks leave for, and what the user's rules say about it. */

import type { PermissionRule } from '../tasks/task-settings.ts';
import { permissionMatches } from './permission-globs.ts';
import { besidesCommands } from './shell-lines.ts';

export type PermissionAction = PermissionRule['action'];

export interface ToolRequest {
  /** The name of the tool, or of what it does. */
  readonly type: string;
  /**
   * What the tool is to act on, each in every form in which a rule may name it: a file by its
   * relative and its absolute path.
   */
  readonly subjects: readonly (readonly string[])[];
  /** A whole shell command, when the subjects are the simple commands in it. */
  readonly command?: string;
}

/** A request that names nothing is judged by this. */
export const ANYTHING: ToolRequest['subjects'] = [['*']];

/** Undefined when the rules leave something open. */
export function permissionDecision(
  rules: readonly PermissionRule[],
  tool: string,
  patterns: readonly string[],
): PermissionAction | undefined {
  return requestDecision(rules, { type: tool, subjects: patterns.map(pattern => [pattern]) });
}

/** The same for all that is known of a request. The last rule that matches decides on a subject. */
export function requestDecision(
  rules: readonly PermissionRule[],
  { type, subjects, command }: ToolRequest,
): PermissionAction | undefined {
  const ofTool = rules.filter(rule => rule.tool === type);
  const named = subjects.length > 0 ? subjects : ANYTHING;
  const actionOn = (forms: readonly string[]) =>
    ofTool.findLast(rule => matchesAny(forms, rule.pattern))?.action;
  const actions = named.map(actionOn);
  if (command === undefined) return strictest(actions);
  const parts = named.flat();
  const onRest = besidesCommands(command, parts).map(piece => actionOn([piece]));
  const onLine = lineAction(ofTool, command, parts);
  return strictest([...actions, ...onRest, ...(onLine === undefined ? [] : [onLine])]);
}

/**
 * A rule about a pipe or a list matches none of the simple commands in it. It may hold a command
 * back, but not let one pass: its glob would also cover whatever was appended.
 */
function lineAction(
  rules: readonly PermissionRule[],
  command: string,
  parts: readonly string[],
): PermissionAction | undefined {
  const action = rules.findLast(
    ({ pattern }) => permissionMatches(command, pattern) && !matchesAny(parts, pattern),
  )?.action;
  return action === 'allow' ? undefined : action;
}

export function matchesAny(texts: readonly string[], glob: string): boolean {
  return texts.some(text => permissionMatches(text, glob));
}

/** One denied subject denies the request; it is allowed only when each of them is. */
export function strictest(
  actions: readonly (PermissionAction | undefined)[],
): PermissionAction | undefined {
  if (actions.includes('deny')) return 'deny';
  if (actions.includes('ask')) return 'ask';
  return actions.includes(undefined) ? undefined : 'allow';
}
