import type { ChatStatus, MessageRecord } from '../../../src/domain/chats/chat-records.ts';
import { isBusy } from '../../../src/domain/chats/chat-rules.ts';

/** Every drawn answer asks at every change of the state. */
const lastTurns = new WeakMap<readonly MessageRecord[], ReadonlySet<string>>();

/** Whether the message belongs to the turn on which the agent is working. */
export function isInLiveTurn(
  messages: readonly MessageRecord[],
  messageId: string,
  status: ChatStatus,
): boolean {
  if (!isBusy(status)) return false;
  const ids = lastTurns.get(messages) ?? idsOfLastTurn(messages);
  lastTurns.set(messages, ids);
  return ids.has(messageId);
}

function idsOfLastTurn(messages: readonly MessageRecord[]): ReadonlySet<string> {
  const start = messages.findLastIndex(({ role }) => role === 'user');
  return new Set(messages.slice(Math.max(start, 0)).map(({ id }) => id));
}
