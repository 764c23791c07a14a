import type { MessageAttachment } from '../../../domain/chats/chat-records.ts';
import { sendableMessage } from '../../../domain/chats/message-limits.ts';
import { fail } from '../../ports/validators/ipc-validate.ts';
import type {
  AttachmentRegistry,
  RegisteredAttachment,
} from '../../services/attachments/attachment-registry.ts';
import { log } from '../../services/log/log.ts';

type Registry = Pick<AttachmentRegistry, 'resolve'>;

export interface MessageContent {
  readonly text: string;
  /** As the pages show them. */
  readonly attachments: readonly MessageAttachment[];
  /** The same files, with the places where they lie. */
  readonly payload: readonly RegisteredAttachment[];
}

/** The files of a message that can't go without any of them. */
export function allFiles(
  registry: Registry,
  text: string,
  attachments: readonly MessageAttachment[],
): readonly RegisteredAttachment[] {
  if (!sendableMessage(text, attachments.length)) return fail('empty message');
  return attachments.map(({ id }) => registry.resolve(id) ?? fail('unregistered attachment'));
}

/** Without the files that nobody attached since the application started, as long as something is left. */
export function sendableContent(
  registry: Registry,
  text: string,
  attachments: readonly MessageAttachment[],
): MessageContent {
  const known = attachments.flatMap(shown => {
    const file = registry.resolve(shown.id);
    if (!file) log(`a message goes without an attachment that is not registered: ${shown.name}`);
    return file ? [{ shown, file }] : [];
  });
  if (!sendableMessage(text, known.length)) return fail('empty message');
  return {
    text,
    attachments: known.map(({ shown }) => shown),
    payload: known.map(({ file }) => file),
  };
}
