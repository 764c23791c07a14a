/** Brings a whole set of speech models into its folder, and checks every file of it. */
import { mkdir, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { writeFileAtomic } from '../../../../../shared/node/atomic-write.ts';
import { tolerateMissing } from '../../../../../shared/node/file-errors.ts';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import { type DownloadOptions, downloadEntry, MODEL_MODE, sha256Of } from './download-model.ts';
import { MANIFEST_FILE } from './installed-models.ts';
import {
  type ModelEntry,
  type ModelsManifest,
  manifestDigest,
  modelPath,
} from './models-manifest.ts';

/** Says by the digest of the list that every file of it was checked. */
export const VERIFIED_MARK = '.verified';

export type SyncEvent =
  /** A file that is there is being read. */
  | { readonly type: 'checking'; readonly entry: ModelEntry }
  | { readonly type: 'verified'; readonly entry: ModelEntry }
  | { readonly type: 'bytes'; readonly entry: ModelEntry; readonly bytes: number };

export interface SyncOptions extends Omit<DownloadOptions, 'onBytes'> {
  readonly manifest: ModelsManifest;
  readonly onEvent: (event: SyncEvent) => void;
  /** Removes the sets of other versions once this one is whole. */
  readonly prune?: boolean;
}

export function modelsRoot(folder: string, { version }: ModelsManifest): string {
  return join(folder, `v${version}`);
}

export async function syncModels(folder: string, options: SyncOptions): Promise<void> {
  const { manifest, signal, log, onEvent, prune = false } = options;
  const root = modelsRoot(folder, manifest);
  const mark = join(root, VERIFIED_MARK);
  for (const entry of manifest.files) {
    signal.throwIfAborted();
    const target = modelPath(root, entry);
    const found = await look(entry, target, options);
    signal.throwIfAborted();
    if (found !== 'ok') {
      await rm(mark, { force: true });
      if (found === 'bad') {
        log(`${entry.path}: differs from the manifest; downloading it again`);
        await rm(target, { force: true });
      }
      const onBytes = (bytes: number) => onEvent({ type: 'bytes', entry, bytes });
      await downloadEntry(entry, target, { ...options, onBytes }).catch(cause => {
        throw new Error(`${entry.path}: ${messageOf(cause)}`, { cause });
      });
    }
    log(`${entry.path}: verified`);
    onEvent({ type: 'verified', entry });
  }
  await mkdir(root, { recursive: true });
  const mode = MODEL_MODE;
  await writeFileAtomic(join(root, MANIFEST_FILE), JSON.stringify(manifest), { mode });
  await writeFileAtomic(mark, `${manifestDigest(manifest)}\n`, { mode });
  if (prune) await removeOtherSets(folder, manifest);
}

async function look(
  entry: ModelEntry,
  target: string,
  { signal, onEvent }: SyncOptions,
): Promise<'ok' | 'bad' | 'missing'> {
  const found = await stat(target).catch(tolerateMissing);
  if (!found?.isFile()) return 'missing';
  if (found.size !== entry.size) return 'bad';
  onEvent({ type: 'checking', entry });
  return (await sha256Of(target, signal)) === entry.sha256 ? 'ok' : 'bad';
}

async function removeOtherSets(folder: string, { version }: ModelsManifest): Promise<void> {
  for (const entry of await readdir(folder, { withFileTypes: true })) {
    const isOther = /^v\d+$/.test(entry.name) && entry.name !== `v${version}`;
    if (isOther && entry.isDirectory()) await rm(join(folder, entry.name), { recursive: true });
  }
}
