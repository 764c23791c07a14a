/** The files of an earlier message that may go once more: those still where the task can read them. */
import { realpath } from 'node:fs/promises';
import type { ChatRecord, MessageAttachment } from '../../../../domain/chats/chat-records.ts';
import { ATTACH_REGISTERED_BYTES_MAX } from '../../../../shared/attachments.ts';
import { imageMimeOf } from '../../attachments/image-type.ts';
import { readInside } from '../../files/guarded-open.ts';
import type { PromptAttachment } from '../prompt/prompt-parts.ts';

/** The bytes read are what goes: a link that is put there afterwards leads nowhere. */
export type ResendableAttachment = PromptAttachment & {
  readonly id: string;
  readonly data: Uint8Array;
};

export async function resendableAttachments(
  workFolder: string,
  { settings }: ChatRecord,
  attachments: readonly MessageAttachment[],
): Promise<readonly ResendableAttachment[]> {
  const folders = [workFolder, ...settings.folders.map(({ path }) => path)];
  const roots = await Promise.all(folders.map(folder => realpath(folder).catch(() => null)));
  const allowed = roots.filter(root => root !== null);
  const found: ResendableAttachment[] = [];
  for (const { id, name, path } of attachments) {
    const data = path ? await readInside(path, allowed, ATTACH_REGISTERED_BYTES_MAX) : null;
    if (!path || !data) continue;
    const kind = imageMimeOf(data) ? 'image' : 'file';
    found.push({ id, name, kind, size: data.length, path, data });
  }
  return found;
}
