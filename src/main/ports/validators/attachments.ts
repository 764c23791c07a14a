/** The checks of the files that come with a message, and of those that a page hands over. */
import type { MessageAttachment } from '../../../domain/chats/chat-records.ts';
import {
  ATTACH_BATCH_BYTES_MAX,
  ATTACH_FILES_MAX,
  type AttachItem,
  MESSAGE_ATTACHMENTS_MAX,
} from '../../../shared/attachments.ts';
import { entriesOf, fail, hostPath, id, integer, isRecord, str } from './ipc-validate.ts';
import { expectListWithinLimit } from './task-settings.ts';

const ATTACHMENT_NAME_MAX = 512;

/** The attachments of a message; where limits are strict, none is left out unnoticed. */
export function attachments(value: unknown, strictLimits: boolean): readonly MessageAttachment[] {
  if (strictLimits) expectListWithinLimit(value, MESSAGE_ATTACHMENTS_MAX, 'attachments');
  return entriesOf(value, MESSAGE_ATTACHMENTS_MAX, 'attachments').map(attachment);
}

function attachment(value: unknown): MessageAttachment {
  if (!isRecord(value)) return fail('attachment');
  return {
    id: id(value.id, 'attachment.id'),
    name: str(value.name, 'attachment.name', ATTACHMENT_NAME_MAX),
    kind: value.kind === 'image' ? 'image' : 'file',
    size: attachmentSize(value.size),
  };
}

/** Zero stands for a size that nobody told. */
function attachmentSize(value: unknown): number {
  return typeof value === 'number'
    ? integer(value, 0, Number.MAX_SAFE_INTEGER, 'attachment.size')
    : 0;
}

export function attachItems(value: unknown): readonly AttachItem[] {
  const items = entriesOf(value, ATTACH_FILES_MAX, 'attach items').map(attachItem);
  const bytes = items.reduce((sum, item) => sum + ('bytes' in item ? item.bytes.length : 0), 0);
  return bytes <= ATTACH_BATCH_BYTES_MAX ? items : fail('attach items over 100 MB');
}

function attachItem(value: unknown): AttachItem {
  if (isRecord(value)) {
    const { path, name, bytes } = value;
    if (typeof path === 'string') return { path: hostPath(path, 'attach.path') };
    if (bytes instanceof Uint8Array)
      return { name: str(name, 'attach.name', ATTACHMENT_NAME_MAX), bytes };
  }
  return fail('attach item');
}
