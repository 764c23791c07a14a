/** Takes in the files that the user drops or pastes into a page. */
import {
  ATTACH_BATCH_BYTES_MAX,
  ATTACH_FILES_MAX,
  type AttachItem,
  type AttachmentRef,
  collectAttachments,
} from '../../shared/attachments.ts';
import { messageOf } from '../../shared/message-of.ts';
import { fail, hostPath, isRecord, str } from '../ipc-validate.ts';
import type { AttachmentRegistry } from '../services/attachments/attachment-registry.ts';
import { log } from '../services/log.ts';
import type { Core } from './core.ts';

const ATTACH_NAME_MAX = 512;

type PastedItem = Extract<AttachItem, { readonly bytes: Uint8Array }>;

export interface AttachmentServices {
  readonly attachments: AttachmentRegistry;
  readonly closing: () => boolean;
}

/** Answers with the files that have a path first; what no message can carry is left out. */
export function attachmentInput({ attachments, closing }: AttachmentServices): Core['attachFiles'] {
  const assertActive = () => {
    if (closing()) throw new Error('application-closing');
  };
  return async value => {
    assertActive();
    const items = attachItems(value);
    const paths = items.flatMap(item => ('path' in item ? [item.path] : []));
    const pasted = items.filter(item => 'bytes' in item);
    return collectAttachments(pasted, keep, {
      accepted: await attachments.fromPaths(paths),
      assertActive,
      onFailure: error => log(`attachment input: ${messageOf(error)}`),
    });
  };

  async function keep({ name, bytes }: PastedItem): Promise<readonly AttachmentRef[]> {
    const ref = await attachments.fromBytes(name, bytes);
    return ref ? [ref] : [];
  }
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
