/** Folders as they were published: each content is kept once, under its digest. */
import { randomUUID } from 'node:crypto';
import { existsSync } from 'node:fs';
import { chmod, copyFile, mkdir, readFile, rename, writeFile } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { transferManifestSchema } from '../../src/domain/servers/transfer-manifest.ts';
import { writeFileAtomic } from '../../src/shared/node/atomic-write.ts';
import { Refusal } from './answer.ts';
import { type Manifest, manifestDigest, manifestOf, sha256 } from './manifest.ts';

export class Snapshots {
  readonly #blocks: string;
  readonly #manifests: string;

  constructor(folder: string) {
    this.#blocks = join(folder, 'blocks');
    this.#manifests = join(folder, 'manifests');
  }

  async put(digest: string, content: Uint8Array): Promise<void> {
    if (sha256(content) !== digest) throw new Refusal(400, 'block-digest-mismatch');
    await mkdir(this.#blocks, { recursive: true });
    const unfinished = join(this.#blocks, `${digest}.${randomUUID()}`);
    await writeFile(unfinished, content);
    await rename(unfinished, join(this.#blocks, digest));
  }

  /** Gives the digest by which the whole is known from now on. */
  async commit(told: unknown): Promise<string> {
    const { data: manifest } = transferManifestSchema.safeParse(told);
    if (!manifest) throw new Refusal(400, 'invalid-manifest');
    for (const { digest } of manifest.files) {
      if (!this.has(digest)) throw new Refusal(409, 'block-missing');
    }
    const digest = manifestDigest(manifest);
    await mkdir(this.#manifests, { recursive: true });
    await writeFileAtomic(join(this.#manifests, digest), JSON.stringify(manifest));
    return digest;
  }

  async addFolder(folder: string, isWanted = (_: string) => true): Promise<string> {
    const { files } = await manifestOf(folder);
    const wanted = files.filter(({ path }) => isWanted(path));
    for (const { path, digest } of wanted) {
      await this.put(digest, await readFile(join(folder, path)));
    }
    return this.commit({ version: 1, files: wanted });
  }

  has(block: string): boolean {
    return existsSync(join(this.#blocks, block));
  }

  read(block: string): Promise<Buffer> {
    return readFile(join(this.#blocks, block));
  }

  async manifest(digest: string): Promise<Manifest> {
    return JSON.parse(await readFile(join(this.#manifests, digest), 'utf8'));
  }

  async writeTo(folder: string, digest: string): Promise<void> {
    const { files } = await this.manifest(digest);
    await mkdir(folder, { recursive: true });
    await Promise.all(
      files.map(async ({ path, digest: content, executable }) => {
        const file = join(folder, path);
        await mkdir(dirname(file), { recursive: true });
        await copyFile(join(this.#blocks, content), file);
        await chmod(file, executable ? 0o755 : 0o644);
      }),
    );
  }
}
