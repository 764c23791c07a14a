/**
 * The notes that agents keep from task to task, and what the user wants every agent to know. Agents
 * write their notes themselves, at any time: so each file is looked at before it is read.
 */
import { hash } from 'node:crypto';
import { realpathSync } from 'node:fs';
import { lstat, mkdir, readdir, realpath, rm } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import {
  GLOBAL_INSTRUCTIONS_MAX,
  MEMORY_DIR,
  MEMORY_FILE_MAX,
  MEMORY_INDEX_FILE,
  type MemoryFile,
  memoryFileName,
  PROJECT_MEMORY_DIR,
} from '../../../domain/memory/memory-files.ts';
import { memoryIndex, memorySummary } from '../../../domain/memory/memory-index.ts';
import { codeOf, tolerateMissing } from '../../../shared/node/file-errors.ts';
import { replaceTextFile } from '../../../shared/node/replace-text-file.ts';
import { cutText } from '../../../shared/plain-text.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { openInside, readInside, readStart } from '../files/guarded-open.ts';
import { canonicalPath, pathCaseKey } from '../files/paths.ts';

const GLOBAL_INSTRUCTIONS_FILE = 'AGENTS.md';
const MEMORY_FILES_MAX = 8;
const MEMORY_INDEX_FILES_MAX = 64;
/** Four for each character. */
const FILE_BYTES_MAX = 128_000;
const PREFIX_BYTES = 1024;

/** The folder of a project, or null for the notes of all tasks. */
export type MemoryScope = string | null;

export class MemoryService {
  readonly #root: string;
  readonly #log: (line: string) => void;
  readonly #queue = new SerialQueue();

  constructor(profile: string, log: (line: string) => void = () => {}) {
    this.#root = realOr(resolve(profile));
    this.#log = log;
  }

  /** Creates nothing. */
  directory(scope: MemoryScope): string {
    if (scope === null) return join(this.#root, MEMORY_DIR);
    const project = pathCaseKey(canonicalPath(scope).replace(/[\\/]+$/, ''));
    return join(this.#root, PROJECT_MEMORY_DIR, hash('sha256', project));
  }

  /** Gives the folder; it is the agent's to write in, so it must lead nowhere else. */
  async prepare(scope: MemoryScope): Promise<string> {
    await mkdir(this.#root, { recursive: true });
    const folder = this.directory(scope);
    if (scope !== null) await ownFolder(join(this.#root, PROJECT_MEMORY_DIR));
    await ownFolder(folder);
    return folder;
  }

  /** For agents: empty when there are none. */
  async instructions(): Promise<string> {
    const bytes = await this.#read(this.#instructionsFile, this.#root);
    return cutText(bytes?.toString() ?? '', GLOBAL_INSTRUCTIONS_MAX);
  }

  /** For an editor. Null: there is a text that can't be shown whole, and so must not be replaced. */
  async readInstructions(): Promise<string | null> {
    const text = await this.#readWhole(this.#instructionsFile, this.#root);
    return text !== null && text.length > GLOBAL_INSTRUCTIONS_MAX ? null : text;
  }

  async saveInstructions(text: string): Promise<void> {
    if (text.length > GLOBAL_INSTRUCTIONS_MAX) throw new Error('global-instructions-too-long');
    const file = this.#instructionsFile;
    await this.#queue.run(file, async () => {
      await mkdir(this.#root, { recursive: true });
      if (text.trim() === '') await rm(file, { force: true });
      else await replaceTextFile(file, text);
    });
  }

  /** The newest first. */
  async files(scope: MemoryScope): Promise<readonly MemoryFile[]> {
    const topics = await topicsIn(await this.prepare(scope));
    return topics.toSorted((one, other) => other.updatedAt - one.updatedAt);
  }

  /** Empty when there is no such topic; null as for the instructions. */
  async read(name: string, scope: MemoryScope): Promise<string | null> {
    const folder = await this.prepare(scope);
    return this.#readWhole(await fileInside(folder, name), folder);
  }

  /** A blank text removes the topic. */
  async write(name: string, text: string, scope: MemoryScope): Promise<void> {
    if (text.length > MEMORY_FILE_MAX) throw new Error('memory-file-too-large');
    await this.#queue.run(this.directory(scope), async () => {
      const folder = await this.prepare(scope);
      const file = await fileInside(folder, name);
      if (text.trim() === '') await rm(file, { force: true });
      else {
        const topics = await topicsIn(folder);
        const isKnown = topics.some(topic => memoryFileName(topic.name) === memoryFileName(name));
        if (!isKnown && topics.length >= MEMORY_FILES_MAX) {
          throw new Error('memory-files-limit-reached');
        }
        await replaceTextFile(file, text);
      }
      await this.#rebuildIndex(folder).catch(error => this.#logFailure(error));
    });
  }

  /** As it is now: agents have written since it was last made. */
  index(scope: MemoryScope): Promise<string> {
    return this.#queue.run(this.directory(scope), async () =>
      this.#rebuildIndex(await this.prepare(scope)),
    );
  }

  async #rebuildIndex(folder: string): Promise<string> {
    const names = (await topicsIn(folder)).map(({ name }) => name);
    const indexed = names.toSorted((a, b) => a.localeCompare(b)).slice(0, MEMORY_INDEX_FILES_MAX);
    const topics = await Promise.all(
      indexed.map(async name => ({
        name,
        summary: memorySummary(await beginningOf(join(folder, name), folder)),
      })),
    );
    const index = memoryIndex(topics, names.length > MEMORY_INDEX_FILES_MAX);
    await replaceTextFile(join(folder, MEMORY_INDEX_FILE), index).catch(error =>
      this.#logFailure(error),
    );
    return index;
  }

