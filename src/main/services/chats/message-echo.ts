import type { MessageRecord, UserMessage } from '../../../domain/chats/chat-records.ts';

/** Whether the feed has the agent's own copy of the message: then the agent has got it. */
export function isEchoed(
  feed: readonly MessageRecord[],
  { text, attachments }: Pick<UserMessage, 'text' | 'attachments'>,
  sentAt = 0,
): boolean {
  return feed.some(
    message =>
      message.role === 'user' &&
      message.compaction === undefined &&
      message.createdAt >= sentAt &&
      message.text === text &&
      message.attachments.length === attachments.length,
  );
}
