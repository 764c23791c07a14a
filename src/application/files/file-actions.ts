/** How every screen picks, attaches, opens and saves files. A failure is shown, never thrown. */
import type { ChatRecord, MessageRecord } from '../../domain/chats/chat-records.ts';
import { visibleMessages } from '../../domain/chats/chat-rules.ts';
import { isExecutableFile } from '../../domain/files/executable-files.ts';
import { lastSegment } from '../../domain/files/file-names.ts';
import type { PickedFiles } from '../../domain/ports/contracts/sandbox.ts';
import { isRemoteWorkspacePath } from '../../domain/servers/remote-workspace-path.ts';
import type { AttachmentRef } from '../../shared/attachments.ts';
import type { AppState } from '../app/app-state.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { draftKeyOf } from '../chats/draft-store.ts';
import type { ChatDocument } from '../chats/export/chat-markdown.ts';
import { chatById } from '../chats/stored-chats.ts';

type Attachments = readonly AttachmentRef[];
type DocumentOf = (chat: ChatRecord, messages: readonly MessageRecord[]) => ChatDocument;

export class FileActions {
  readonly #deps: ControllerDeps;
  readonly #underWay = new Set<string>();

  constructor(deps: ControllerDeps) {
    this.#deps = deps;
  }

  /** Empty when the user picks nothing. */
  pickFiles(imagesOnly = false): Promise<Attachments> {
    const { ports, toasts } = this.#deps;
    const { pickLocalFiles, pickFilesBatch } = ports.files;
    if (pickLocalFiles) {
      return this.#once<Attachments>('pick files', [], async () => {
        const files = await pickLocalFiles(imagesOnly);
        return files.length === 0 ? [] : this.attachFiles(files);
      });
    }
    return this.#once<Attachments>('pick files', [], () =>
      pickFilesBatch
        ? this.#attached(pickFilesBatch(imagesOnly))
        : toasts.guarded(ports.files.pickFiles(imagesOnly), []),
    );
  }

  /** Files that were dropped or pasted. */
  attachFiles(files: readonly File[]): Promise<Attachments> {
    const attaching = this.#deps.ports.files.attachFiles(files);
    return this.#attached(attaching.then(attachments => ({ attachments, total: files.length })));
  }

  /** A file that was named by its path. */
  attachPath(path: string): Promise<Attachments> {
    const { ports, toasts } = this.#deps;
    return toasts.guarded(ports.files.attachPath(path), []);
  }

  /** Attaches the file to what the user is writing to the chat on the screen. */
  async addToContext(path: string): Promise<void> {
    const { store, drafts } = this.#deps;
    const key = draftKeyOf(store.get().activeChatId);
    drafts.attach(key, await this.attachPath(path));
  }

  /** The folder is granted by being picked; null when none was picked, or it was refused. */
  pickFolder(): Promise<string | null> {
    const { ports, toasts } = this.#deps;
    return this.#once('pick folder', null, () => toasts.guarded(ports.sandbox.pickFolder(), null));
  }

  /** Hands the file to the system's program for it, and says why when that doesn't happen. */
  openFile(path: string): Promise<boolean> {
    if (isRemoteWorkspacePath(path)) return this.saveCopy(path);
    return this.#once(`open ${path}`, false, () => this.#open(path));
  }

  /** Puts the file itself on the clipboard, not its text. */
  async copyFile(path: string): Promise<boolean> {
    const { ports, toasts } = this.#deps;
    const copying = ports.files.copyFile(path).then(() => true);
    return await toasts.guarded(copying, false);
  }

  showInFolder(path: string): Promise<boolean> {
    return this.#once(`show ${path}`, false, () => this.#show(path));
  }

  /** False also when the user chooses no place. */
  saveCopy(path: string): Promise<boolean> {
    return this.#once(`save ${path}`, false, () => this.#save(path));
  }

  /** Asks where the chat shall be saved as the document that is made of it and its messages. */
  async exportChat(chatId: string, documentOf: DocumentOf): Promise<void> {
    const { store, history } = this.#deps;
    await this.#once(`export ${chatId}`, undefined, async () => {
      await history.load(chatId);
      const state = store.get();
      const chat = chatById(state, chatId);
      if (chat) await this.#saveDocument(state, chat, documentOf);
    });
  }

  /** Dialogs and programs take a while to come up: the second press of a double click does nothing. */
  async #once<Result>(what: string, nothing: Result, act: () => Promise<Result>): Promise<Result> {
    if (this.#underWay.has(what)) return nothing;
    this.#underWay.add(what);
    try {
      return await act();
    } finally {
      this.#underWay.delete(what);
    }
  }

  async #open(path: string): Promise<boolean> {
    const { ports, toasts } = this.#deps;
    const name = lastSegment(path);
    try {
      if (await ports.files.open(path)) return true;
      if (isExecutableFile(path)) toasts.toastKey('files.programNotRun', 'info', { name });
      else toasts.toastKey('files.notOpened', 'error', { name });
    } catch {
      toasts.toastKey('files.unavailable', 'error');
    }
    return false;
  }

  async #show(path: string): Promise<boolean> {
    const { ports, toasts } = this.#deps;
    try {
      await ports.files.showInFolder(path);
      return true;
    } catch {
      toasts.toastKey('files.unavailable', 'error');
      return false;
    }
  }

  async #saveDocument(
    { messages, messageErrors }: AppState,
    chat: ChatRecord,
    documentOf: DocumentOf,
  ): Promise<void> {
    const { ports, toasts, localPlace } = this.#deps;
    const feed = messages[chat.id];
    if (!feed || messageErrors[chat.id] !== undefined)
      return toasts.toastKey('chat.loadFailed', 'error');
    const { name, text } = documentOf(chat, visibleMessages(feed, chat.revertedFrom));
    const path = await toasts.guarded(ports.files.saveText(name, text), null);
    if (path === null) return;
    if (localPlace) toasts.toastKey('chats.exported', 'info', { path });
    else toasts.toastKey('chats.downloaded');
  }

  async #save(path: string): Promise<boolean> {
    const { ports, toasts, localPlace } = this.#deps;
    const saved = await toasts.guarded(ports.files.saveCopy(path), null);
    if (saved !== null && localPlace) toasts.toastKey('files.copySaved', 'info', { path: saved });
    else if (saved !== null) toasts.toastKey('files.downloading');
    return saved !== null;
  }

  /** What could be attached is kept; the user is told when that is not all. */
  async #attached(batch: Promise<PickedFiles>): Promise<Attachments> {
    const { toasts } = this.#deps;
    const { attachments, total } = await toasts.guarded(batch, { attachments: [], total: 0 });
    if (attachments.length < total) {
      toasts.toastKey('composer.attachPartial', 'error', { attached: attachments.length, total });
    }
    return attachments;
  }
}
