/** The projects that lie on servers which are connected directly, and the turns that work in them. */
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { transferIdSchema } from '../../../../domain/servers/transfer-manifest.ts';
import type { Store } from '../../store/store.ts';
import type { ProjectFiles } from '../connections/collaborators.ts';
import type { SnapshotSource } from '../transfers/snapshot-source.ts';
import {
  type ControlledServers,
  ProjectControl,
  type ProjectsOperation,
} from './project-control.ts';
import { exportProject, type ProjectExport } from './project-export.ts';
import type { MutationResult, MutationResults, ProjectMutation } from './project-mutation.ts';
import { ProjectMutations } from './project-mutations.ts';
import {
  gitPathSchema,
  LOCATIONS_MAX,
  PAGE,
  type ProjectBranches,
  type ProjectGitDiff,
  type ProjectGitStatus,
  type ProjectLease,
  type ProjectLeaseRequest,
  type ProjectLeaseStatus,
  type ProjectLocation,
  projectBranchesSchema,
  projectGitDiffSchema,
  projectGitStatusSchema,
  projectLeaseRequestSchema,
  projectLeaseSchema,
  projectLeaseStatusSchema,
  projectLocationSchema,
} from './project-records.ts';
import { type ProjectUploadOptions, uploadProject } from './project-upload.ts';

const pageSchema = z.strictObject({
  projects: z
    .array(projectLocationSchema.extend({ uploadId: transferIdSchema.exactOptional() }))
    .max(PAGE),
  next: z.int().min(0).max(LOCATIONS_MAX).nullable(),
});
const releasedSchema = z.strictObject({ released: z.literal(true) });

export class ProjectFilesService implements ProjectFiles {
  readonly #control: ProjectControl;
  readonly #mutations: ProjectMutations;

  constructor(connections: ControlledServers, store: Store) {
    this.#control = new ProjectControl(connections);
    this.#mutations = new ProjectMutations(this.#control, store);
  }

  async upload(
    connectionId: string,
    projectId: string,
    source: SnapshotSource,
    options: ProjectUploadOptions,
  ): Promise<ProjectLocation> {
    const ask = this.#control.begin(connectionId, '/');
    this.#control.assertDirect(connectionId);
    return uploadProject(ask, projectId, source, options);
  }

  async list(connectionId: string): Promise<readonly ProjectLocation[]> {
    const ask = this.#control.begin(connectionId, '/');
    const found: ProjectLocation[] = [];
    for (let start: number | null = 0; start !== null; ) {
      const page = pageSchema.parse(await ask('projects.list', { start, limit: PAGE }));
      found.push(...page.projects.map(({ uploadId: _, ...location }) => location));
      if (found.length > LOCATIONS_MAX || (page.next !== null && page.next <= start)) {
        throw new VerdalError('project-list-limit');
      }
      start = page.next;
    }
    return found;
  }

  /** A copy that the server keeps until it is disposed of. */
  async export(
    connectionId: string,
    projectId: string,
    { requestId }: { readonly requestId: string },
  ): Promise<ProjectExport> {
    return exportProject(this.#control.begin(connectionId, '/'), projectId, requestId);
  }

  /** Changes the project exactly once, also when the answer is lost and the same is asked again. */
  mutate<Kind extends ProjectMutation['kind']>(
    connectionId: string,
    directory: string,
    mutation: Extract<ProjectMutation, { readonly kind: Kind }>,
    requestId?: string,
  ): Promise<MutationResults[Kind]>;
  mutate(
    connectionId: string,
    directory: string,
    mutation: ProjectMutation,
    requestId?: string,
  ): Promise<MutationResult> {
    return this.#mutations.run(connectionId, directory, mutation, requestId);
  }

  /** Null when the project is no git repository. */
  async gitStatus(connectionId: string, directory: string): Promise<ProjectGitStatus | null> {
    const answer = await this.#ask(connectionId, directory, 'projects.git.status');
    return projectGitStatusSchema.nullable().parse(answer);
  }

  /** Null when the project is no git repository. */
  async gitBranches(connectionId: string, directory: string): Promise<ProjectBranches | null> {
    const answer = await this.#ask(connectionId, directory, 'projects.git.branches');
    return projectBranchesSchema.nullable().parse(answer);
  }

  async gitDiff(connectionId: string, directory: string, path: string): Promise<ProjectGitDiff> {
    gitPathSchema.parse(path);
    const answer = await this.#ask(connectionId, directory, 'projects.git.diff', { path });
    const diff = projectGitDiffSchema.parse(answer);
    const hasText = diff.before !== null || diff.after !== null;
    if (diff.path === path && !(diff.binary && hasText)) return diff;
    throw new VerdalError('project-git-diff-mismatch');
  }

  async status(connectionId: string, directory: string): Promise<ProjectLeaseStatus> {
    return projectLeaseStatusSchema.parse(
      await this.#ask(connectionId, directory, 'projects.lease.status'),
    );
  }

  /** Fails with the server's own code, such as "project-busy", while another turn works there. */
  async acquire(connectionId: string, wanted: ProjectLeaseRequest): Promise<ProjectLease> {
    const { directory, ...request } = projectLeaseRequestSchema.parse(wanted);
    const answer = await this.#ask(connectionId, directory, 'projects.lease.acquire', request);
    const lease = projectLeaseSchema.parse(answer);
    const isMeant =
      lease.directory === directory &&
      lease.ownerId === request.ownerId &&
      lease.sessionId === request.sessionId &&
      lease.messageId === request.messageId;
    if (!isMeant) throw new VerdalError('project-lease-mismatch');
    this.#mutations.turnBegins(connectionId, directory);
    return lease;
  }

  /** With `stop` the server also ends the turn that works under the lease. */
  async release(connectionId: string, held: ProjectLease, stop = false): Promise<void> {
    const { directory, ownerId, generation } = projectLeaseSchema.parse(held);
    const request = { ownerId, generation, ...(stop && { stop }) };
    releasedSchema.parse(
      await this.#ask(connectionId, directory, 'projects.lease.release', request),
    );
  }

  /** The server is being removed here: what runs on it ends, and what was asked of it is forgotten. */
  forgetConnection(connectionId: string): void {
    this.#control.forget(connectionId);
    this.#mutations.forget(connectionId);
  }

  close(): void {
    this.#control.close();
  }

  async #ask(
    connectionId: string,
    directory: string,
    operation: ProjectsOperation,
    payload: Readonly<Record<string, unknown>> = {},
  ): Promise<unknown> {
    return this.#control.begin(connectionId, directory)(operation, { directory, ...payload });
  }
}
