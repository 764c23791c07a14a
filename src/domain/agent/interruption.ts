/** What becomes of an answer and its steps when nothing works on them any more. */
import type { AssistantMessage, MessageRecord } from '../chats/chat-records.ts';
import { isOpenQuestion } from '../chats/chat-rules.ts';
import type { MessagePart } from '../chats/message-parts.ts';

/** How the engine says that a step was stopped before its end. */
const ABORTED_NOTE =
  /^(?:tool execution aborted|user aborted the command|the operation was aborted)[.!]?$/i;

/** A card that still waits for the user. */
export function isOpenRequest(part: MessagePart): boolean {
  if (part.type === 'permission') return part.decision === null && !part.expired;
  return isOpenQuestion(part);
}

/** Nobody can answer its cards any more, and none of its steps will go on. */
export function closeParts(parts: readonly MessagePart[]): readonly MessagePart[] {
  return parts.map(closedPart);
}

/** The answer as its lost run has left it; a message that was settled comes back as it is. */
export function interruptMessage(message: MessageRecord): MessageRecord {
  if (!isUnsettled(message)) return message;
  return { ...message, status: 'error', interrupted: true, parts: closeParts(message.parts) };
}

/** The same for the copy of an answer whose original may still go on. */
export function stopCopiedMessage(message: MessageRecord): MessageRecord {
  if (!isUnsettled(message)) return message;
  return { ...message, status: 'stopped', parts: closeParts(message.parts) };
}

function isUnsettled(message: MessageRecord): message is AssistantMessage {
  return (
    message.role === 'assistant' &&
    (message.status === 'running' ||
      message.status === 'awaiting' ||
      message.parts.some(isOpenRequest))
  );
}

function closedPart(part: MessagePart): MessagePart {
  switch (part.type) {
    case 'permission':
    case 'question':
      return isOpenRequest(part) ? { ...part, expired: true } : part;
    case 'tool':
      return part.status === 'running' || part.status === 'pending'
        ? { ...part, status: 'error' }
        : part;
    case 'text':
    case 'reasoning':
      return part.streaming ? { ...part, streaming: false } : part;
    default:
      return part;
  }
}

export function tellsOfAbort(error: string): boolean {
  return ABORTED_NOTE.test(error.trim());
}
