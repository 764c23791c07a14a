/** What the window remembers from setting up tasks, to offer it for the next one. */
import type { ControllerDeps } from '../app/controller-deps.ts';

const RECENT_FOLDERS_MAX = 8;

type TaskSetupDeps = Pick<ControllerDeps, 'store' | 'patchSettings'>;

export class TaskSetup {
  readonly #core: TaskSetupDeps;

  constructor(core: TaskSetupDeps) {
    this.#core = core;
  }

  rememberRecentFolder(path: string): void {
    const recentFolders = [path, ...this.#recentWithout(path)].slice(0, RECENT_FOLDERS_MAX);
    this.#core.patchSettings({ recentFolders });
  }

  removeRecentFolder(path: string): void {
    this.#core.patchSettings({ recentFolders: this.#recentWithout(path) });
  }

  #recentWithout(path: string): readonly string[] {
    return this.#core.store.get().settings.recentFolders.filter(recent => recent !== path);
  }
}
