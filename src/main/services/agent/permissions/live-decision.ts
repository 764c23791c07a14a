/** What a chat's settings of this moment say to a request of the engine for leave. */
import { profileTaskSettings } from '../../../../domain/agent/agents.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import { viaGateway } from '../../../../domain/connectors/connector-catalog.ts';
import { livePermission } from '../../../../domain/permissions/live-permission.ts';
import { permissionMatches } from '../../../../domain/permissions/permission-globs.ts';
import {
  type PermissionAction,
  requestDecision,
  strictest,
  type ToolRequest,
} from '../../../../domain/permissions/permission-rules.ts';
import type { AgentProfile } from '../../../../domain/settings/settings-document.ts';
import type { EnginePermission } from '../../opencode/engine-records.ts';
import type { AgentContext } from '../agent-context.ts';
import { customAgent, readOnlyAgent } from '../chats/chat-agent.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { connectorForTool } from './connector-tools.ts';
import { grantedRoots } from './granted-roots.ts';
import { leaveKey, requestedLeave } from './requested-leave.ts';

/** The state is that of the chat's own session, also for a request of a subagent. */
export function liveDecision(
  context: AgentContext,
  state: SessionState,
  request: EnginePermission,
): PermissionAction {
  const chat = context.chat(state.chatId);
  const { env } = context;
  if (!chat || !isListed(chat) || !env || hasStopped(context, state, request)) return 'deny';
  const { type } = request;
  const profile = customAgent(context, chat.settings);
  const readOnly = readOnlyAgent(context, chat.settings);
  if (isToolDisabled(profile, type)) return 'deny';
  const ofConnector = type.startsWith('connector_') && connectorDecision(context, chat, type);
  if (ofConnector) return ofConnector;
  const settings = profileTaskSettings(chat.settings, profile);
  const roots = grantedRoots(context, chat);
  const leave = requestedLeave(context, state, request);
  const { asked, outside } = leave;
  const requests = [asked, ...outside.map(leaveOutside)];
  const decision =
    strictest(requests.map(one => livePermission(settings, one, roots, readOnly))) ?? 'ask';
  const isRemembered =
    decision === 'ask' &&
    state.remembered.has(leaveKey(leave)) &&
    // An answer from before does not replace what a rule demands every time.
    requestDecision(settings.permissionRules ?? [], asked) !== 'ask';
  return isRemembered ? 'allow' : decision;
}

/**
 * Whether a shell line may run without a request of the engine, which finds no command in some. Nobody
 * tells whose line it is: every chat at work has to be allowed it.
 */
export function allowsUnaskedLine(context: AgentContext, line: string): boolean {
  const working = [...context.sessions].filter(
    ([, state]) => state.parent === null && context.isChatBusy(state.chatId),
  );
  return (
    working.length > 0 &&
    working.every(([sessionID, state]) => {
      const request = {
        id: '',
        type: 'bash',
        pattern: [line],
        sessionID,
        messageID: '',
        callID: undefined,
        title: 'bash',
        metadata: { command: line },
        time: { created: Date.now() },
      };
      return liveDecision(context, state, request) === 'allow';
    })
  );
}

/** The user has stopped the chat, or the subagent that asks. */
export function hasStopped(
  { sessions }: AgentContext,
  root: SessionState,
  { sessionID }: Pick<EnginePermission, 'sessionID'>,
): boolean {
  return root.stopped || sessions.get(sessionID)?.stopped === true;
}

/** The engine has one request for all tools that change files. */
export function isToolDisabled(profile: AgentProfile | undefined, tool: string): boolean {
  const disabled = profile?.disabledTools ?? [];
  return (
    disabled.some(glob => permissionMatches(tool, glob)) ||
    (tool === 'edit' && (disabled.includes('write') || disabled.includes('patch')))
  );
}

function leaveOutside(path: string): ToolRequest {
  return { type: 'external_directory', subjects: [[path]] };
}

/** Undefined where the task's approval mode decides. */
function connectorDecision(
  context: AgentContext,
  { settings }: ChatRecord,
  tool: string,
): PermissionAction | undefined {
  const connector = connectorForTool(context, tool)?.connector;
  const isOffered = connector?.enabled && settings.tools.connectors.includes(connector.id);
  if (!connector || !isOffered || readOnlyAgent(context, settings)) return 'deny';
  // The gateway asks for each call itself.
  return viaGateway(connector) ? 'allow' : undefined;
}
