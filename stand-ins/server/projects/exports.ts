/** Projects as they were when somebody began to fetch them. */
import { z } from 'zod';
import { parsed, Refusal } from '../answer.ts';
import { type ManifestFile, sha256 } from '../manifest.ts';
import type { Snapshots } from '../snapshots.ts';
import { INPUTS, type ProjectPlaces, projectIdSchema } from './project-places.ts';

const CHUNK = 1024 ** 2;

const beginSchema = z.strictObject({ projectId: projectIdSchema, requestId: projectIdSchema });
const idSchema = z.object({ exportId: projectIdSchema });
const pageSchema = idSchema.extend({ start: z.int().min(0), limit: z.int().min(1).max(64) });
const readSchema = idSchema.extend({ digest: z.string(), offset: z.int().min(0) });

interface Export {
  readonly manifestDigest: string;
  readonly files: readonly ManifestFile[];
}

export class Exports {
  readonly #places: ProjectPlaces;
  readonly #snapshots: Snapshots;
  /** By their requests, which are their ids as well; null once they are released. */
  readonly #exports = new Map<string, Export | null>();

  constructor(places: ProjectPlaces, snapshots: Snapshots) {
    this.#places = places;
    this.#snapshots = snapshots;
  }

  readonly operations = {
    'projects.export.begin': async (payload: unknown) => {
      const { projectId, requestId: exportId } = parsed(beginSchema, payload);
      if (!this.#exports.has(exportId)) this.#exports.set(exportId, await this.#freeze(projectId));
      const { manifestDigest, files } = this.#export({ exportId });
      const totalBytes = files.reduce((sum, { bytes }) => sum + bytes, 0);
      return { exportId, manifestDigest, fileCount: files.length, totalBytes };
    },

    'projects.export.manifest': (payload: unknown) => {
      const { start, limit, ...asked } = parsed(pageSchema, payload);
      const { files } = this.#export(asked);
      const end = start + limit;
      return { files: files.slice(start, end), next: end < files.length ? end : null };
    },

    'projects.export.read': async (payload: unknown) => {
      const { digest, offset, ...asked } = parsed(readSchema, payload);
      if (!this.#export(asked).files.some(file => file.digest === digest)) {
        throw new Refusal(404, 'project-block-not-found');
      }
      const content = await this.#snapshots.read(digest);
      const chunk = content.subarray(offset, offset + CHUNK);
      const next = offset + chunk.length;
      const data = chunk.toString('base64');
      return { data, chunkDigest: sha256(chunk), next, eof: next === content.length };
    },

    'projects.export.release': (payload: unknown) => {
      this.#exports.set(parsed(idSchema, payload).exportId, null);
      return { removed: true };
    },
  };

  async #freeze(projectId: string): Promise<Export> {
    const isWanted = (path: string) => !path.startsWith(`${INPUTS}/`);
    const folder = this.#places.pathOf({ projectId });
    const manifestDigest = await this.#snapshots.addFolder(folder, isWanted);
    const { files } = await this.#snapshots.manifest(manifestDigest);
    const order = new Intl.Collator('en');
    return { manifestDigest, files: files.toSorted((a, b) => order.compare(a.path, b.path)) };
  }

  #export({ exportId }: z.infer<typeof idSchema>): Export {
    const found = this.#exports.get(exportId);
    if (!found) throw new Refusal(410, 'project-export-released');
    return found;
  }
}
