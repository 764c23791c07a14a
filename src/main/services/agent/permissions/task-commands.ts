/** What a task's rules say to a command line that another service runs for its agent. */
import { profileTaskSettings } from '../../../../domain/agent/agents.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { livePermission } from '../../../../domain/permissions/live-permission.ts';
import {
  type PermissionAction,
  requestDecision,
  type ToolRequest,
} from '../../../../domain/permissions/permission-rules.ts';
import type { AgentContext } from '../agent-context.ts';
import { customAgent } from '../chats/chat-agent.ts';
import { grantedRoots } from './granted-roots.ts';
import { isToolDisabled } from './live-decision.ts';

export function commandDecision(
  context: AgentContext,
  chat: ChatRecord,
  line: string,
): PermissionAction {
  const settings = profileTaskSettings(chat.settings, customAgent(context, chat.settings));
  return livePermission(settings, shellRequest(line), grantedRoots(context, chat), false);
}

/** Whether a rule says so, and not just the task's approval mode. */
export function rulesAllow(context: AgentContext, { settings }: ChatRecord, line: string): boolean {
  const { permissionRules = [] } = profileTaskSettings(settings, customAgent(context, settings));
  return requestDecision(permissionRules, shellRequest(line)) === 'allow';
}

export function isShellDisabled(context: AgentContext, { settings }: ChatRecord): boolean {
  return isToolDisabled(customAgent(context, settings), 'bash');
}

/**
 * A rule that allows a command must not let pass what is chained to it. Operators in quotes split as
 * well: then there is a question too many, but never one too few.
 */
function shellRequest(line: string): ToolRequest {
  const commands = line
    .split(/[;&|(){}`\n]/)
    .map(command => command.trim().replace(/\$$/, ''))
    .filter(command => command !== '');
  return { type: 'bash', subjects: commands.map(command => [command]), command: line };
}
