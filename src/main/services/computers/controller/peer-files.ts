/** The files and folders of other computers, and the files that go up to them. */
import { z } from 'zod';
import {
  type FoundPeerFile,
  foundPeerFilesSchema,
  type PeerAttachment,
  type PeerFileContent,
  type PeerFileDiff,
  type PeerFolderPage,
  type PeerRevertPreview,
  type PeerTaskChanges,
  type PortAttachment,
  type PortFile,
  peerAttachmentsSchema,
  peerFileContentSchema,
  peerFileDiffSchema,
  peerFolderPageSchema,
  peerRevertPreviewSchema,
  peerTaskChangesSchema,
  portAttachmentSchema,
  portFileSchema,
} from '../../../../domain/computers/peer-files.ts';
import type { PeerMethod } from '../../../../domain/computers/peer-methods.ts';
import type { PeerSession } from './peer-session.ts';
import type { PeerSessions } from './peer-sessions.ts';

const UPLOAD_CHUNK_BYTES = 256 * 1024;
const LARGE_REPLY_MS = 120_000;

const begunUpload = z.object({ id: z.uuid() });
const finishedUpload = z.object({ id: z.string().max(128) });
const finishedPortUpload = finishedUpload.extend({ attachment: portAttachmentSchema });

export class PeerFiles {
  readonly #sessions: PeerSessions;

  constructor(sessions: PeerSessions) {
    this.#sessions = sessions;
  }

  /** By name, under one of the task's folders. */
  find(
    deviceId: string,
    chatId: string,
    root: string,
    query: string,
  ): Promise<readonly FoundPeerFile[]> {
    const fields = { chat_id: chatId, root, query };
    return this.#ask(deviceId, 'files.find', fields, foundPeerFilesSchema);
  }

  /** Makes an attachment there of a file that lies there. */
  attach(deviceId: string, chatId: string, path: string): Promise<readonly PeerAttachment[]> {
    return this.#ask(deviceId, 'files.attach', { chat_id: chatId, path }, peerAttachmentsSchema);
  }

  read(deviceId: string, chatId: string, path: string): Promise<PeerFileContent> {
    return this.#ask(deviceId, 'files.read', { chat_id: chatId, path }, peerFileContentSchema);
  }

  taskChanges(deviceId: string, chatId: string): Promise<PeerTaskChanges> {
    return this.#ask(deviceId, 'task.changes', { chat_id: chatId }, peerTaskChangesSchema);
  }

  taskDiff(deviceId: string, chatId: string, folder: string, file: string): Promise<PeerFileDiff> {
    const fields = { chat_id: chatId, folder, file };
    return this.#ask(deviceId, 'task.diff', fields, peerFileDiffSchema);
  }

  revertPreview(deviceId: string, chatId: string, messageId: string): Promise<PeerRevertPreview> {
    const fields = { chat_id: chatId, message_id: messageId };
    return this.#ask(deviceId, 'chat.revert.preview', fields, peerRevertPreviewSchema);
  }

  /** For the folders of a task. No path: where the picker begins. */
  browseFolders(deviceId: string, chatId: string, path: string | null): Promise<PeerFolderPage> {
    return this.#ask(deviceId, 'folders.list', { chat_id: chatId, path }, peerFolderPageSchema);
  }

  browseComputer(deviceId: string, path: string | null, files: boolean): Promise<PeerFolderPage> {
    return this.#ask(deviceId, 'fs.browse', { path, files }, peerFolderPageSchema);
  }

  /** What the other application's window would load from an address of its own. */
  portFile(deviceId: string, url: string): Promise<PortFile> {
    return this.#ask(deviceId, 'port.file', { url }, portFileSchema, LARGE_REPLY_MS);
  }

  /** Gives the attachment's id there, for a message over the same channel. */
  async upload(deviceId: string, chatId: string, name: string, bytes: Uint8Array): Promise<string> {
    const session = await this.#sessions.session(deviceId);
    const upload = await sendUp(session, { chat_id: chatId }, name, bytes);
    return (await session.ask('upload.finish', upload, finishedUpload)).id;
  }

  /** Registers the file as if it had been dropped on the window there. */
  async portUpload(deviceId: string, name: string, bytes: Uint8Array): Promise<PortAttachment> {
    const session = await this.#sessions.session(deviceId);
    const upload = await sendUp(session, {}, name, bytes);
    const finished = session.ask('upload.finish', upload, finishedPortUpload, LARGE_REPLY_MS);
    return (await finished).attachment;
  }

  async #ask<Reply>(
    deviceId: string,
    method: PeerMethod,
    fields: object,
    form: z.ZodType<Reply>,
    timeoutMs?: number,
  ): Promise<Reply> {
    const session = await this.#sessions.session(deviceId);
    return session.ask(method, fields, form, timeoutMs);
  }
}

/** Gives what names the upload when it is finished. */
async function sendUp(
  session: PeerSession,
  target: { readonly chat_id?: string },
  name: string,
  bytes: Uint8Array,
): Promise<object> {
  const begin = { ...target, name, size: bytes.length };
  const { id } = await session.ask('upload.begin', begin, begunUpload);
  for (let offset = 0; offset < bytes.length; offset += UPLOAD_CHUNK_BYTES) {
    const piece = bytes.subarray(offset, offset + UPLOAD_CHUNK_BYTES);
    const data = Buffer.from(piece).toString('base64');
    await session.request('upload.chunk', { ...target, id, offset, data });
  }
  return { ...target, id };
}
