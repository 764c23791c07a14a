/** A folder as it was at one moment, with whoever can give its contents. */
import { hash } from 'node:crypto';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  manifestText,
  type TransferManifest,
} from '../../../../domain/servers/transfer-manifest.ts';

export interface SnapshotSource {
  readonly manifest: TransferManifest;
  readonly manifestDigest: string;
  readBlock(digest: string): Promise<Uint8Array>;
}

export function manifestDigest(manifest: Pick<TransferManifest, 'files'>): string {
  return hash('sha256', manifestText(manifest));
}

const EMPTY: TransferManifest = { version: 1, files: [] };

export const EMPTY_SNAPSHOT: SnapshotSource = {
  manifest: EMPTY,
  manifestDigest: manifestDigest(EMPTY),
  async readBlock() {
    throw new VerdalError('transfer-empty-block');
  },
};
