/** Leave for a step on the user's desktop. */

import { isTaskToolEnabled } from '../../../../domain/tasks/task-settings.ts';
import { redactSecrets } from '../../log/secrets.ts';
import type { AgentContext } from '../agent-context.ts';
import { readOnlyAgent } from '../chats/chat-agent.ts';
import { callerSession } from './bridge-callers.ts';
import type { ApprovalResult, HostAction } from './external-actions.ts';
import type { ExternalApprovals } from './external-approvals.ts';

const DENIED: ApprovalResult = { decision: 'deny' };
const UNKNOWN: ApprovalResult = {
  decision: 'deny',
  note: 'не удалось определить, какая задача просит действие',
};

export async function approveHostAction(
  context: AgentContext,
  cards: ExternalApprovals,
  toolSession: string,
  action: HostAction,
  signal?: AbortSignal,
): Promise<ApprovalResult> {
  const caller = await callerSession(context, toolSession);
  if (!caller) return UNKNOWN;
  const { sid, state } = caller;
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
  const { summary, detail, grant, app, inEnglish } = action;
  const place = grant ?? app;
  const resource = place ? `Рабочий стол · ${place}` : 'Рабочий стол пользователя';
  const approval = await cards.approveExternalAction(
    sid,
    {
      summary,
      detail,
      resource,
      kind: 'computer',
      ...(inEnglish && {
        actionLabel: {
          kind: 'desktop',
          action: redactSecrets(inEnglish.summary),
          resource: redactSecrets(`Desktop · ${inEnglish.grant}`),
        },
      }),
    },
    signal,
  );
  if (approval.decision === 'deny') return approval;
  const isCurrent = context.sessions.get(sid) === state && !state.stopped && !signal?.aborted;
  return isCurrent && mayUseDesktop() ? { ...approval, holder: chatId } : DENIED;
}
