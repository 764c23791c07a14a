/** The answer to the engine when it asks for a tool, by the task's settings of that moment. */
import { ownValue } from '../../shared/unknown-values.ts';
import { DOCUMENT_SKILL_NAMES } from '../skills/skills.ts';
import { subagentsOf } from '../tasks/task-defaults.ts';
import type { TaskSettings } from '../tasks/task-settings.ts';
import { permissionMatches } from './permission-globs.ts';
import {
  type ArgumentPermissions,
  BASH_DENY_PATTERNS,
  FORMER_DOCUMENT_WRITERS,
  permissionFor,
  READ_ONLY_TOOLS,
} from './permission-policy.ts';
import {
  ANYTHING,
  matchesAny,
  type PermissionAction,
  requestDecision,
  strictest,
  type ToolRequest,
} from './permission-rules.ts';

const ALWAYS_ALLOWED = ['read', 'list', 'glob', 'grep', 'skill', 'task', 'todowrite', 'todoread'];

/** The roots are the folders that the agent may use, as it sees them. */
export function livePermission(
  settings: TaskSettings,
  request: ToolRequest,
  grantedRoots: readonly string[],
  readOnly: boolean,
): PermissionAction {
  const { type } = request;
  if (type === 'bash' && isNeverRun(request)) return 'deny';
  if (readOnly && changesThings(type)) return 'deny';
  const asksFor = settings.approvals === 'auto' && !readOnly ? 'allow' : 'ask';
  const fixed = ownToolDecision(settings, type, asksFor) ?? limitDecision(settings, request);
  if (fixed) return fixed;
  if (type === 'bash' && readOnly) return 'ask';
  return (
    requestDecision(settings.permissionRules ?? [], request) ??
    modeDecision(settings, request, grantedRoots) ??
    (ALWAYS_ALLOWED.includes(type) ? 'allow' : asksFor)
  );
}

function isNeverRun({ subjects, command = '' }: ToolRequest): boolean {
  const commands = [...subjects.flat(), command.trim()];
  return BASH_DENY_PATTERNS.some(glob => matchesAny(commands, glob));
}

function changesThings(type: string): boolean {
  return (
    type === 'edit' || Object.keys(READ_ONLY_TOOLS).some(glob => permissionMatches(type, glob))
  );
}

/** On the tools of this application's own servers, which no rule of the user reaches. */
function ownToolDecision(
  settings: TaskSettings,
  type: string,
  asksFor: PermissionAction,
): PermissionAction | undefined {
  const { tools } = settings;
  if (type.startsWith('host_')) return hasHostTool(settings, type) ? 'allow' : 'deny';
  if (type.startsWith('browser_')) return tools.browser ? asksFor : 'deny';
  if (type.startsWith('connector_')) return asksFor;
  if (!type.startsWith('docs_')) return undefined;
  if (!tools.documents) return 'deny';
  return FORMER_DOCUMENT_WRITERS.some(name => name === type) ? asksFor : 'allow';
}

/** These tools ask the user themselves where that is needed. */
function hasHostTool({ tools }: TaskSettings, type: string): boolean {
  if (type === 'host_preview_open' || type.startsWith('host_browser_')) return tools.browser;
  if (type.startsWith('host_server_')) return tools.servers !== false;
  if (type.startsWith('host_terminal_')) return tools.terminal !== false;
  return /^host_(?:ui|calls|schedules)_/.test(type) || tools.computerUse;
}

/** What the task's switches forbid, whatever the rules allow. */
function limitDecision(
  settings: TaskSettings,
  { type, subjects }: ToolRequest,
): 'deny' | undefined {
  const isOff =
    (type === 'task' && !subagentsOf(settings).enabled) ||
    (type === 'webfetch' && settings.network.mode === 'off') ||
    (type === 'skill' &&
      !settings.tools.documents &&
      DOCUMENT_SKILL_NAMES.some(name => subjects.flat().includes(name)));
  return isOff ? 'deny' : undefined;
}

function modeDecision(
  settings: TaskSettings,
  { type, subjects }: ToolRequest,
  grantedRoots: readonly string[],
): PermissionAction | undefined {
  const permission = ownValue(permissionFor(settings, grantedRoots), type);
  if (permission === undefined || typeof permission === 'string') return permission;
  const named = subjects.length > 0 ? subjects : ANYTHING;
  return strictest(named.map(forms => argumentAction(permission, forms)));
}

function argumentAction(permissions: ArgumentPermissions, forms: readonly string[]) {
  const last = Object.entries(permissions).findLast(([glob]) => matchesAny(forms, glob));
  return last?.[1] ?? 'ask';
}
