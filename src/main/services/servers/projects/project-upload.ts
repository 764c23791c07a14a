/**
 * Brings a folder to a server as one of its projects. What the server has got already is never sent
 * again: a repeated request goes on where the first one was cut off.
 */
import { hash } from 'node:crypto';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  inManifestOrder,
  type TransferFile,
  transferDigestSchema,
  transferIdSchema,
  transferManifestSchema,
} from '../../../../domain/servers/transfer-manifest.ts';
import { eachContent } from '../transfers/content-lanes.ts';
import type { SnapshotSource } from '../transfers/snapshot-source.ts';
import type { AskServer } from './project-control.ts';
import {
  byteCountSchema,
  PAGE,
  PROJECT_TRANSFER_CHUNK_BYTES_MAX,
  type ProjectLocation,
  projectLocationSchema,
} from './project-records.ts';

const PAGE_BYTES_MAX = 90_000;
const LABEL_MAX = 200;
/** As many contents as are sent at once. */
const ASKED_AHEAD = 12;

export interface ProjectUploadOptions {
  /** The same one again resumes the upload. */
  readonly requestId: string;
  readonly label: string;
  readonly kind: 'workspace' | 'input';
  /** Of a further folder that is copied into the project. */
  readonly inputId?: string;
  readonly initializeGit?: boolean;
}

const uploadStateSchema = z.strictObject({
  uploadId: transferIdSchema,
  state: z.enum(['uploading', 'materializing', 'committed']),
  manifestCount: byteCountSchema,
  manifestBytes: byteCountSchema,
  project: projectLocationSchema.exactOptional(),
  /** Of the content that was asked for. */
  received: byteCountSchema.exactOptional(),
});
const putSchema = z.strictObject({ received: byteCountSchema });

export async function uploadProject(
  ask: AskServer,
  projectId: string,
  source: SnapshotSource,
  options: ProjectUploadOptions,
): Promise<ProjectLocation> {
  const { requestId, label, kind, inputId, initializeGit } = options;
  transferIdSchema.parse(projectId);
  transferIdSchema.parse(requestId);
  const manifest = transferManifestSchema.parse({
    version: 1,
    files: inManifestOrder(source.manifest.files),
  });
  const { files } = manifest;
  const manifestDigest = transferDigestSchema.parse(source.manifestDigest);
  if (hash('sha256', JSON.stringify(manifest)) !== manifestDigest) {
    throw new VerdalError('project-manifest-mismatch');
  }
  const hasPlace = kind === 'workspace' || transferIdSchema.safeParse(inputId).success;
  if (label.trim() === '' || label.length > LABEL_MAX || !hasPlace) {
    throw new VerdalError('project-invalid-upload');
  }
  const begun = uploadStateSchema.parse(
    await ask('projects.begin', {
      requestId,
      projectId,
      kind,
      label,
      manifestDigest,
      fileCount: files.length,
      totalBytes: files.reduce((sum, { bytes }) => sum + bytes, 0),
      ...(inputId !== undefined && { inputId }),
      ...(initializeGit !== undefined && { initializeGit }),
    }),
  );
  const { uploadId, state, manifestCount, project } = begun;
  if (state === 'committed') {
    if (project) return checked(project);
    throw new VerdalError('project-commit-unconfirmed');
  }
  if (state === 'uploading') {
    await sendManifest(ask, uploadId, files, manifestCount);
    await sendContents(ask, uploadId, files, source);
  }
  return checked(projectLocationSchema.parse(await ask('projects.commit', { uploadId })));

  function checked(location: ProjectLocation): ProjectLocation {
    const workspace = `/projects/${projectId}/workspace`;
    const end = kind === 'input' ? `${workspace}/.tarn-inputs/${inputId}` : workspace;
    const isMeant =
      location.id === projectId &&
      location.projectId === projectId &&
      location.kind === kind &&
      location.inputId === inputId &&
      location.manifestDigest === manifestDigest &&
      location.directory.endsWith(end);
    if (isMeant) return location;
    throw new VerdalError('project-location-mismatch');
  }
}

async function sendManifest(
  ask: AskServer,
  uploadId: string,
  all: readonly TransferFile[],
  known: number,
): Promise<void> {
  if (known > all.length) throw new VerdalError('project-manifest-offset');
  for (let start = known; start < all.length; ) {
    const files = pageFrom(uploadId, all, start);
    const told = uploadStateSchema.parse(
      await ask('projects.manifest', { uploadId, start, files }),
    );
    start += files.length;
    if (told.uploadId !== uploadId || told.manifestCount !== start) {
      throw new VerdalError('project-manifest-offset');
    }
  }
}

/** As many files as one request can carry. */
function pageFrom(
  uploadId: string,
  all: readonly TransferFile[],
  start: number,
): readonly TransferFile[] {
  let size = Buffer.byteLength(JSON.stringify({ uploadId, start, files: [] }));
  let end = start;
  for (const file of all.slice(start, start + PAGE)) {
    size += Buffer.byteLength(JSON.stringify(file)) + (end > start ? 1 : 0);
    if (size > PAGE_BYTES_MAX) break;
    end += 1;
  }
  if (end === start) throw new VerdalError('project-manifest-page-too-large');
  return all.slice(start, end);
}

/** Each content once, however many files have it. */
async function sendContents(
  ask: AskServer,
  uploadId: string,
  files: readonly TransferFile[],
  source: SnapshotSource,
): Promise<void> {
  const contents = new Map(files.map(file => [file.digest, file]));
  const present = [...contents.values()].filter(({ bytes }) => bytes > 0);
  const ahead = present.slice(ASKED_AHEAD).values();
  const asked = new Map<TransferFile, Promise<number>>();
  const received = (file: TransferFile) => {
    const known = asked.get(file) ?? receivedOf(ask, uploadId, file);
    asked.set(file, known);
    // Whoever needs it hears of the failure.
    known.catch(() => {});
    return known;
  };
  await eachContent(
    present,
    ({ bytes }) => bytes,
    async (file, stopped) => {
      // While a content is on its way, the server can tell what it has of a later one.
      const later = ahead.next().value;
      if (later) received(later);
      // A later attempt must not meet requests of this one.
      const askUnlessStopped: AskServer = async (...request) => {
        stopped.throwIfAborted();
        return ask(...request);
      };
      await sendContent(askUnlessStopped, uploadId, file, await received(file), source);
    },
  );
}

async function receivedOf(
  ask: AskServer,
  uploadId: string,
  { digest, bytes }: TransferFile,
): Promise<number> {
  const told = uploadStateSchema.parse(await ask('projects.status', { uploadId, digest }));
  const { received = Number.POSITIVE_INFINITY } = told;
  if (told.uploadId !== uploadId || received > bytes) throw new VerdalError('project-chunk-offset');
  return received;
}

async function sendContent(
  ask: AskServer,
  uploadId: string,
  { digest, bytes }: TransferFile,
  received: number,
  source: SnapshotSource,
): Promise<void> {
  if (received === bytes) return;
  const content = await source.readBlock(digest);
  if (content.length !== bytes || hash('sha256', content) !== digest) {
    throw new VerdalError('project-source-block-changed');
  }
  for (let offset = received; offset < bytes; ) {
    const chunk = content.subarray(offset, offset + PROJECT_TRANSFER_CHUNK_BYTES_MAX);
    const answer = await ask('projects.put', {
      uploadId,
      digest,
      offset,
      data: chunk,
      chunkDigest: chunk.length === bytes ? digest : hash('sha256', chunk),
    });
    offset += chunk.length;
    if (putSchema.parse(answer).received !== offset) throw new VerdalError('project-chunk-offset');
  }
}
