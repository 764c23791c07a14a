/** The projects that lie on servers which are connected directly. */
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  transferDigestSchema,
  transferIdSchema,
} from '../../../../domain/servers/transfer-manifest.ts';
import { remoteDirectorySchema } from '../../../../shared/remote-input-schema.ts';
import type { ProjectFiles, ProjectLocation } from '../connections/collaborators.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';

const PAGE = 64;
const LOCATIONS_MAX = 10_000;

const pageSchema = z.strictObject({
  projects: z
    .array(
      z.strictObject({
        id: transferIdSchema,
        projectId: transferIdSchema,
        directory: remoteDirectorySchema,
        name: z.string().min(1).max(200),
        kind: z.enum(['workspace', 'input']),
        inputId: transferIdSchema.exactOptional(),
        manifestDigest: transferDigestSchema,
        uploadId: transferIdSchema.exactOptional(),
      }),
    )
    .max(PAGE),
  next: z.int().min(0).max(LOCATIONS_MAX).nullable(),
});

export class ProjectFilesService implements ProjectFiles {
  readonly #connections: Pick<RemoteConnections, 'directControl'>;

  constructor(connections: Pick<RemoteConnections, 'directControl'>) {
    this.#connections = connections;
  }

  async list(connectionId: string): Promise<readonly ProjectLocation[]> {
    const found: ProjectLocation[] = [];
    let start: number | null = 0;
    while (start !== null) {
      const asked: number = start;
      const page = pageSchema.parse(
        await this.#connections.directControl(connectionId, '/', 'projects.list', {
          start: asked,
          limit: PAGE,
        }),
      );
      found.push(...page.projects);
      start = page.next;
      if (found.length > LOCATIONS_MAX || (start !== null && start <= asked)) {
        throw new VerdalError('project-list-limit');
      }
    }
    return found;
  }
}
