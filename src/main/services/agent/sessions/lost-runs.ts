/** Brings what is stored of a chat in line with the loss of the engine that worked on it. */

import { interruptMessage } from '../../../../domain/agent/interruption.ts';
import type {
  ChatRecord,
  MessageRecord,
  RelayUsage,
  SubagentRecord,
} from '../../../../domain/chats/chat-records.ts';
import { isBusy, isOpenQuestion } from '../../../../domain/chats/chat-rules.ts';
import { executionTargetOf } from '../../../../domain/tasks/task-settings.ts';
import type { AgentContext } from '../agent-context.ts';
import type { FeedPublisher } from '../feed/feed-publisher.ts';
import { latestAnswer, type SessionState } from './session-state.ts';
import { reportedUsage } from './turn-usage.ts';

/** Nothing in the chat's feed works or waits any more. `keepStatus`: another run takes the chat over. */
export function interruptChat(
  context: AgentContext,
  feeds: FeedPublisher,
  chatId: string,
  keepStatus: boolean,
): void {
  const { store } = context.options;
  const chat = context.chat(chatId);
  if (!chat || executionTargetOf(chat.settings).kind !== 'local') return;
  const feed = feeds.snapshotMessages(chatId);
  const interrupted = interruptFeed(feed, store.listUsage(chatId));
  const subagents = store.listSubagents(chatId);
  const endedSubagents = subagents.map(interruptSubagent);
  for (const { messages } of [{ messages: interrupted }, ...endedSubagents]) {
    for (const message of messages) feeds.rememberInterruption(chatId, message);
  }
  const changed = interrupted.filter((message, index) => message !== feed[index]);
  const changedSubagents = endedSubagents.filter((each, index) => each !== subagents[index]);
  const ended = !keepStatus && (isBusy(chat.status) || interrupted.at(-1) !== feed.at(-1));
  const failed: ChatRecord | null = ended ? { ...chat, status: 'error' } : null;
  if (changed.length === 0 && changedSubagents.length === 0 && !failed) return;
  store.atomic(() => {
    for (const message of changed) store.putMessage(chatId, message);
    for (const subagent of changedSubagents) store.putSubagent(chatId, subagent);
    if (failed) store.putChat(failed, store.sessionIdOf(chatId));
  });
  const { events } = context;
  for (const message of changed) events.emit({ type: 'message.updated', chatId, message });
  for (const subagent of changedSubagents) {
    events.emit({ type: 'subagent.updated', chatId, subagent });
  }
  if (failed) events.emit({ type: 'chat.updated', chat: failed });
}

/**
 * The run of the session is gone: an answer still on its way to it has granted nothing. A turn that had
 * ended before stays as it was.
 */
export function expireSession(state: SessionState): void {
  const isAtRest = !state.busy && !state.awaitsTurn && latestAnswer(state)?.time.completed;
  for (const id of state.pending.keys()) {
    const entry = state.permissions.get(id);
    if (entry) entry.part = { ...entry.part, decision: null, expired: true };
  }
  state.pending.clear();
  for (const entry of state.questions.values()) {
    if (isOpenQuestion(entry.part)) entry.part = { ...entry.part, expired: true };
  }
  state.busy = false;
  state.awaitsTurn = false;
  state.overflowsInRow = 0;
  state.stopped ||= !isAtRest;
}

/** An answer that was cut off keeps what the router charged for it. */
function interruptFeed(
  feed: readonly MessageRecord[],
  charges: readonly RelayUsage[],
): readonly MessageRecord[] {
  let askedAt: number | null = null;
  return feed.map((message, index) => {
    if (message.role === 'user') {
      askedAt = message.createdAt;
      return message;
    }
    const ended = interruptMessage(message);
    if (ended === message || ended.role === 'user' || ended.usage) return ended;
    const next = feed.slice(index + 1).find(({ role }) => role === 'user');
    const from = askedAt ?? message.createdAt;
    return { ...ended, usage: reportedUsage(charges, from, next?.createdAt ?? null) };
  });
}

function interruptSubagent(subagent: SubagentRecord): SubagentRecord {
  const messages = subagent.messages.map(interruptMessage);
  const isSettled = messages.every((message, index) => message === subagent.messages[index]);
  if (subagent.status !== 'running' && isSettled) return subagent;
  return {
    ...subagent,
    messages,
    status: subagent.status === 'running' ? 'stopped' : subagent.status,
    endedAt: subagent.endedAt ?? Date.now(),
  };
}
