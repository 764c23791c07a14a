/** A folder of folders that keeps the newest, and never deletes one that somebody is using. */
import { readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { SerialQueue } from '../../../../shared/serial-queue.ts';

export const PREVIEW_CACHE_LIMIT = 200;

export class PreviewCache {
  readonly #root: string;
  readonly #users = new Map<string, number>();
  readonly #deletions = new Map<string, Promise<void>>();
  readonly #prunes = new SerialQueue();
  /** Folders in use kept the last prune from its work. */
  #isOverLimit = false;

  constructor(root: string) {
    this.#root = root;
  }

  /** The folder, there or not, stays as `use` leaves it until that has ended. */
  async withCacheEntry<T>(name: string, use: (folder: string) => Promise<T>): Promise<T> {
    const folder = join(this.#root, name);
    this.#users.set(folder, this.#usersOf(folder) + 1);
    try {
      await this.#deletions.get(folder);
      return await use(folder);
    } finally {
      const left = this.#usersOf(folder) - 1;
      if (left > 0) this.#users.set(folder, left);
      else this.#users.delete(folder);
      if (left === 0 && this.#isOverLimit) this.schedulePrune();
    }
  }

  /** What can't be deleted now is tried again by the next one. */
  schedulePrune(): void {
    this.#prunes.run('prune', () => this.#prune()).catch(() => {});
  }

  async #prune(): Promise<void> {
    this.#isOverLimit = false;
    const entries = await readdir(this.#root, { withFileTypes: true });
    if (entries.length <= PREVIEW_CACHE_LIMIT) return;
    const folders = await withAges(
      entries.filter(entry => entry.isDirectory()).map(({ name }) => join(this.#root, name)),
    );
    let excess = folders.length - PREVIEW_CACHE_LIMIT;
    const passedOver: string[] = [];
    for (const { folder } of folders.toSorted((a, b) => a.modifiedAt - b.modifiedAt)) {
      if (excess <= 0) return;
      if (this.#usersOf(folder) > 0) passedOver.push(folder);
      else if (await this.#delete(folder)) excess -= 1;
    }
    this.#isOverLimit = excess > 0;
    // Whoever left before the mark was set has scheduled nothing.
    if (this.#isOverLimit && passedOver.some(folder => this.#usersOf(folder) === 0)) {
      this.schedulePrune();
    }
  }

  async #delete(folder: string): Promise<boolean> {
    const deletion = rm(folder, { recursive: true, force: true });
    this.#deletions.set(
      folder,
      deletion.catch(() => {}),
    );
    try {
      await deletion;
      return true;
    } catch {
      return false;
    } finally {
      this.#deletions.delete(folder);
    }
  }

  #usersOf(folder: string): number {
    return this.#users.get(folder) ?? 0;
  }
}

async function withAges(folders: readonly string[]) {
  const ages = folders.map(async folder => {
    const status = await stat(folder).catch(() => null);
    return status ? [{ folder, modifiedAt: status.mtimeMs }] : [];
  });
  return (await Promise.all(ages)).flat();
}
