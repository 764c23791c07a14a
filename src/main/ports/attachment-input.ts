/** Takes in the files that the user drops or pastes into a page. */
import {
  type AttachItem,
  type AttachmentRef,
  collectAttachments,
} from '../../shared/attachments.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import type { Core } from '../core/core.ts';
import type { AttachmentRegistry } from '../services/attachments/attachment-registry.ts';
import { log } from '../services/log/log.ts';
import { attachItems } from './validators/attachments.ts';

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
