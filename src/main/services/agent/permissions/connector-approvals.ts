/** Leave for calls that reach a connector through this application. */
import { agentOf } from '../../../../domain/agent/agents.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { catalogConnector } from '../../../../domain/connectors/connector-catalog.ts';
import type { ConnectorEntry } from '../../../../domain/settings/settings-document.ts';
import type { AgentContext, ChatSession, StopMark } from '../agent-context.ts';
import { readOnlyAgent } from '../chats/chat-agent.ts';
import { sessionIn } from './bridge-callers.ts';
import type { ApprovalResult } from './external-actions.ts';
import type { ExternalAction, ExternalApprovals } from './external-approvals.ts';
import { listedChat } from './task-chat.ts';

/** Asks the engine that calls where its agents work. */
export type CallerFolder = () => Promise<string>;

const DENIED: ApprovalResult = { decision: 'deny' };

interface ConnectorCaller extends ChatSession {
  readonly chat: ChatRecord;
  readonly connector: ConnectorEntry;
  readonly mark: StopMark;
}

export function approveConnectorAction(
  context: AgentContext,
  cards: ExternalApprovals,
  id: string,
  { tool, args }: { readonly tool: string; readonly args: unknown },
  folder: CallerFolder,
  signal?: AbortSignal,
): Promise<ApprovalResult> {
  return approve(context, cards, id, folder, signal, ({ catalogId, name }) => {
    const known = (catalogId && catalogConnector(catalogId)?.name) || name || id;
    const detail = JSON.stringify(args ?? {}, null, 2);
    return { summary: `${known}: ${tool}`, detail, resource: known };
  });
}

export function approveConnectorSpawn(
  context: AgentContext,
  cards: ExternalApprovals,
  id: string,
  folder: CallerFolder,
  signal?: AbortSignal,
): Promise<ApprovalResult> {
  return approve(context, cards, id, folder, signal, ({ name }) => ({
    summary: `${name || id}: запуск`,
    detail: 'Запуск импортированного MCP-сервера командой из конфига другого приложения',
    resource: name || id,
    actionLabel: { kind: 'connector', name: name || id },
  }));
}

async function approve(
  context: AgentContext,
  cards: ExternalApprovals,
  id: string,
  folder: CallerFolder,
  signal: AbortSignal | undefined,
  describe: (
    connector: ConnectorEntry,
  ) => Pick<ExternalAction, 'summary' | 'detail' | 'resource' | 'actionLabel'>,
): Promise<ApprovalResult> {
  const session = await sessionIn(context, folder);
  const caller = session && connectorCaller(context, id, session);
  if (!caller) return DENIED;
  // Two connectors may have the same name: leave for one is none for the other.
  const action = { ...describe(caller.connector), kind: 'connector', covers: id } as const;
  const approval = await cards.approveExternalAction(caller.sid, action, signal);
  const now = connectorCaller(context, id, caller);
  const isSame =
    now !== null &&
    context.sessions.get(caller.sid) === caller.state &&
    context.unstopped(caller.mark) &&
    agentOf(now.chat.settings) === agentOf(caller.chat.settings) &&
    !signal?.aborted;
  return isSame ? approval : DENIED;
}

function connectorCaller(
  context: AgentContext,
  id: string,
  { sid, state }: ChatSession,
): ConnectorCaller | null {
  const chat = listedChat(context, state.chatId);
  if (state.stopped || !chat) return null;
  const connector = context.options.connectors().find(entry => entry.id === id && entry.enabled);
  const mayCall =
    chat.settings.tools.connectors.includes(id) && !readOnlyAgent(context, chat.settings);
  return connector && mayCall
    ? { sid, state, chat, connector, mark: context.stopMark(chat.id) }
    : null;
}
