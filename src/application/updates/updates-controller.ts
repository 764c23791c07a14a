/** What the user can do about newer versions. An installation never interrupts a task at work. */
import { isBusy, isListed } from '../../domain/chats/chat-rules.ts';
import type { UpdateChannel, UpdateState } from '../../domain/updates/update-state.ts';
import type { AppState } from '../app/app-state.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { UiState, UpdateInstall } from '../app/ui-state.ts';
import { openExternalUrl } from '../ports/external-links.ts';

type UpdatesDeps = Pick<ControllerDeps, 'store' | 'ports' | 'toasts' | 'shell' | 'patchUi'>;

export class UpdatesController {
  readonly #core: UpdatesDeps;
  #stopWaiting: (() => void) | undefined;

  constructor(core: UpdatesDeps) {
    this.#core = core;
  }

  async checkForUpdates(): Promise<void> {
    const { ports, toasts, patchUi } = this.#core;
    if (this.#ui.updateCheck === 'checking') return;
    patchUi({ updateCheck: 'checking' });
    try {
      const { kind, ...found } = await ports.updates.check();
      const isAutomatic = kind === 'available' || kind === 'latest';
      patchUi({
        updateAvailable: kind === 'available' && 'version' in found ? found.version : null,
        updateCheck: kind === 'available' ? 'idle' : kind === 'latest' ? 'latest' : 'off',
        updateAutomatic: isAutomatic,
        ...(kind === 'manual' && 'url' in found && { updateManual: found }),
        ...(kind === 'off' && { updateManual: null }),
      });
    } catch (error) {
      patchUi({ updateCheck: 'idle' });
      toasts.report(error);
    }
  }

  /** Waits for the tasks at work, until the user thinks better of it. */
  async installUpdate(): Promise<void> {
    const { ports, toasts, patchUi } = this.#core;
    if (this.#ui.updateInstall || this.#ui.updateQueued) return;
    if (this.#isAnyWorking() && !(await this.#tasksEnded())) return;
    if (this.#ui.updateInstall) return;
    patchUi({ updateInstall: { phase: 'preparing', progress: null } });
    try {
      // Otherwise the application is on its way to the installer.
      if (!(await ports.updates.install())) patchUi({ updateInstall: null });
    } catch (error) {
      patchUi({ updateInstall: null });
      toasts.report(error);
    }
  }

  cancelQueuedUpdate(): void {
    this.#stopWaiting?.();
  }

  onUpdateNotice(state: UpdateState): void {
    const { version, downloaded, installing, progress, manual, channel } = state;
    const known = this.#ui.updateAutomatic;
    this.#core.patchUi({
      updateAvailable: version,
      updateManual: manual,
      updateInstall: installPhase(state, this.#ui.updateInstall),
      updateProgress: version !== null && !downloaded && !installing ? progress : null,
      updateAutomatic: state.automatic ?? (manual ? false : version !== null ? true : known),
      ...(channel && { updateChannel: channel }),
    });
  }

  /** Shown at once; what the new channel offers arrives later. */
  async setUpdateChannel(channel: UpdateChannel): Promise<void> {
    const { ports, toasts, patchUi } = this.#core;
    const { updateChannel, updateAvailable, updateManual, updateCheck, updateInstall } = this.#ui;
    if (channel === updateChannel || updateInstall) return;
    patchUi({
      updateChannel: channel,
      updateAvailable: null,
      updateManual: null,
      updateCheck: 'idle',
    });
    try {
      await ports.updates.setChannel(channel);
    } catch (error) {
      if (this.#ui.updateChannel === channel) {
        patchUi({ updateChannel, updateAvailable, updateManual, updateCheck });
      }
      toasts.report(error);
    }
  }

  async downloadUpdate(): Promise<void> {
    const { updateManual } = this.#ui;
    if (updateManual) await openExternalUrl(this.#core, updateManual.url);
  }

  dispose(): void {
    this.cancelQueuedUpdate();
  }

  get #ui(): UiState {
    return this.#core.store.get().ui;
  }

  /** False when the user no longer wants to wait for it. */
  async #tasksEnded(): Promise<boolean> {
    const { store, patchUi } = this.#core;
    patchUi({ updateQueued: true });
    const { promise, resolve } = Promise.withResolvers<boolean>();
    const unsubscribe = store.subscribe(() => this.#isAnyWorking() || resolve(true));
    this.#stopWaiting = () => resolve(false);
    const ended = await promise;
    unsubscribe();
    this.#stopWaiting = undefined;
    // Another task may have begun by now.
    if (ended && this.#isAnyWorking()) return this.#tasksEnded();
    patchUi({ updateQueued: false });
    return ended;
  }

  #isAnyWorking(): boolean {
    return isAnyChatWorking(this.#core.store.getAuthoritative());
  }
}

/** What is only expected to run, because the user has just sent it, doesn't count. */
function isAnyChatWorking({ chats }: Pick<AppState, 'chats'>): boolean {
  return chats.some(chat => isListed(chat) && isBusy(chat.status));
}

function installPhase(state: UpdateState, shown: UpdateInstall | null): UpdateInstall | null {
  const { installing, downloaded, progress } = state;
  // Whoever asked for it has no answer yet.
  if (!installing) return shown?.phase === 'preparing' ? shown : null;
  if (downloaded) return { phase: 'installing', progress: null };
  return { phase: 'downloading', progress };
}
