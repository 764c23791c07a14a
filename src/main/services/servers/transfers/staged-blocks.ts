/** Contents of copied folders, each once under its digest, until nobody needs them any more. */
import { hash } from 'node:crypto';
import { constants } from 'node:fs';
import { mkdir, open, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  TRANSFER_BLOCK_BYTES_MAX,
  transferDigestSchema,
} from '../../../../domain/servers/transfer-manifest.ts';
import { writeFileAtomic } from '../../../../shared/node/atomic-write.ts';
import { codeOf, tolerateMissing } from '../../../../shared/node/file-errors.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { READ_FLAGS, readSizedFile } from '../../files/guarded-open.ts';
import { eachContent } from './content-lanes.ts';

export class StagedBlocks {
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
  }

  async write(digest: string, bytes: Uint8Array): Promise<void> {
    const path = this.pathOf(digest);
    if (bytes.length > TRANSFER_BLOCK_BYTES_MAX || hash('sha256', bytes) !== digest) {
      throw new VerdalError('invalid-transfer-block');
    }
    if ((await this.sizeOf(digest)) !== null) return;
    await mkdir(this.#folder, { recursive: true, mode: 0o700 });
    await writeFileAtomic(path, bytes, { syncDirectory: false });
  }

  read(digest: string): Promise<Uint8Array> {
    return readContent(this.pathOf(digest), digest);
  }

  /** Null for a content that isn't there, or is damaged. */
  async sizeOf(digest: string): Promise<number | null> {
    try {
      return (await this.read(digest)).length;
    } catch (error) {
      if (codeOf(error) === 'ENOENT' || messageOf(error) === 'transfer-block-corrupt') return null;
      throw error;
    }
  }

  /** Removes all others, and what interrupted writes have left. */
  async retain(live: ReadonlySet<string>): Promise<void> {
    const names = (await readdir(this.#folder).catch(tolerateMissing)) ?? [];
    const useless = names.filter(name => !live.has(name));
    await eachContent(
      useless,
      () => 0,
      name =>
        rm(join(this.#folder, name), { recursive: true, force: true, maxRetries: 3 }).catch(
          () => {},
        ),
    );
  }

  pathOf(digest: string): string {
    return join(this.#folder, transferDigestSchema.parse(digest));
  }
}

/** Of a file that nobody but this application writes. */
export async function readContent(path: string, digest: string): Promise<Uint8Array> {
  await using file = await open(path, READ_FLAGS | (constants.O_NOFOLLOW ?? 0));
  const found = await file.stat();
  if (!found.isFile() || found.size > TRANSFER_BLOCK_BYTES_MAX) {
    throw new VerdalError('unsafe-transfer-block');
  }
  const bytes = await readSizedFile(file, found.size);
  if (bytes && hash('sha256', bytes) === digest) return bytes;
  throw new VerdalError('transfer-block-corrupt');
}
