/** Finds what a controlling computer answers. */
import type { MessageRecord } from '../../../../domain/chats/chat-records.ts';
import type { MessagePart } from '../../../../domain/chats/message-parts.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';

/** Fails with "decision-already-answered" when it is gone, or `isOpen` says no. */
export function openPart<Kind extends 'question' | 'permission'>(
  messages: readonly MessageRecord[],
  partId: string,
  kind: Kind,
  isOpen: (part: Extract<MessagePart, { type: Kind }>) => boolean,
): Extract<MessagePart, { type: Kind }> {
  const part = messages
    .flatMap(message => (message.role === 'assistant' ? message.parts : []))
    .find((candidate): candidate is Extract<MessagePart, { type: Kind }> => {
      return candidate.id === partId && candidate.type === kind;
    });
  if (!part || !isOpen(part)) throw new RemoteError('decision-already-answered');
  return part;
}
