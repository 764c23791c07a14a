/** A folder that was published, and what a task on a server has made of it. */
import { hash } from 'node:crypto';
import { chmodSync, mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { LocalTransferService } from '../../../src/main/services/servers/transfers/local-transfer-service.ts';
import type {
  ResultSource,
  TransferRemote,
} from '../../../src/main/services/servers/transfers/managed-transfers.ts';
import { manifestDigest } from '../../../src/main/services/servers/transfers/snapshot-source.ts';
import type { Store } from '../../../src/main/services/store/store.ts';

/** By their paths; null for one that isn't there. Those whose text begins with "#!" can be run. */
export type Files = Readonly<Record<string, string | null>>;

export interface ReturnedResult {
  readonly transfers: LocalTransferService;
  readonly grantId: string;
  readonly source: ResultSource;
}

export async function returnedResult(
  store: Store,
  staging: string,
  folder: string,
  base: Files,
  remote: Files,
): Promise<ReturnedResult> {
  writeFiles(folder, base);
  const transfers = new LocalTransferService(store, staging);
  const { id: grantId } = await transfers.grant('server', 'project', folder);
  await transfers.snapshot(grantId);
  const { manifestDigest: baseDigest } = await transfers.publish(grantId, 'server', SERVER);
  return { transfers, grantId, source: resultOf({ ...base, ...remote }, baseDigest ?? '') };
}

export function writeFiles(folder: string, files: Files): void {
  for (const [path, text] of Object.entries(files)) {
    if (text === null) continue;
    const file = join(folder, path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, text);
    chmodSync(file, isRunnable(text) ? 0o755 : 0o644);
  }
}

function resultOf(files: Files, baseDigest: string): ResultSource {
  const contents = new Map<string, Buffer>();
  const listed = Object.entries(files).flatMap(([path, text]) => {
    if (text === null) return [];
    const digest = hash('sha256', text);
    contents.set(digest, Buffer.from(text));
    return [{ path, digest, bytes: Buffer.byteLength(text), executable: isRunnable(text) }];
  });
  return {
    manifest: { version: 1, files: listed },
    baseDigest,
    readBlock: async digest => new Uint8Array(contents.get(digest) ?? []),
  };
}

const SERVER: TransferRemote = {
  grant: async () => ({ id: 'upload' }),
  async put() {},
  commit: async (_, manifest) => manifestDigest(manifest),
  async revoke() {},
};

function isRunnable(text: string): boolean {
  return text.startsWith('#!');
}
