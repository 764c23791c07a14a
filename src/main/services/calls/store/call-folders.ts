/** The folders of the calls: one for each, with its audio and all that is known about it. */
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { mkdir, readdir, rm, rmdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { codeOf, tolerateMissing } from '../../../../shared/node/file-errors.ts';
import { isThere } from '../../../../shared/node/file-kinds.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';

export const AUDIO_FILE = 'audio.wav';
export const OPUS_FILE = 'audio.ogg';
export const DECODED_FILE = 'audio.decoded.wav';
export const CALL_FILE = 'call.json';
/** Begins the names of folders in which both sides of a call lie apart for a while. */
export const TRACKS_PREFIX = '.tracks-';
/** Its folder is to be deleted: all of it was removed, but for what was still busy. */
const REMOVED_FILE = '.removed';

const FOLDER_NAME = /^[0-9a-f-]{36}$/;
/** Half-written files, and copies that served one piece of work. */
const LEFTOVER_FILE =
  /^(?:.*\.\d+\.tmp|call\.json\.[0-9a-f]{24}\.tmp|.*\.me-aec\.pcm|audio\.decoded\.wav)$/s;
const PATIENT = { recursive: true, force: true, maxRetries: 3, retryDelay: 100 } as const;
/** What others say stays theirs. */
const PRIVATE = { recursive: true, mode: 0o700 } as const;

export class CallFolders {
  readonly #root: string;
  readonly #log: (line: string) => void;

  constructor(root: string, log: (line: string) => void) {
    this.#root = root;
    this.#log = log;
  }

  /** The ids of the calls that have a folder. */
  async list(): Promise<readonly string[]> {
    await mkdir(this.#root, PRIVATE);
    const entries = await readdir(this.#root, { withFileTypes: true });
    return entries
      .filter(entry => entry.isDirectory() && FOLDER_NAME.test(entry.name))
      .map(entry => entry.name);
  }

  pathOf(id: string): string {
    if (!FOLDER_NAME.test(id)) throw new Error('unknown-call');
    return join(this.#root, id);
  }

  fileOf(id: string, name: string): string {
    return join(this.pathOf(id), name);
  }

  create(id: string): string {
    const folder = this.pathOf(id);
    mkdirSync(folder, PRIVATE);
    return folder;
  }

  /** Deletes the folder, at the next start if it is still busy. Fails where neither can be. */
  async remove(id: string): Promise<void> {
    const folder = this.pathOf(id);
    const mark = join(folder, REMOVED_FILE);
    // First of all, and deleted last: half of a call must not come back after a crash.
    const isMarked = await writeFile(mark, '', { mode: 0o600 }).then(
      () => true,
      () => false,
    );
    try {
      const names = (await readdir(folder).catch(tolerateMissing)) ?? [];
      for (const name of names) if (name !== REMOVED_FILE) await rm(join(folder, name), PATIENT);
      await rm(folder, PATIENT);
    } catch (error) {
      if (!isMarked) throw error;
      this.#deleteLater(id, error);
    }
  }

  /** The same at once; what goes wrong is only logged. */
  removeNow(id: string): void {
    const folder = this.pathOf(id);
    try {
      writeFileSync(join(folder, REMOVED_FILE), '', { mode: 0o600 });
    } catch (error) {
      if (codeOf(error) === 'ENOENT') return;
      this.#log(`transcription: delete call ${id}: ${messageOf(error)}`);
    }
    try {
      for (const name of readdirSync(folder)) {
        if (name !== REMOVED_FILE) rmSync(join(folder, name), PATIENT);
      }
      rmSync(folder, PATIENT);
    } catch (error) {
      this.#deleteLater(id, error);
    }
  }

  /** Whether the call was removed earlier; then the rest of it goes now. */
  async finishRemoval(id: string): Promise<boolean> {
    // The very last step of a removal, or the first of a new call. Fails for a folder with files.
    const isEmpty = await rmdir(this.pathOf(id)).then(
      () => true,
      () => false,
    );
    if (isEmpty) return true;
    const isRemoved = await isThere(this.fileOf(id, REMOVED_FILE));
    if (isRemoved) {
      await this.remove(id).catch(error =>
        this.#log(`transcription: removed call ${id} is still busy: ${messageOf(error)}`),
      );
    }
    return isRemoved;
  }

  /** Deletes what work that was cut short has left in the folder. */
  async removeLeftovers(id: string): Promise<void> {
    const folder = this.pathOf(id);
    const names = await readdir(folder).catch(() => []);
    for (const name of names) {
      if (!name.startsWith(TRACKS_PREFIX) && !LEFTOVER_FILE.test(name)) continue;
      await rm(join(folder, name), PATIENT).catch(error =>
        this.#log(`transcription: delete ${name}: ${messageOf(error)}`),
      );
    }
  }

  #deleteLater(id: string, error: unknown): void {
    this.#log(
      `transcription: call ${id} is still busy (${messageOf(error)}); deleting it on the next start`,
    );
  }
}
