/** Leave for a step on the user's desktop. */
import type { AgentContext } from '../agent-context.ts';
import { callerSession, plainCaller, soleActiveSessionId } from '../bridge-callers.ts';
import { readOnlyAgent } from '../chat-agent.ts';
import type { ApprovalResult, HostAction } from './external-actions.ts';
import { type ExternalApprovals, UNKNOWN_CALLER } from './external-approvals.ts';
import { isTaskToolEnabled } from './task-tools.ts';

const DENIED: ApprovalResult = { decision: 'deny' };
const UNKNOWN: ApprovalResult = { decision: 'deny', note: UNKNOWN_CALLER };

export async function approveHostAction(
  context: AgentContext,
  cards: ExternalApprovals,
  requested: string | null | undefined,
  action: HostAction,
  signal?: AbortSignal,
): Promise<ApprovalResult> {
  const tool = `host_${action.kind}`;
  const caller = plainCaller(context, requested, tool, action.args);
  if (caller !== null) return approveHostActionOf(context, cards, caller, action, signal);
  // The step belongs to a chat that doesn't work: it is not the only one that does.
  if (soleActiveSessionId(context) !== null) return UNKNOWN;
  const found = await callerSession(context, requested, tool, action.args, signal);
  return approveHostActionOf(context, cards, found ?? requested, action, signal);
}

async function approveHostActionOf(
  context: AgentContext,
  cards: ExternalApprovals,
  caller: string | null | undefined,
  action: HostAction,
  signal?: AbortSignal,
): Promise<ApprovalResult> {
  const state = caller ? context.sessions.get(caller) : undefined;
  if (!caller || !state || !context.chat(state.chatId)) return UNKNOWN;
  const { chatId } = state;
  const mayUseDesktop = () => {
    const settings = context.chat(chatId)?.settings;
    return (
      settings !== undefined &&
      isTaskToolEnabled(settings, 'computer') &&
      !readOnlyAgent(context, settings)
    );
  };
  if (!mayUseDesktop()) return DENIED;
  const { summary, detail, grant, app } = action;
  const place = grant ?? app;
  const resource = place ? `Рабочий стол · ${place}` : 'Рабочий стол пользователя';
  const approval = await cards.approveExternalAction(
    caller,
    { summary, detail, resource, kind: 'computer' },
    signal,
  );
  if (approval.decision === 'deny') return approval;
  const isCurrent = context.sessions.get(caller) === state && !state.stopped && !signal?.aborted;
  return isCurrent && mayUseDesktop() ? { ...approval, holder: chatId } : DENIED;
}
