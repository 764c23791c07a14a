/** The notes that the agents of a server keep, as files of their home. */
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import {
  MEMORY_FILE_MAX,
  MEMORY_INDEX_FILE,
  memoryFileName,
} from '../../../src/domain/memory/memory-files.ts';
import { memoryIndex, memorySummary } from '../../../src/domain/memory/memory-index.ts';
import { tolerateMissing } from '../../../src/shared/node/file-errors.ts';
import { parsed } from '../answer.ts';
import { GUEST_HOME } from '../box.ts';

const FOLDER = 'memory';

const noteSchema = z.object({
  name: z.string().refine(name => memoryFileName(name) !== undefined),
});
const writtenSchema = noteSchema.extend({ text: z.string().max(MEMORY_FILE_MAX) });

export class Memory {
  readonly #folder: string;

  /** The home is that of the engine. */
  constructor(home: string) {
    this.#folder = join(home, FOLDER);
  }

  readonly operations = {
    'memory.list': async () => {
      const notes = await Promise.all(
        (await this.#names()).map(async name => {
          const { size, mtimeMs } = await stat(join(this.#folder, name));
          return { name, bytes: size, updatedAt: mtimeMs };
        }),
      );
      return notes.sort((one, other) => other.updatedAt - one.updatedAt);
    },

    'memory.read': async (payload: unknown) => ({
      text: await this.#read(parsed(noteSchema, payload).name),
    }),

    'memory.write': async (payload: unknown) => {
      const { name, text } = parsed(writtenSchema, payload);
      const file = join(this.#folder, name);
      await mkdir(this.#folder, { recursive: true });
      await (text.trim() === '' ? rm(file, { force: true }) : writeFile(file, text));
      return { written: true };
    },

    'memory.index': async () => {
      const topics = await Promise.all(
        (await this.#names()).map(async name => ({
          name,
          summary: memorySummary(await this.#read(name)),
        })),
      );
      return { path: `${GUEST_HOME}/${FOLDER}`, index: memoryIndex(topics, false) };
    },
  };

  async #read(name: string): Promise<string> {
    return (await readFile(join(this.#folder, name), 'utf8').catch(tolerateMissing)) ?? '';
  }

  async #names(): Promise<readonly string[]> {
    const names = (await readdir(this.#folder).catch(tolerateMissing)) ?? [];
    return names.filter(name => memoryFileName(name) && name !== MEMORY_INDEX_FILE);
  }
}
