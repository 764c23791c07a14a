import {
  type AttachItem,
  type AttachmentRef,
  attachmentBatch,
  collectAttachments,
  uploadBudget,
} from '../shared/attachments.ts';
import { IPC } from '../shared/ipc.ts';
import { messageOf } from '../shared/unknown-values.ts';
import type { HostChannels } from './host-channels.ts';

/** Hands dropped or pasted files to the main process: by their path, or else by their bytes. */
export async function attachFiles(
  host: HostChannels,
  files: readonly File[],
): Promise<readonly AttachmentRef[]> {
  const fits = uploadBudget();
  const items = await collectAttachments(attachmentBatch(files), attach, {
    onFailure: error => console.warn(`tarn: a file is not attached (${messageOf(error)})`),
  });
  return items.length > 0 ? host.invoke(IPC.attachFiles, items) : [];

  async function attach(file: File): Promise<readonly AttachItem[]> {
    if (!(file instanceof File)) return [];
    const path = await host.pathOf(file);
    if (path !== '') return [{ path }];
    if (!fits(file)) return [];
    return [{ name: file.name || 'pasted.png', bytes: new Uint8Array(await file.arrayBuffer()) }];
  }
}
