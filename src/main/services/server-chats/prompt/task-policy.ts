/**
 * The permissions of a task as rules of its session on a server. The last rule that matches decides, so
 * their order is what they mean.
 */
import { DESKTOP_TOOL_NAMES } from '../../../../domain/agent/agent-tools.ts';
import { agentOf, PLAN_AGENT } from '../../../../domain/agent/agents.ts';
import {
  BASH_DENY_PATTERNS,
  READ_ONLY_TOOLS,
} from '../../../../domain/permissions/permission-policy.ts';
import type { PermissionAction } from '../../../../domain/permissions/permission-rules.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import { subagentsOf } from '../../../../domain/tasks/task-defaults.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { canonicalJson } from '../../../../shared/canonical-json.ts';
import { assertRemoteTaskPatterns } from '../managed-options/agent-definition.ts';

export interface SessionRule {
  /** The name of a tool, or a glob over them. */
  readonly permission: string;
  readonly pattern: string;
  readonly action: PermissionAction;
}

/** Sessions live longer than versions of this application: "earlier" is what the last form was. */
export type PolicyEra = 'current' | 'earlier';

const CONNECTOR_ID = /^[A-Za-z0-9_-]{1,128}$/;
const READING_TOOLS = ['read', 'list', 'glob', 'grep'];
const OUTSIDE = 'external_directory';

const everywhere = (permission: string, action: PermissionAction): SessionRule => ({
  permission,
  pattern: '*',
  action,
});

/** Which tools the task has switched on or off, by their names or globs over them. */
export function remoteToolRestrictions(
  settings: TaskSettings,
  era: PolicyEra = 'current',
): ReadonlyMap<string, boolean> {
  const { browser, computerUse, documents, connectors, servers } = settings.tools;
  const isPlanning = agentOf(settings) === PLAN_AGENT;
  const isCurrent = era === 'current';
  if (!connectors.every(id => CONNECTOR_ID.test(id))) {
    throw new VerdalError('remote-connector-unavailable');
  }
  const off = (names: readonly string[]) => names.map(name => [name, false] as const);
  return new Map<string, boolean>([
    ...off(browser ? [] : ['browser_*', 'host_browser_*', 'host_preview_open']),
    ...off(computerUse ? [] : DESKTOP_TOOL_NAMES.map(name => `host_${name}`)),
    ...off(documents ? [] : ['docs_*']),
    ...off(['connector_*']),
    ...connectors.map(id => [`connector_${id}_*`, true] as const),
    ...off(isPlanning ? ['edit', 'write', 'bash'] : []),
    ...off(isCurrent && (isPlanning || servers === false) ? ['server_*'] : []),
    ...off(subagentsOf(settings).enabled ? [] : ['task']),
  ]);
}

/** The profile is the agent of the user's that leads the task, if one does. */
export function remotePermissionRules(
  settings: TaskSettings,
  profile?: AgentProfile,
  era: PolicyEra = 'current',
  outside?: PermissionAction,
): readonly SessionRule[] {
  const { approvals, permissionRules = [] } = settings;
  const isCurrent = era === 'current';
  const unlessAuto = approvals === 'auto' ? 'allow' : 'ask';
  const ofUser = [...(profile?.permissionRules ?? []), ...permissionRules];
  assertRemoteTaskPatterns(ofUser);
  const neverRun = BASH_DENY_PATTERNS.map(pattern => ({
    permission: 'bash',
    pattern,
    action: 'deny' as const,
  }));
  const guardsCommands = ofUser.some(({ tool, action }) => tool === 'bash' && action !== 'allow');
  return [
    everywhere('*', unlessAuto),
    ...(isCurrent ? [everywhere('ui_*', 'allow')] : []),
    ...(approvals === 'auto-read' ? READING_TOOLS.map(tool => everywhere(tool, 'allow')) : []),
    ...ofUser.map(({ tool, pattern, action }) => ({ permission: tool, pattern, action })),
    ...neverRun,
    // A preview server runs a command, too.
    ...(isCurrent && guardsCommands ? [everywhere('server_start', 'ask')] : []),
    ...[...remoteToolRestrictions(settings, era)].map(([tool, isOn]) =>
      everywhere(tool, isOn ? unlessAuto : 'deny'),
    ),
    ...(profile?.canEdit === false ? [...readOnlyRules(isCurrent), ...neverRun] : []),
    ...(profile?.disabledTools ?? []).map(tool => everywhere(tool, 'deny')),
    everywhere(OUTSIDE, outside ?? (isCurrent ? unlessAuto : 'ask')),
  ];
}

function readOnlyRules(isCurrent: boolean): readonly SessionRule[] {
  const denied = [
    'edit',
    'write',
    ...Object.keys(READ_ONLY_TOOLS),
    ...(isCurrent ? ['server_*'] : []),
  ];
  return [...denied.map(tool => everywhere(tool, 'deny')), everywhere('bash', 'ask')];
}

/** Whether the session's rules end in the expected ones: an engine may put its own before them. */
export function effectivePolicyMatches(
  actual: readonly unknown[],
  expected: readonly SessionRule[],
): boolean {
  return (
    actual.length >= expected.length &&
    canonicalJson(actual.slice(actual.length - expected.length)) === canonicalJson(expected)
  );
}

/** Whether the session has the task's own policy in some form of ours, without an agent of the user's. */
export function taskPolicyMatches(actual: readonly unknown[], settings: TaskSettings): boolean {
  return (['current', 'earlier'] as const).some(era =>
    [
      remotePermissionRules(settings, undefined, era),
      remotePermissionRules(settings, undefined, era, 'ask'),
      legacyRules(settings, era),
    ].some(expected => effectivePolicyMatches(actual, expected)),
  );
}

/** Whether the task asks for nothing, and its session still does for what lies outside the project. */
export function asksOutsideInAuto(
  actual: readonly unknown[],
  settings: TaskSettings,
  profile?: AgentProfile,
): boolean {
  if (settings.approvals !== 'auto') return false;
  const asking = remotePermissionRules(settings, profile, 'current', 'ask');
  return effectivePolicyMatches(actual, asking);
}

/** Whether the session has the task's own policy in a form that the present one should replace. */
export function policyNeedsUpgrade(
  actual: readonly unknown[],
  settings: TaskSettings,
  profile?: AgentProfile,
): boolean {
  const matches = (expected: readonly SessionRule[]) => effectivePolicyMatches(actual, expected);
  if (matches(remotePermissionRules(settings, profile))) return false;
  if (!profile && matches(legacyRules(settings, 'current'))) return false;
  return (
    asksOutsideInAuto(actual, settings, profile) ||
    matches(remotePermissionRules(settings, profile, 'earlier')) ||
    (!profile && matches(legacyRules(settings, 'earlier')))
  );
}

/** The first sessions were kept within their project altogether. */
function legacyRules(settings: TaskSettings, era: PolicyEra): readonly SessionRule[] {
  const rules = remotePermissionRules(settings, undefined, era, 'ask');
  return [...rules.slice(0, -1), everywhere(OUTSIDE, 'deny')];
}
