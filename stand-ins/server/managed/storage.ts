/** What the cloud keeps of stopped tasks: their files, as archives that can be fetched and restored. */
import { execFile } from 'node:child_process';
import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { createReadStream } from 'node:fs';
import { mkdir, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { z } from 'zod';
import {
  type CloudStorageEntry,
  cloudStorageEntrySchema,
} from '../../../src/domain/servers/cloud-storage.ts';
import { transferIdSchema } from '../../../src/domain/servers/transfer-manifest.ts';
import { KeptState } from '../../kept-state.ts';
import { parsed, Refusal } from '../answer.ts';
import type { Environments } from './environments.ts';
import { jsonOf, type Operations } from './operations.ts';

const KEPT_MS = 30 * 24 * 60 * 60_000;
const DOWNLOAD_SECONDS = 300;

const run = promisify(execFile);
const restoreSchema = z.strictObject({
  sourceEnvironmentId: transferIdSchema,
  requestId: transferIdSchema,
});

export class CloudStorage {
  readonly #folder: string;
  readonly #environments: Environments;
  readonly #kept: KeptState<{ objects: CloudStorageEntry[]; restored: string[] }>;
  /** The object that each address gives, for a while. */
  readonly #downloads = new Map<string, string>();

  constructor(folder: string, environments: Environments) {
    this.#folder = join(folder, 'storage');
    this.#environments = environments;
    const schema = z.object({
      objects: z.array(cloudStorageEntrySchema),
      restored: z.array(z.string()),
    });
    this.#kept = new KeptState(join(folder, 'storage.json'), schema, { objects: [], restored: [] });
  }

  async backUp(environmentId: string): Promise<void> {
    const id = randomBytes(32).toString('hex');
    await mkdir(this.#folder, { recursive: true });
    const file = this.#fileOf(id);
    await run('tar', ['-cf', file, '-C', this.#environments.workspaceOf(environmentId), '.']);
    const hash = createHash('sha256');
    for await (const chunk of createReadStream(file)) hash.update(chunk);
    const createdAt = Date.now();
    this.#kept.value.objects.push({
      id,
      kind: 'backup',
      hash: hash.digest('hex'),
      bytes: (await stat(file)).size,
      state: 'committed',
      createdAt,
      expiresAt: createdAt + KEPT_MS,
      soleCopy: false,
    });
    this.#kept.save();
  }

  readonly operations: Operations = [
    ['GET', /^\/v1\/cloud\/storage$/, () => this.#kept.value.objects],
    [
      'POST',
      /^\/v1\/cloud\/storage\/([0-9a-f]{64})\/tombstone$/,
      (_, id = '') => {
        const object = this.#committed(id);
        if (object.soleCopy) throw new Refusal(409, 'sole-copy');
        const { value } = this.#kept;
        value.objects = value.objects.map(other =>
          other === object ? { ...object, state: 'tombstoned' } : other,
        );
        this.#kept.save();
        return {};
      },
    ],
    [
      'POST',
      /^\/v1\/cloud\/storage\/([0-9a-f]{64})\/restore$/,
      async (request, id = '') => {
        const { sourceEnvironmentId, requestId } = parsed(restoreSchema, jsonOf(request));
        const { restored } = this.#kept.value;
        if (restored.includes(requestId)) return {};
        this.#committed(id);
        if (this.#environments.get(sourceEnvironmentId).status !== 'stopped') {
          throw new Refusal(409, 'source-not-stopped');
        }
        const workspace = this.#environments.workspaceOf(sourceEnvironmentId);
        await run('tar', ['-xf', this.#fileOf(id), '-C', workspace]);
        restored.push(requestId);
        this.#kept.save();
        return {};
      },
    ],
    [
      'POST',
      /^\/v1\/cloud\/storage\/([0-9a-f]{64})\/download$/,
      (_, id = '') => {
        this.#committed(id);
        const token = randomUUID();
        this.#downloads.set(token, id);
        setTimeout(() => this.#downloads.delete(token), DOWNLOAD_SECONDS * 1000).unref();
        return { url: `/v1/cloud/download/${token}`, expiresInSeconds: DOWNLOAD_SECONDS };
      },
    ],
    [
      'GET',
      /^\/v1\/cloud\/download\/([\w-]+)$/,
      (_, token = '') => {
        const { id, bytes } = this.#committed(this.#downloads.get(token) ?? '');
        return {
          status: 200,
          headers: { 'content-type': 'application/x-tar', 'content-length': bytes },
          body: createReadStream(this.#fileOf(id)),
        };
      },
    ],
  ];

  #committed(id: string): CloudStorageEntry {
    const object = this.#kept.value.objects.find(known => known.id === id);
    if (object?.state !== 'committed') throw new Refusal(404, 'no-such-object');
    return object;
  }

  #fileOf(id: string): string {
    return join(this.#folder, `${id}.tar`);
  }
}
