/** The folders that agents may be given, and how one of them is taken back. */
import { isSameOrInside } from '../../domain/chats/chat-rules.ts';
import { VerdalError } from '../../domain/ports/port-errors.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';

interface FolderGrantsDeps
  extends Pick<ControllerDeps, 'store' | 'ports' | 'toasts' | 'flushSettings'> {
  reloadSettings(): Promise<void>;
  reloadChats(): Promise<void>;
  disposed(): boolean;
}

export class FolderGrants {
  readonly #core: FolderGrantsDeps;

  constructor(core: FolderGrantsDeps) {
    this.#core = core;
  }

  /** False when it was not granted. Whether it was taken back may stay unknown. */
  async revokeFolder(path: string): Promise<boolean> {
    this.#expectActive();
    // The main process takes the folder out of the newest settings.
    await this.#core.flushSettings();
    this.#expectActive();
    const revoked = await this.#core.ports.folders.revoke(path);
    await this.#forget(path);
    return revoked;
  }

  /** Settles a revocation whose answer was lost. */
  async reconcileFolderRevocation(path: string): Promise<boolean> {
    this.#expectActive();
    const granted = await this.#core.ports.folders.list();
    if (granted.includes(path)) return false;
    await this.#forget(path);
    return true;
  }

  /** The main process has taken the folder out of all that it keeps; the draft is the window's. */
  async #forget(revoked: string): Promise<void> {
    this.#expectActive();
    const { store, toasts, reloadSettings, reloadChats } = this.#core;
    store.patch(({ draftSettings }) => ({
      draftSettings: {
        ...draftSettings,
        folders: draftSettings.folders.filter(({ path }) => !isSameOrInside(path, revoked)),
      },
    }));
    await toasts.guarded(Promise.all([reloadSettings(), reloadChats()]), undefined);
  }

  #expectActive(): void {
    if (this.#core.disposed()) throw new VerdalError('operation-cancelled');
  }
}
