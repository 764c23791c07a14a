/** A project of a server as it was at one moment, to be read file by file. */
import { hash } from 'node:crypto';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  TRANSFER_FILES_MAX,
  type TransferFile,
  type TransferManifest,
  transferDigestSchema,
  transferFileSchema,
  transferIdSchema,
  transferManifestSchema,
} from '../../../../domain/servers/transfer-manifest.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { AskServer } from './project-control.ts';
import {
  byteCountSchema,
  PAGE,
  PROJECT_EXPORT_CHUNK_BASE64_CHARS_MAX,
  PROJECT_TRANSFER_CHUNK_BYTES_MAX,
} from './project-records.ts';

const headSchema = z.strictObject({
  exportId: transferIdSchema,
  manifestDigest: transferDigestSchema,
  fileCount: z.int().min(0).max(TRANSFER_FILES_MAX),
  totalBytes: byteCountSchema,
});
const pageSchema = z.strictObject({
  files: z.array(transferFileSchema).max(PAGE),
  next: z.int().min(0).max(TRANSFER_FILES_MAX).nullable(),
});
const chunkSchema = z.strictObject({
  data: z.base64().max(PROJECT_EXPORT_CHUNK_BASE64_CHARS_MAX),
  chunkDigest: transferDigestSchema,
  next: byteCountSchema,
  eof: z.boolean(),
});
const releasedSchema = z.strictObject({ removed: z.literal(true) });

export interface ProjectExport {
  readonly exportId: string;
  readonly manifest: TransferManifest;
  readonly manifestDigest: string;
  readBlock(digest: string): Promise<Uint8Array>;
  /** The server need not keep the copy any longer. */
  dispose(): Promise<void>;
}

export async function exportProject(
  ask: AskServer,
  projectId: string,
  requestId: string,
): Promise<ProjectExport> {
  transferIdSchema.parse(projectId);
  transferIdSchema.parse(requestId);
  const answer = await ask('projects.export.begin', { projectId, requestId });
  // Whatever else is wrong with the answer, the server has made a copy.
  const { data: exportId } = transferIdSchema.safeParse(isRecord(answer) && answer.exportId);
  let isReleased = exportId === undefined;
  const dispose = async () => {
    if (isReleased) return;
    releasedSchema.parse(await ask('projects.export.release', { exportId }));
    isReleased = true;
  };
  const releaseOnFailure = async <Result>(work: () => Promise<Result>) => {
    try {
      return await work();
    } catch (error) {
      await dispose().catch(() => {});
      throw error;
    }
  };

  return releaseOnFailure(async () => {
    const { manifestDigest, ...head } = headSchema.parse(answer);
    const manifest = await readManifest(ask, { manifestDigest, ...head });
    const sizes = new Map(manifest.files.map(({ digest, bytes }) => [digest, bytes]));
    const readBlock = async (digest: string) => {
      if (isReleased) throw new VerdalError('project-export-released');
      return releaseOnFailure(async () => {
        const size = sizes.get(digest);
        if (size === undefined) throw new VerdalError('project-block-not-in-manifest');
        return readContent(ask, head.exportId, digest, size);
      });
    };
    return { exportId: head.exportId, manifest, manifestDigest, readBlock, dispose };
  });
}

async function readManifest(
  ask: AskServer,
  { exportId, manifestDigest, fileCount, totalBytes }: z.infer<typeof headSchema>,
): Promise<TransferManifest> {
  const files: TransferFile[] = [];
  for (let start: number | null = 0; start !== null; ) {
    const page = pageSchema.parse(
      await ask('projects.export.manifest', { exportId, start, limit: PAGE }),
    );
    files.push(...page.files);
    const goesOn = page.next === null || (page.next > start && page.next === files.length);
    if (files.length > fileCount || !goesOn) {
      throw new VerdalError('project-export-manifest-offset');
    }
    start = page.next;
  }
  const manifest = transferManifestSchema.parse({ version: 1, files });
  const isWhole =
    files.length === fileCount &&
    files.reduce((sum, { bytes }) => sum + bytes, 0) === totalBytes &&
    hash('sha256', JSON.stringify(manifest)) === manifestDigest;
  if (isWhole) return manifest;
  throw new VerdalError('project-export-manifest-mismatch');
}

async function readContent(
  ask: AskServer,
  exportId: string,
  digest: string,
  size: number,
): Promise<Uint8Array> {
  const content = Buffer.allocUnsafeSlow(size);
  for (let offset = 0; offset < size; ) {
    const { data, chunkDigest, next, eof } = chunkSchema.parse(
      await ask('projects.export.read', { exportId, digest, offset }),
    );
    const chunk = Buffer.from(data, 'base64');
    const isNext =
      chunk.length > 0 &&
      chunk.length <= PROJECT_TRANSFER_CHUNK_BYTES_MAX &&
      next === offset + chunk.length &&
      next <= size &&
      eof === (next === size) &&
      hash('sha256', chunk) === chunkDigest;
    if (!isNext) throw new VerdalError('project-export-chunk-mismatch');
    chunk.copy(content, offset);
    offset = next;
  }
  if (hash('sha256', content) === digest) return content;
  throw new VerdalError('project-export-block-mismatch');
}
