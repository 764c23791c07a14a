/** What a chat's settings of this moment say to a request of the engine for leave. */
import { profileTaskSettings } from '../../../../domain/agents.ts';
import type { ChatRecord } from '../../../../domain/chat-records.ts';
import { isListed } from '../../../../domain/chat-rules.ts';
import { viaGateway } from '../../../../domain/connector-catalog.ts';
import { livePermission } from '../../../../domain/live-permission.ts';
import { permissionMatches } from '../../../../domain/permission-globs.ts';
import { type PermissionAction, requestDecision } from '../../../../domain/permission-rules.ts';
import type { AgentProfile } from '../../../../domain/settings-document.ts';
import type { EnginePermission } from '../../opencode/engine-records.ts';
import { toolRequest } from '../../opencode/permission-request.ts';
import type { AgentContext } from '../agent-context.ts';
import { customAgent, readOnlyAgent } from '../chat-agent.ts';
import { memoryScopes } from '../chat-folders.ts';
import { connectorForTool } from '../connector-tools.ts';
import { permissionRootAliases } from '../permission-root-aliases.ts';
import type { SessionState } from '../session-state.ts';
import { requestWorktree } from './request-worktree.ts';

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
  const asked = toolRequest(request, {
    worktree: requestWorktree(context, state, request),
    hostPath: path => env.driver.hostPath(path),
  });
  const roots = grantedRoots(context, chat, memoryFolders(context, chat));
  const decision = livePermission(settings, asked, roots, readOnly);
  const isRemembered =
    decision === 'ask' &&
    state.remembered.has(permissionKey(request)) &&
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

/**
 * What an answer for the whole chat covers. The engine splits a command line into its commands:
 * those of "a; b" are also those of "a | b", which is not what the user allowed.
 */
export function permissionKey({ type, pattern, metadata }: EnginePermission): string {
  const line = type === 'bash' ? metadata.command : undefined;
  return JSON.stringify([type, pattern ?? null, ...(line === undefined ? [] : [line])]);
}

/** The engine has one request for all tools that change files. */
export function isToolDisabled(profile: AgentProfile | undefined, tool: string): boolean {
  const disabled = profile?.disabledTools ?? [];
  return (
    disabled.some(glob => permissionMatches(tool, glob)) ||
    (tool === 'edit' && (disabled.includes('write') || disabled.includes('patch')))
  );
}

/** The folders that a chat's agent may use, under all the names by which it can mean them. */
export function grantedRoots(
  context: AgentContext,
  { id, settings }: ChatRecord,
  extra: readonly string[] = [],
): readonly string[] {
  const folders = [...settings.folders.map(({ path }) => path), ...extra, context.workFolder(id)];
  return permissionRootAliases(folders, context.env?.driver ?? null);
}

function memoryFolders({ options }: AgentContext, chat: ChatRecord): readonly string[] {
  const { memory } = options;
  return memory ? memoryScopes(chat).map(scope => memory.dir(scope)) : [];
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
