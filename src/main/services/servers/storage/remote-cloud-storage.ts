/** What the cloud keeps for the user's projects: archives to download, to restore, or to let go. */
import { createHash, randomBytes } from 'node:crypto';
import { open, rename, rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  type CloudStorageEntry,
  cloudStorageEntrySchema,
} from '../../../../domain/servers/cloud-storage.ts';
import {
  transferDigestSchema,
  transferIdSchema,
} from '../../../../domain/servers/transfer-manifest.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';

const OBJECTS_MAX = 100_000;
const DOWNLOAD_MS = 60 * 60_000;
const BUFFERED_BYTES = 4 * 1024 ** 2;
const DOWNLOAD_PATH = '/v1/cloud/download/';

const listSchema = z.array(cloudStorageEntrySchema).max(OBJECTS_MAX).readonly();
const downloadGrantSchema = z.strictObject({
  url: z.string().max(8192),
  expiresInSeconds: z.number().positive().max(300),
});

export class RemoteCloudStorage {
  readonly #connections: Pick<RemoteConnections, 'get' | 'requestControl' | 'clients'>;

  constructor(connections: Pick<RemoteConnections, 'get' | 'requestControl' | 'clients'>) {
    this.#connections = connections;
  }

  async list(connectionId: string): Promise<readonly CloudStorageEntry[]> {
    this.assertConnected(connectionId);
    return listSchema.parse(
      await this.#connections.requestControl(connectionId, '/v1/cloud/storage'),
    );
  }

  async tombstone(connectionId: string, objectId: string): Promise<void> {
    await this.#act(connectionId, objectId, 'tombstone');
  }

  /** The same request restores nothing twice. */
  async restore(
    connectionId: string,
    objectId: string,
    sourceEnvironmentId: string,
    requestId: string,
  ): Promise<void> {
    transferIdSchema.parse(sourceEnvironmentId);
    transferIdSchema.parse(requestId);
    await this.#act(connectionId, objectId, 'restore', { sourceEnvironmentId, requestId });
  }

  /** The file appears, or is replaced, only once all of the object has arrived unharmed. */
  async download(connectionId: string, objectId: string, destination: string): Promise<void> {
    const entry = (await this.list(connectionId)).find(({ id }) => id === objectId);
    if (entry?.state !== 'committed') throw new VerdalError('remote-cloud-storage-unavailable');
    const grant = downloadGrantSchema.parse(await this.#act(connectionId, objectId, 'download'));
    const { fetch, baseUrl } = await this.#connections.clients(connectionId, '/');
    const url = URL.parse(grant.url, baseUrl);
    const isOwn =
      url?.origin === new URL(baseUrl).origin &&
      url.pathname.startsWith(DOWNLOAD_PATH) &&
      url.username + url.password === '';
    if (!isOwn) throw new VerdalError('remote-cloud-storage-download-scope');

    const answer = await fetch(url, { signal: AbortSignal.timeout(DOWNLOAD_MS) });
    const length = answer.headers.get('content-length');
    if (!answer.ok || !answer.body || (length !== null && Number(length) !== entry.bytes)) {
      await answer.body?.cancel();
      throw new VerdalError('remote-cloud-storage-download-failed');
    }
    await save(answer.body, entry, destination);
  }

  assertConnected(connectionId: string): void {
    const { kind, status } = this.#connections.get(connectionId);
    if (kind === 'cloud' && status === 'connected') return;
    throw new VerdalError('remote-cloud-connection-required');
  }

  #act(
    connectionId: string,
    objectId: string,
    action: 'tombstone' | 'restore' | 'download',
    body?: unknown,
  ): Promise<unknown> {
    this.assertConnected(connectionId);
    const path = `/v1/cloud/storage/${transferDigestSchema.parse(objectId)}/${action}`;
    return this.#connections.requestControl(connectionId, path, {
      method: 'POST',
      ...(body !== undefined && { body: JSON.stringify(body) }),
    });
  }
}

async function save(
  content: ReadableStream<Uint8Array>,
  { bytes, hash }: CloudStorageEntry,
  destination: string,
): Promise<void> {
  const name = `.tarn-download-${randomBytes(16).toString('hex')}`;
  const partial = join(dirname(destination), name);
  const file = await open(partial, 'wx', 0o600).catch(async (error: unknown) => {
    await content.cancel();
    throw error;
  });
  try {
    // Written while more comes; the stream closes the file.
    const writing = file.createWriteStream({ flush: true, highWaterMark: BUFFERED_BYTES });
    await pipeline(content, checked, writing);
    await rename(partial, destination);
  } catch (error) {
    await rm(partial, { force: true });
    throw error;
  }

  async function* checked(chunks: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
    const digest = createHash('sha256');
    let arrived = 0;
    for await (const chunk of chunks) {
      arrived += chunk.length;
      if (arrived > bytes) throw new VerdalError('remote-cloud-storage-download-size');
      digest.update(chunk);
      yield chunk;
    }
    if (arrived !== bytes || digest.digest('hex') !== hash) {
      throw new VerdalError('remote-cloud-storage-download-digest');
    }
  }
}
