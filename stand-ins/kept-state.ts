/** What a stand-in still knows when it starts anew. */
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname } from 'node:path';
import type { z } from 'zod';
import { writeFileAtomicSync } from '../src/shared/node/atomic-write.ts';
import { codeOf } from '../src/shared/node/file-errors.ts';
import { messageOf } from '../src/shared/unknown-values.ts';

export class KeptState<T> {
  /** Changes last once they are saved. */
  readonly value: T;
  readonly #file: string | null;

  /** Without a file nothing outlives the process. */
  constructor(file: string | null, schema: z.ZodType<T>, initial: T) {
    this.#file = file;
    this.value = (file ? read(file, schema) : null) ?? initial;
  }

  save(): void {
    if (!this.#file) return;
    mkdirSync(dirname(this.#file), { recursive: true, mode: 0o700 });
    writeFileAtomicSync(this.#file, JSON.stringify(this.value, null, 2));
  }
}

function read<T>(file: string, schema: z.ZodType<T>): T | null {
  try {
    return schema.parse(JSON.parse(readFileSync(file, 'utf8')));
  } catch (error) {
    if (codeOf(error) !== 'ENOENT') {
      console.warn(`A stand-in starts anew, ${file} is unreadable: ${messageOf(error)}`);
    }
    return null;
  }
}
