import type { AgentEvent } from '../../domain/agent/agent-events.ts';
import type { MessageRecord } from '../../domain/chats/chat-records.ts';
import { isRunningAnswer } from '../../domain/chats/chat-rules.ts';
import type { ShowPart } from '../../domain/chats/message-parts.ts';
import type { AppState } from '../app/app-state.ts';

/**
 * What an agent points the user to by this event. It counts once, while its turn runs, and in the chat
 * that the user looks at: on another page an answer may be half written. What stood there when the
 * window first saw the chat is past. `state` is the one before the event.
 */
export function newShowParts(event: AgentEvent, state: AppState): readonly ShowPart[] {
  const told =
    event.type === 'messages.reset'
      ? event.messages
      : event.type === 'message.updated'
        ? [event.message]
        : [];
  const isOnScreen =
    'chatId' in event && event.chatId === state.activeChatId && state.ui.view === 'task';
  const seen = isOnScreen ? state.messages[event.chatId] : undefined;
  if (!seen || told.length === 0) return [];
  const parts = told.filter(isRunningAnswer).flatMap(showPartsOf);
  if (parts.length === 0) return [];
  const known = new Set(seen.flatMap(showPartsOf).map(({ id }) => id));
  return parts.filter(({ id }) => !known.has(id));
}

function showPartsOf(message: MessageRecord): readonly ShowPart[] {
  return message.role === 'assistant' ? message.parts.filter(part => part.type === 'show') : [];
}
