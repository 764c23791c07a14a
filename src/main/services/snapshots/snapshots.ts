/**
 * How the folders of the chats were before each request. Every chat has a store of its own for each
 * folder, and nothing is ever written into a folder by looking at it. The worker does one operation
 * after another, so that none of them meets a store half-way.
 */
import { hash } from 'node:crypto';
import { rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type {
  FolderSnapshot,
  RecordedFolder,
  SnapshotChange,
  SnapshotFolder,
} from '../../../domain/git/folder-snapshots.ts';
import { pathCaseKey } from '../files/paths.ts';
import { gitOperations } from '../git-worker/git-worker.ts';
import type { FolderRestore } from './folder-restoring.ts';
import type { SnapshotLimits } from './snapshot-limits.ts';
import type { SnapshotReply } from './snapshot-reply.ts';
import type { KeptChanges } from './snapshot-store.ts';

const SNAPSHOT_LIMITS = {
  fileBytes: 10 * 1024 * 1024,
  files: 20_000,
  bytes: 4 * 1024 * 1024 * 1024,
};

export interface SnapshotsOptions {
  /** Holds the stores of every chat. */
  readonly root: string;
  /** The application's own data, which no snapshot holds. */
  readonly ownFolders: readonly string[];
  readonly log: (line: string) => void;
  readonly limits?: Partial<typeof SNAPSHOT_LIMITS>;
}

/** Files that go from one recorded state to another, all in one folder. */
export type FileMove = Omit<FolderRestore, 'gitdir'>;

export class Snapshots {
  readonly #root: string;
  readonly #log: (line: string) => void;
  readonly #limits: SnapshotLimits;

  constructor({ root, ownFolders, log, limits }: SnapshotsOptions) {
    this.#root = root;
    this.#log = log;
    this.#limits = { ...SNAPSHOT_LIMITS, ...limits, ownFolders };
  }

  /** Starts the thread, so that the first snapshot needn't wait for it. */
  async prepare(): Promise<void> {
    await this.#operations.snapshotPrepare();
  }

  /** A folder that can't be recorded is told with the reason. The folders are real paths. */
  async take(chatId: string, folders: readonly string[]): Promise<FolderSnapshot> {
    const recorded: SnapshotFolder[] = [];
    for (const folder of folders) {
      const gitdir = this.gitdir(chatId, folder);
      recorded.push(this.#noted(await this.#operations.snapshotTake(gitdir, folder, this.#limits)));
    }
    return { at: Date.now(), folders: recorded };
  }

  /** What has changed since, folder after folder. */
  async changes(chatId: string, snapshot: FolderSnapshot): Promise<readonly SnapshotChange[]> {
    const changes: SnapshotChange[] = [];
    for (const folder of recordedFolders(snapshot)) {
      const gitdir = this.gitdir(chatId, folder.folder);
      const reply = await this.#operations.snapshotChanges(gitdir, folder, this.#limits);
      changes.push(...this.#noted(reply));
    }
    return changes;
  }

  /** The same for one folder, and keeps all that has changed, so that it can be replaced. */
  async keepChanges(chatId: string, folder: RecordedFolder): Promise<KeptChanges> {
    const gitdir = this.gitdir(chatId, folder.folder);
    return this.#noted(await this.#operations.snapshotKeepChanges(gitdir, folder, this.#limits));
  }

  /** A file as the snapshot has it; null when it doesn't. */
  async before(
    chatId: string,
    snapshot: FolderSnapshot,
    folder: string,
    file: string,
  ): Promise<Uint8Array | null> {
    const place = resolve(folder);
    const recorded = recordedFolders(snapshot).find(({ folder }) => folder === place);
    if (!recorded) return null;
    const gitdir = this.gitdir(chatId, place);
    return this.#noted(await this.#operations.snapshotBefore(gitdir, place, recorded.commit, file));
  }

  /** Gives the whole paths of the files that stay as they are. */
  async restore(chatId: string, moves: readonly FileMove[]): Promise<readonly string[]> {
    const restores = moves.map(move => ({ ...move, gitdir: this.gitdir(chatId, move.folder) }));
    return this.#noted(await this.#operations.snapshotRestore(restores, this.#limits.fileBytes));
  }

  async forget(chatId: string): Promise<void> {
    await rm(join(this.#root, chatId), { recursive: true, force: true, maxRetries: 3 });
  }

  gitdir(chatId: string, folder: string): string {
    const key = hash('sha256', pathCaseKey(resolve(folder)));
    return join(this.#root, chatId, key.slice(0, 16));
  }

  get #operations() {
    return gitOperations().operations;
  }

  #noted<Value>({ value, notes }: SnapshotReply<Value>): Value {
    for (const note of notes) this.#log(note);
    return value;
  }
}

export function recordedFolders({ folders }: FolderSnapshot): readonly RecordedFolder[] {
  return folders.filter(folder => folder.commit !== null);
}
