/** The downloaded speech models, as the worker finds them. */
import { hash } from 'node:crypto';
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { TranscriptionError } from '../../../../../domain/calls/transcription-errors.ts';
import {
  checkManifest,
  type ModelEntry,
  type ModelsManifest,
  modelPath,
} from './models-manifest.ts';

/** Every set carries its own list, so that whoever has the folder needs nothing else. */
export const MANIFEST_FILE = '.manifest.json';

export class InstalledModels {
  readonly #root: string;
  readonly #manifest: ModelsManifest;

  /** `root` is the folder of the set. */
  constructor(root: string) {
    this.#root = root;
    this.#manifest = readManifest(root);
  }

  file(role: string): string {
    return modelPath(this.#root, this.#entry(role));
  }

  /** The file only if it is what was downloaded. */
  checkedFile(role: string): string {
    const file = this.file(role);
    try {
      const digest = hash('sha256', readFileSync(file));
      if (digest === this.#entry(role).sha256) return file;
    } catch (cause) {
      missing(cause);
    }
    return missing();
  }

  /** The paths of the files that aren't there. */
  missing(): string[] {
    const { files } = this.#manifest;
    return files.filter(file => !existsSync(modelPath(this.#root, file))).map(({ path }) => path);
  }

  #entry(role: string): ModelEntry {
    const entry = this.#manifest.files.find(file => file.role === role);
    if (!entry) throw new Error(`transcription-model-role-missing: ${role}`);
    return entry;
  }
}

function readManifest(root: string): ModelsManifest {
  try {
    return checkManifest(JSON.parse(readFileSync(join(root, MANIFEST_FILE), 'utf8')));
  } catch (cause) {
    return missing(cause);
  }
}

function missing(cause?: unknown): never {
  throw new Error('models-missing' satisfies TranscriptionError, { cause });
}
