import type { MessageAttachment } from '../../../domain/chat-records.ts';
import { sendableMessage } from '../../../domain/message-limits.ts';
import { fail } from '../../ipc-validate.ts';
import type {
  AttachmentRegistry,
  RegisteredAttachment,
} from '../../services/attachments/attachment-registry.ts';
import { log } from '../../services/log.ts';

type Registry = Pick<AttachmentRegistry, 'resolve'>;

/** The files of a message that can't go without any of them. */
export function allFiles(
  registry: Registry,
  text: string,
  attachments: readonly MessageAttachment[],
): readonly RegisteredAttachment[] {
  if (!sendableMessage(text, attachments.length)) return fail('empty message');
  return attachments.map(({ id }) => registry.resolve(id) ?? fail('unregistered attachment'));
}

/** Without those that nobody attached since the application started, as long as something is left. */
export function knownFiles(
  registry: Registry,
  text: string,
  attachments: readonly MessageAttachment[],
): readonly RegisteredAttachment[] {
  const files = attachments.flatMap(({ id, name }) => {
    const file = registry.resolve(id);
    if (!file) log(`a message goes without an attachment that is not registered: ${name}`);
    return file ?? [];
  });
  return sendableMessage(text, files.length) ? files : fail('empty message');
}