  async #readWhole(file: string, folder: string): Promise<string | null> {
    const status = await lstat(file).catch(tolerateMissing);
    if (!status) return '';
    if (!status.isFile() || status.nlink > 1) return null;
    return (await this.#read(file, folder))?.toString() ?? null;
  }

  #read(file: string, folder: string): Promise<Buffer | null> {
    return readInside(file, [folder], FILE_BYTES_MAX);
  }

  get #instructionsFile(): string {
    return join(this.#root, GLOBAL_INSTRUCTIONS_FILE);
  }

  #logFailure(error: unknown): void {
    this.#log(`memory: index refresh failed (${codeOf(error) ?? 'unknown error'})`);
  }
}

async function ownFolder(folder: string): Promise<void> {
  await mkdir(folder).catch(error => {
    if (codeOf(error) !== 'EEXIST') throw error;
  });
  const isFolder = (await lstat(folder)).isDirectory();
  if (!isFolder || (await realpath(folder)) !== folder) throw new Error('memory-folder-unsafe');
}

/** Where the topic is, or will be: people and agents spell names as they like. */
async function fileInside(folder: string, name: string): Promise<string> {
  const own = memoryFileName(name);
  if (own === undefined) throw new Error('memory-file-name-invalid');
  const names = (await readdir(folder)).toSorted((one, other) => (one < other ? -1 : 1));
  const exact = names.find(entry => entry === name.trim());
  return join(folder, exact ?? names.find(entry => entry.toLowerCase() === own) ?? own);
}

async function topicsIn(folder: string): Promise<readonly MemoryFile[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const names = entries
    .filter(entry => entry.isFile() && memoryFileName(entry.name) !== undefined)
    .map(({ name }) => name);
  const files = await Promise.all(
    names.map(async name => {
      const status = await lstat(join(folder, name)).catch(tolerateMissing);
      if (!status?.isFile() || status.nlink > 1) return [];
      return { name, bytes: status.size, updatedAt: status.mtimeMs };
    }),
  );
  return files.flat();
}

async function beginningOf(file: string, folder: string): Promise<string> {
  const { opened } = await openInside(file, [folder], FILE_BYTES_MAX);
  if (!opened) return '';
  await using handle = opened.handle;
  if (opened.stat.nlink > 1n) return '';
  return (await readStart(handle, PREFIX_BYTES)).toString();
}

function realOr(path: string): string {
  try {
    return realpathSync(path);
  } catch {
    return path;
  }
}
