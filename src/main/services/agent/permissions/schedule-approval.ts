/** Leave to change the tasks that start by themselves: the user is asked every time. */
import { redactSecrets } from '../../log/secrets.ts';
import type { AgentContext } from '../agent-context.ts';
import { readOnlyAgent } from '../chats/chat-agent.ts';
import type { ScheduleCard } from './external-actions.ts';
import type { ExternalApprovals } from './external-approvals.ts';
import { requireChat, requireSession } from './task-chat.ts';

const SUMMARIES: Readonly<Record<ScheduleCard['action'], string>> = {
  create: 'Создать запланированную задачу',
  update: 'Изменить запланированную задачу',
  remove: 'Удалить запланированную задачу',
  run: 'Запустить запланированную задачу сейчас',
};

export async function approveSchedule(
  context: AgentContext,
  cards: ExternalApprovals,
  chatId: string,
  { action, name }: ScheduleCard,
  detail: string,
  signal?: AbortSignal,
): Promise<void> {
  assertMaySchedule(context, chatId);
  const approval = await cards.approveExternalAction(
    requireSession(context, chatId),
    {
      summary: `${SUMMARIES[action]} «${name}»`,
      detail,
      resource: 'Запланированные задачи',
      kind: 'agent',
      actionLabel: { kind: 'schedule', action, name: redactSecrets(name) },
    },
    signal,
    { auto: false, rememberKind: false, outsideSandbox: false },
  );
  if (approval.decision !== 'allow') throw new Error('schedule-not-approved');
  assertMaySchedule(context, chatId);
}

function assertMaySchedule(context: AgentContext, chatId: string): void {
  const { settings } = requireChat(context, chatId);
  if (readOnlyAgent(context, settings)) throw new Error('agent-cannot-change-schedules');
}
