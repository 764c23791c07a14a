/** The list of a whole set of speech models: where each file comes from, and how it is known. */
import { hash } from 'node:crypto';
import { join } from 'node:path';
import { isIntegerWithin, isRecord } from '../../../../../shared/unknown-values.ts';

export interface ModelEntry {
  /** What the file is for. */
  readonly role: string;
  /** Below the folder of the set, with "/" between its parts. */
  readonly path: string;
  readonly url: string;
  readonly size: number;
  readonly sha256: string;
}

export interface ModelsManifest {
  /** A set with another number is downloaded beside the old one, and then takes its place. */
  readonly version: number;
  readonly note?: string;
  readonly files: readonly ModelEntry[];
}

/** Answers the manifest itself, or throws what is wrong with it. */
export function checkManifest(value: unknown): ModelsManifest {
  if (!isManifest(value)) throw new Error('invalid-manifest');
  for (const file of value.files) {
    const { path, url, size, sha256 }: Record<string, unknown> = isRecord(file) ? file : {};
    const refuse = (what: string): never => {
      throw new Error(`invalid-manifest-${what}: ${path}`);
    };
    if (typeof path !== 'string' || !isSafePath(path)) refuse('path');
    if (typeof url !== 'string' || !url.startsWith('https://')) refuse('url');
    if (!isIntegerWithin(size, 1, Number.MAX_SAFE_INTEGER)) refuse('size');
    if (typeof sha256 !== 'string' || !/^[0-9a-f]{64}$/.test(sha256)) refuse('sha256');
  }
  return value;
}

/** The set's own digest: any change of its list gives another one. */
export function manifestDigest(manifest: ModelsManifest): string {
  return hash('sha256', JSON.stringify(manifest));
}

export function modelPath(root: string, { path }: Pick<ModelEntry, 'path'>): string {
  return join(root, ...path.split('/'));
}

function isManifest(value: unknown): value is ModelsManifest {
  return (
    isRecord(value) &&
    isIntegerWithin(value.version, 1, Number.MAX_SAFE_INTEGER) &&
    Array.isArray(value.files)
  );
}

/** Nothing outside of the set's folder, and nothing hidden. */
function isSafePath(path: string): boolean {
  return path.split('/').every(part => /^[^.\\\0][^\\\0]*$/.test(part));
}
