/** Takes a chat back to before one of the user's requests, once the user has seen what that does. */
import { lastSegment } from '../../domain/files/file-names.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { chatById } from './stored-chats.ts';

type UndoDeps = Pick<ControllerDeps, 'store' | 'ports' | 'toasts' | 'drafts' | 'patchUi'>;

export class RequestUndo {
  readonly #core: UndoDeps;

  constructor(core: UndoDeps) {
    this.#core = core;
  }

  /** Opens the dialog, which fills as soon as the files have been looked at. */
  async ask(chatId: string, messageId: string): Promise<void> {
    const { store, ports, toasts, patchUi } = this.#core;
    const asked = { chatId, messageId, preview: null };
    patchUi({ undo: asked });
    const isStillAsked = () => store.get().ui.undo === asked;
    try {
      const preview = await ports.agent.revertPreview(chatId, messageId);
      if (isStillAsked()) patchUi({ undo: { ...asked, preview } });
    } catch (error) {
      if (isStillAsked()) patchUi({ undo: null });
      toasts.report(error);
    }
  }

  cancel(): void {
    this.#core.patchUi({ undo: null });
  }

  /** The words of the request are in the composer again, unless the user has written others. */
  async confirm(): Promise<void> {
    const { store, ports, drafts, patchUi } = this.#core;
    const { undo } = store.get().ui;
    if (!undo) return;
    const { chatId, messageId } = undo;
    patchUi({ undo: null, undoing: messageId });
    const text = this.#textOf(chatId, messageId);
    const isDone = await this.#done(ports.agent.revert(chatId, messageId));
    if (store.get().ui.undoing === messageId) patchUi({ undoing: null });
    if (!isDone) return;
    if (text !== '' && drafts.get(chatId).text === '') drafts.set(chatId, { text });
  }

  async redo(chatId: string): Promise<void> {
    const { store, ports, drafts } = this.#core;
    const text = this.#textOf(chatId, chatById(store.get(), chatId)?.revertedFrom);
    if (!(await this.#done(ports.agent.unrevert(chatId)))) return;
    if (text !== '' && drafts.get(chatId).text === text) drafts.set(chatId, { text: '' });
  }

  /** Tells of files that were left as they are: the rest is done. */
  async #done(work: Promise<readonly string[]>): Promise<boolean> {
    const { toasts } = this.#core;
    const left = await toasts.guarded(work, null);
    if (left && left.length > 0) toasts.toastKey('undo.left', 'error', { files: namesOf(left) });
    return left !== null;
  }

  #textOf(chatId: string, messageId: string | null | undefined): string {
    const messages = this.#core.store.get().messages[chatId] ?? [];
    const message = messages.find(({ id }) => id === messageId);
    return message?.role === 'user' ? message.text : '';
  }
}

const NAMED = 3;

function namesOf(paths: readonly string[]): string {
  const names = paths.slice(0, NAMED).map(lastSegment);
  return names.join(', ') + (paths.length > NAMED ? '…' : '');
}
