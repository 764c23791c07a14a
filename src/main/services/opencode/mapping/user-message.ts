/** What the user sent, read back from the engine's history. */
import { parseAttachmentsNote } from '../../../../domain/chats/attachments-note.ts';
import type { MessageAttachment, UserMessage } from '../../../../domain/chats/chat-records.ts';
import { isImageName } from '../../../../shared/attachments.ts';
import type {
  EngineFilePart,
  EngineMessage,
  EnginePart,
  EngineTextPart,
} from '../engine-records.ts';
import type { MappingContext } from './mapping-context.ts';

export function mapUserMessage(
  message: EngineMessage,
  parts: readonly EnginePart[],
  context?: MappingContext,
): UserMessage {
  const texts = parts.filter(part => part.type === 'text');
  const written = texts.filter(part => part.synthetic !== true);
  const noted = texts
    .filter(part => part.synthetic === true)
    .flatMap(part => notedAttachments(part, context));
  // An image reaches the engine both as a line of the note and as itself.
  const names = new Set(noted.map(({ name }) => name));
  const others = parts
    .filter(part => part.type === 'file')
    .map(attachmentOf)
    .filter(({ name }) => !names.has(name));
  const compaction = parts.find(part => part.type === 'compaction');
  return {
    id: message.id,
    role: 'user',
    createdAt: message.time.created,
    text: written.map(part => part.text).join('\n'),
    attachments: [...noted, ...others],
    ...(compaction && { compaction: compaction.auto === true ? 'auto' : 'manual' }),
  };
}

function notedAttachments(
  part: EngineTextPart,
  context: MappingContext | undefined,
): readonly MessageAttachment[] {
  return (parseAttachmentsNote(part.text) ?? []).map(({ name, size, where }, index) => ({
    id: `${part.id}:${index}`,
    name,
    kind: isImageName(name) ? 'image' : 'file',
    size,
    path: where === null ? null : (context?.hostPath(where) ?? null),
  }));
}

function attachmentOf(part: EngineFilePart): MessageAttachment {
  return {
    id: part.id,
    name: part.filename || 'file',
    kind: part.mime.startsWith('image/') ? 'image' : 'file',
    size: 0,
  };
}
