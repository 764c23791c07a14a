/** Takes in the files that the user drops or pastes into a page. */
import { VerdalError } from '../../domain/port-errors.ts';
import {
  ATTACH_BATCH_BYTES_MAX,
  ATTACH_FILES_MAX,
  type AttachItem,
} from '../../shared/attachments.ts';
import { fail, hostPath, isRecord, str } from '../ipc-validate.ts';
import { log } from '../services/log.ts';
import type { Core } from './core.ts';

const ATTACH_NAME_MAX = 512;

export interface AttachmentServices {
  readonly closing: () => boolean;
}

export function attachmentInput({ closing }: AttachmentServices): Core['attachFiles'] {
  return async value => {
    if (closing()) throw new Error('application-closing');
    const items = attachItems(value);
    if (items.length === 0) return [];
    // No service keeps attached files yet.
    const reason = 'attachments-unavailable';
    log(`attachment input: ${items.length} files left out: ${reason}`);
    throw new VerdalError(reason);
  };
}

export function attachItems(value: unknown): readonly AttachItem[] {
  if (!Array.isArray(value)) return fail('attach items');
  const items = value.slice(0, ATTACH_FILES_MAX).map(attachItem);
  const bytes = items.reduce((sum, item) => sum + ('bytes' in item ? item.bytes.length : 0), 0);
  return bytes <= ATTACH_BATCH_BYTES_MAX ? items : fail('attach items over 100 MB');
}

function attachItem(value: unknown): AttachItem {
  if (isRecord(value)) {
    const { path, name, bytes } = value;
    if (typeof path === 'string') return { path: hostPath(path, 'attach.path') };
    if (bytes instanceof Uint8Array)
      return { name: str(name, 'attach.name', ATTACH_NAME_MAX), bytes };
  }
  return fail('attach item');
}
