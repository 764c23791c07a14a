/** What screens pick out of the messages of a chat. */
import type { MessageRecord, UserMessage } from '../../domain/chats/chat-records.ts';
import { visibleMessages } from '../../domain/chats/chat-rules.ts';
import { isBlankUserMessage, isUserText } from '../../domain/chats/message-history.ts';
import type { FilePart, MessagePart } from '../../domain/chats/message-parts.ts';

export interface Chapter {
  readonly id: string;
  readonly messageId: string;
  readonly title: string;
  readonly summary: string | null;
}

export function userTurns(messages: readonly MessageRecord[]): readonly UserMessage[] {
  return messages.filter(isUserText).filter(message => !isBlankUserMessage(message));
}

export function chaptersOf(messages: readonly MessageRecord[]): readonly Chapter[] {
  return messages.flatMap(message =>
    partsOf(message)
      .filter(part => part.type === 'chapter')
      .map(({ id, title, summary }) => ({ id, messageId: message.id, title, summary })),
  );
}

/** One for each path, in its latest state; a file that the chat has made stays "created". */
export function changedFilesOf(
  messages: readonly MessageRecord[],
  revertedFrom?: string | null,
): readonly FilePart[] {
  const files = new Map<string, FilePart>();
  for (const part of visibleMessages(messages, revertedFrom).flatMap(partsOf)) {
    if (part.type !== 'file') continue;
    const wasCreated = files.get(part.path)?.change === 'created';
    files.set(part.path, wasCreated ? { ...part, change: 'created' } : part);
  }
  return [...files.values()];
}

function partsOf(message: MessageRecord): readonly MessagePart[] {
  return message.role === 'assistant' ? message.parts : [];
}
