/**
 * Keeps the integrity labels on disk as they should be. A label that lets the sandbox write to a folder
 * outlives the application: the record knows each that may still be there, until it is taken off.
 */
import { win32 } from 'node:path';
import { z } from 'zod';
import type { defaultExec } from '../default-launch.ts';
import type { ExecResult, Mount } from '../sandbox-driver.ts';
import { assertWindowsPath } from '../windows-grants.ts';
import { complaintOf } from './helper-program.ts';
import type { WindowsFiles } from './windows-files.ts';

/** Windows hands a label down to all that is in the folder. */
const WINDOWS_LABEL_TIMEOUT_MS = 600_000;
const OWNER_HINT =
  ' (only the owner of a folder can change its integrity label: grant it read-only, or take ownership of it)';

export type LabelEntry = Pick<Mount, 'mode'> & { readonly path: string };

interface LabelsRecord {
  /** Folders that have, or may have, the label that lets the sandbox write. */
  readonly paths: readonly string[];
  /** Folders whose own files are kept from the sandbox. */
  readonly sealed: readonly string[];
  /** Those of `paths` whose label was being written. */
  readonly pending?: readonly string[];
}

export interface LabelKeeper {
  /** Where the record lies. */
  readonly file: string;
  /** Folders with the application's own data, to be sealed. */
  readonly dataDirs: readonly string[];
  readonly helper: () => Promise<string>;
  readonly exec: typeof defaultExec;
  readonly files: WindowsFiles;
  readonly log: (line: string) => void;
}

const folderList = z.array(z.string().transform(path => assertWindowsPath(path, 'recorded label')));
const recordSchema = z
  .object({ paths: folderList, sealed: folderList.default([]), pending: folderList.default([]) })
  .refine(({ paths, pending }) => pending.every(folder => new FolderSet(paths).has(folder)));

/** The folders that the sandbox may write to, each once. */
function labelPlan(entries: readonly LabelEntry[]): readonly string[] {
  const folders = entries.map(({ path, mode }) => ({
    path: assertWindowsPath(path, 'grant'),
    mode,
  }));
  return [...new FolderSet(folders.filter(({ mode }) => mode === 'rw').map(({ path }) => path))];
}

async function readLabels({
  file,
  files,
}: Pick<LabelKeeper, 'file' | 'files'>): Promise<LabelsRecord> {
  try {
    const text = await files.read(file);
    return text === null ? { paths: [], sealed: [] } : recordSchema.parse(JSON.parse(text));
  } catch (cause) {
    // Without it nobody knows which folders are still writable: nothing may be added to them.
    throw new Error('process-sandbox-labels-unreadable', { cause });
  }
}

/** Labels the wanted folders, those of `renewed` again, and takes off what is wanted no longer. */
export async function applyLabels(
  keeper: LabelKeeper,
  entries: readonly LabelEntry[],
  renewed: readonly string[] = [],
): Promise<void> {
  const helper = await keeper.helper();
  const wanted = labelPlan(entries);
  const pass = new LabelPass(keeper, helper, await readLabels(keeper));
  await pass.seal();
  const labelled = await pass.label(wanted, new FolderSet(renewed));
  await pass.unlabelOthers(labelled);
}

/** The record on disk is never behind the labels: a crash at any moment leaves none that it doesn't know. */
class LabelPass {
  readonly #keeper: LabelKeeper;
  readonly #helper: string;
  readonly #tracked: FolderSet;
  readonly #sealed: FolderSet;
  readonly #pending: FolderSet;

  constructor(keeper: LabelKeeper, helper: string, record: LabelsRecord) {
    this.#keeper = keeper;
    this.#helper = helper;
    this.#tracked = new FolderSet(record.paths);
    this.#sealed = new FolderSet(record.sealed);
    this.#pending = new FolderSet(record.pending);
  }

  async seal(): Promise<void> {
    for (const folder of this.#keeper.dataDirs) {
      if (this.#sealed.has(folder)) continue;
      const result = await this.#call('seal', folder);
      if (result.code !== 0) {
        throw new Error(`cannot protect the app data in ${folder}: ${complaintOf(result)}`);
      }
      this.#sealed.add(folder);
      await this.#write();
    }
  }

  /** Gives the folders that have their label now: a missing one gets none. */
  async label(wanted: readonly string[], renewed: FolderSet): Promise<FolderSet> {
    const labelled = new FolderSet();
    for (const folder of wanted) {
      const isKnown = this.#tracked.has(folder) && !this.#pending.has(folder);
      if (!isKnown || renewed.has(folder)) {
        if (!(await this.#keeper.files.exists(folder))) {
          this.#keeper.log(`process sandbox: granted folder ${folder} does not exist; skipped`);
          continue;
        }
        await this.#labelOne(folder);
      }
      labelled.add(folder);
    }
    return labelled;
  }

  async unlabelOthers(labelled: FolderSet): Promise<void> {
    const { files, log } = this.#keeper;
    const kept = new FolderSet([...labelled]);
    for (const folder of this.#tracked) {
      if (labelled.has(folder)) continue;
      if (await files.exists(folder)) {
        const result = await this.#call('unlabel', folder);
        if (result.code === 0) continue;
        log(`process sandbox: unlabel of ${folder} failed, will retry: ${complaintOf(result)}`);
      } else if (await files.exists(win32.parse(folder).root)) {
        continue;
      }
      // Also when its whole drive is away: the label comes back with it.
      kept.add(folder);
    }
    await this.#write(kept);
  }

  async #labelOne(folder: string): Promise<void> {
    this.#tracked.add(folder);
    this.#pending.add(folder);
    await this.#write();
    const result = await this.#call('label', folder);
    if (result.code !== 0) throw new Error(`cannot label ${folder}: ${refusalOf(result)}`);
    this.#pending.delete(folder);
    await this.#write();
  }

  #call(verb: 'seal' | 'label' | 'unlabel', folder: string): Promise<ExecResult> {
    const options = { timeoutMs: WINDOWS_LABEL_TIMEOUT_MS };
    return this.#keeper.exec([this.#helper, verb, folder], options);
  }

  #write(folders: FolderSet = this.#tracked): Promise<void> {
    const paths = [...folders];
    const pending = paths.filter(folder => this.#pending.has(folder));
    const record: LabelsRecord = {
      paths,
      sealed: [...this.#sealed],
      ...(pending.length > 0 && { pending }),
    };
    return this.#keeper.files.writePrivate(this.#keeper.file, JSON.stringify(record));
  }
}

function refusalOf(result: ExecResult): string {
  const isDenied = /error 5(?![0-9a-z])/i.test(result.stderr);
  return `${complaintOf(result)}${isDenied ? OWNER_HINT : ''}`;
}

/** Folders in their order, each once whatever its letter case. */
class FolderSet {
  readonly #folders = new Map<string, string>();

  constructor(folders: readonly string[] = []) {
    for (const folder of folders) this.add(folder);
  }

  add(folder: string): void {
    if (!this.has(folder)) this.#folders.set(folder.toLowerCase(), folder);
  }

  delete(folder: string): void {
    this.#folders.delete(folder.toLowerCase());
  }

  has(folder: string): boolean {
    return this.#folders.has(folder.toLowerCase());
  }

  [Symbol.iterator](): Iterator<string> {
    return this.#folders.values();
  }
}
