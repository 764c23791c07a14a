/** Folders on their way to a server. Files that have arrived stay, also when the server starts anew. */
import { join } from 'node:path';
import { z } from 'zod';
import { KeptState } from '../../kept-state.ts';
import { parsed, Refusal } from '../answer.ts';
import { type ManifestFile, sha256 } from '../manifest.ts';
import type { Snapshots } from '../snapshots.ts';
import { type ProjectPlaces, projectIdSchema } from './project-places.ts';
import { makeRepository } from './repositories.ts';

const digestSchema = z.string().regex(/^[0-9a-f]{64}$/);
const fileSchema = z.strictObject({
  path: z.string(),
  digest: digestSchema,
  bytes: z.int().min(0),
  executable: z.boolean(),
});
const beginSchema = z.strictObject({
  requestId: projectIdSchema,
  projectId: projectIdSchema,
  kind: z.enum(['workspace', 'input']),
  label: z.string().min(1).max(200),
  manifestDigest: digestSchema,
  fileCount: z.int().min(0),
  totalBytes: z.int().min(0),
  inputId: projectIdSchema.optional(),
  initializeGit: z.boolean().optional(),
});
const uploadSchema = beginSchema.extend({
  files: z.array(fileSchema),
  manifestBytes: z.int().default(0),
  /** Of an upload that is complete. */
  location: z.unknown().optional(),
});
type Upload = z.infer<typeof uploadSchema>;

const idSchema = z.object({ uploadId: projectIdSchema });
const manifestSchema = idSchema.extend({
  start: z.int().min(0),
  files: z.array(fileSchema).max(64),
});
const statusSchema = idSchema.extend({ digest: digestSchema });
const putSchema = statusSchema.extend({
  offset: z.int().min(0),
  data: z.instanceof(Buffer),
  chunkDigest: digestSchema,
});

export class Uploads {
  readonly #places: ProjectPlaces;
  readonly #snapshots: Snapshots;
  /** Contents of which not all has come yet. */
  readonly #partial = new Map<string, { readonly content: Buffer; received: number }>();
  /** By their requests, which are their ids as well. */
  readonly #kept: KeptState<Record<string, Upload>>;
  /** By upload and digest: each part of a content asks for it. */
  readonly #files = new Map<string, ManifestFile>();

  constructor(folder: string, places: ProjectPlaces, snapshots: Snapshots) {
    this.#places = places;
    this.#snapshots = snapshots;
    this.#kept = new KeptState(
      join(folder, 'uploads.json'),
      z.record(z.string(), uploadSchema),
      {},
    );
    for (const upload of Object.values(this.#kept.value)) this.#addFiles(upload, upload.files);
  }

  readonly operations = {
    'projects.begin': (payload: unknown) => {
      const wanted = parsed(beginSchema, payload);
      const known = this.#kept.value[wanted.requestId];
      const isOther =
        known &&
        (known.projectId !== wanted.projectId || known.manifestDigest !== wanted.manifestDigest);
      if (isOther) throw new Refusal(409, 'project-upload-conflict');
      if (!known) {
        this.#kept.value[wanted.requestId] = { ...wanted, files: [], manifestBytes: 0 };
        this.#kept.save();
      }
      return this.#stateOf(this.#upload(wanted.requestId));
    },

    'projects.manifest': (payload: unknown) => {
      const { uploadId, start, files } = parsed(manifestSchema, payload);
      const upload = this.#upload(uploadId);
      if (start !== upload.files.length) throw new Refusal(409, 'project-manifest-offset');
      upload.files.push(...files);
      upload.manifestBytes += Buffer.byteLength(JSON.stringify(files));
      this.#addFiles(upload, files);
      // A list that was cut short begins anew: saving each page would take longer than the upload.
      if (upload.files.length >= upload.fileCount) this.#kept.save();
      return this.#stateOf(upload);
    },

    'projects.status': (payload: unknown) => {
      const { uploadId, digest } = parsed(statusSchema, payload);
      const upload = this.#upload(uploadId);
      return { ...this.#stateOf(upload), received: this.#received(this.#fileOf(upload, digest)) };
    },

    'projects.put': async (payload: unknown) => {
      const { uploadId, digest, offset, data: chunk, chunkDigest } = parsed(putSchema, payload);
      const file = this.#fileOf(this.#upload(uploadId), digest);
      if (sha256(chunk) !== chunkDigest) throw new Refusal(400, 'project-chunk-mismatch');
      if (this.#received(file) !== offset) throw new Refusal(409, 'project-chunk-offset');
      const partial = this.#partial.get(digest) ?? {
        content: Buffer.allocUnsafeSlow(file.bytes),
        received: 0,
      };
      if (offset + chunk.length > file.bytes) throw new Refusal(409, 'project-chunk-offset');
      const { content } = partial;
      const received = offset + chunk.copy(content, offset);
      partial.received = received;
      this.#partial.set(digest, partial);
      if (received >= file.bytes) {
        await this.#snapshots.put(digest, content);
        this.#partial.delete(digest);
      }
      return { received };
    },

    'projects.commit': async (payload: unknown) => {
      const upload = this.#upload(parsed(idSchema, payload).uploadId);
      upload.location ??= await this.#materialize(upload);
      this.#kept.save();
      return upload.location;
    },
  };

  async #materialize(upload: Upload): Promise<unknown> {
    const { projectId, inputId, label: name, files, fileCount, manifestDigest } = upload;
    if (files.length !== fileCount) throw new Refusal(409, 'project-manifest-incomplete');
    if (files.some(({ bytes }) => bytes === 0)) await this.#snapshots.put(sha256(''), Buffer.of());
    const digest = await this.#snapshots.commit({ version: 1, files });
    if (digest !== manifestDigest) throw new Refusal(409, 'project-manifest-mismatch');
    const folder = this.#places.pathOf({ projectId, inputId });
    await this.#snapshots.writeTo(folder, digest);
    if (upload.initializeGit) await makeRepository(folder);
    return this.#places.add({ projectId, inputId, name, manifestDigest });
  }

  #upload(id: string): Upload {
    const upload = this.#kept.value[id];
    if (!upload) throw new Refusal(404, 'project-upload-not-found');
    return upload;
  }

  #addFiles({ requestId }: Upload, files: readonly ManifestFile[]): void {
    for (const file of files) this.#files.set(`${requestId} ${file.digest}`, file);
  }

  #fileOf({ requestId }: Upload, digest: string): ManifestFile {
    const file = this.#files.get(`${requestId} ${digest}`);
    if (!file) throw new Refusal(404, 'project-block-not-found');
    return file;
  }

  #received({ digest, bytes }: ManifestFile): number {
    if (this.#snapshots.has(digest)) return bytes;
    return this.#partial.get(digest)?.received ?? 0;
  }

  #stateOf({ requestId, files, manifestBytes, location }: Upload) {
    return {
      uploadId: requestId,
      state: location === undefined ? 'uploading' : 'committed',
      manifestCount: files.length,
      manifestBytes,
      ...(location !== undefined && { project: location }),
    };
  }
}
