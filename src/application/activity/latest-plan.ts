import type { ChatStatus, MessageRecord } from '../../domain/chats/chat-records.ts';
import { isBusy } from '../../domain/chats/chat-rules.ts';
import type { PlanPart } from '../../domain/chats/message-parts.ts';

export interface LatestPlan {
  readonly part: PlanPart;
  readonly messageId: string;
}

export function latestPlan(messages: readonly MessageRecord[]): LatestPlan | null {
  for (const message of messages.toReversed()) {
    if (message.role !== 'assistant') continue;
    const part = message.parts.findLast(part => part.type === 'plan');
    if (part) return { part, messageId: message.id };
  }
  return null;
}

/** Whether the agent is still at the turn for which it made the plan. */
export function isPlanLive(
  { messageId }: LatestPlan,
  messages: readonly MessageRecord[],
  status: ChatStatus,
): boolean {
  const at = messages.findLastIndex(({ id }) => id === messageId);
  return isBusy(status) && at >= 0 && !messages.slice(at).some(({ role }) => role === 'user');
}
