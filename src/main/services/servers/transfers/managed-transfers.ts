/**
 * How folders reach a managed server and the results of its tasks come back: a list of the files, and
 * each content under its digest. Whoever takes the contents checks them.
 */
import { hash } from 'node:crypto';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  manifestText,
  TRANSFER_BLOCK_BYTES_MAX,
  type TransferManifest,
  transferDigestSchema,
  transferIdSchema,
  transferManifestSchema,
} from '../../../../domain/servers/transfer-manifest.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { ServerManagement } from '../connections/management.ts';
import type { SavedServers } from '../connections/saved-servers.ts';
import type { ServerAccess } from '../connections/server-access.ts';

const BLOCK_MS = 120_000;

const grantSchema = z.looseObject({ id: transferIdSchema });
const commitSchema = z.strictObject({ digest: transferDigestSchema });
const resultSchema = z.strictObject({
  manifest: transferManifestSchema,
  digest: transferDigestSchema,
  /** Of the folder with which the environment began. */
  baseDigest: transferDigestSchema,
});

type TransferPermit = z.infer<typeof grantSchema>;

/** Takes one folder at a time: a permit, each content once, and the list of files last. */
export interface TransferRemote {
  grant(projectId: string): Promise<TransferPermit>;
  put(grantId: string, digest: string, bytes: Uint8Array<ArrayBuffer>): Promise<void>;
  /** Gives the digest of the list as the server reads it. */
  commit(grantId: string, manifest: TransferManifest): Promise<string>;
  revoke(grantId: string): Promise<void>;
}

export interface ResultSource {
  readonly manifest: TransferManifest;
  readonly baseDigest: string;
  readBlock(digest: string): Promise<Uint8Array<ArrayBuffer>>;
}

export interface ManagedTransfersOptions {
  readonly saved: SavedServers;
  readonly access: ServerAccess;
  readonly management: ServerManagement;
}

export class ManagedTransfers {
  readonly #options: ManagedTransfersOptions;

  constructor(options: ManagedTransfersOptions) {
    this.#options = options;
  }

  to(id: string): TransferRemote {
    const { management } = this.#options;
    const post = (path: string, body?: unknown) =>
      management.call(id, `/v1/transfers${path}`, {
        method: 'POST',
        ...(body !== undefined && { body: JSON.stringify(body) }),
      });
    return {
      async grant(projectId) {
        return grantSchema.parse(await post('', { projectId }));
      },
      async put(grantId, digest, bytes) {
        const path = pathOf(grantId);
        const isBlock = transferDigestSchema.safeParse(digest).success;
        if (!isBlock || bytes.byteLength > TRANSFER_BLOCK_BYTES_MAX) {
          throw new VerdalError('invalid-transfer-block');
        }
        await management.call(id, `/v1/transfers${path}/blocks/${digest}`, {
          method: 'PUT',
          headers: { 'content-type': 'application/octet-stream' },
          body: bytes,
        });
      },
      async commit(grantId, manifest) {
        return commitSchema.parse(await post(`${pathOf(grantId)}/commit`, manifest)).digest;
      },
      async revoke(grantId) {
        await post(`${pathOf(grantId)}/revoke`);
      },
    };
  }

  async resultOf(id: string, environmentId: string): Promise<ResultSource> {
    if (!transferIdSchema.safeParse(environmentId).success) {
      throw new VerdalError('invalid-result-environment');
    }
    const path = `/v1/environments/${environmentId}/result`;
    const result = resultSchema.parse(await this.#options.management.call(id, path));
    const { manifest, digest, baseDigest } = result;
    if (hash('sha256', manifestText(manifest)) !== digest) {
      throw new VerdalError('remote-result-manifest-mismatch');
    }
    const digests = new Set(manifest.files.map(file => file.digest));
    const readBlock = async (block: string) => {
      if (digests.has(block)) return this.#read(id, `${path}/blocks/${block}`);
      throw new VerdalError('remote-result-block-outside-manifest');
    };
    return { manifest, baseDigest, readBlock };
  }

  async #read(id: string, path: string): Promise<Uint8Array<ArrayBuffer>> {
    const { saved, access } = this.#options;
    if (saved.get(id).metadata.status !== 'connected') {
      throw new VerdalError('remote-server-disconnected');
    }
    const { baseUrl, fetch } = await access.scope({ connectionId: id });
    const answer = await fetch(baseUrl + path, { signal: AbortSignal.timeout(BLOCK_MS) });
    if (!answer.ok) {
      await answer.body?.cancel();
      throw new VerdalError('remote-result-block-unavailable');
    }
    return answer.bytes().catch((error: unknown) => {
      const isTooLarge = messageOf(error) === 'remote-response-too-large';
      throw isTooLarge ? new VerdalError('remote-result-block-limit') : error;
    });
  }
}

function pathOf(grantId: string): string {
  if (transferIdSchema.safeParse(grantId).success) return `/${grantId}`;
  throw new VerdalError('invalid-transfer-id');
}
