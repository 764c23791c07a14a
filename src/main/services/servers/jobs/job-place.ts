/** Finds out where on its server a job can work, and with which model. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { RemoteProjectEntry } from '../../../../domain/servers/environments.ts';
import type { RemoteJobChange } from '../../../../domain/servers/server-jobs.ts';
import { MANAGED_WORKSPACE_DIRECTORY } from '../../../../domain/servers/server-tasks.ts';
import { transferDigestSchema } from '../../../../domain/servers/transfer-manifest.ts';
import { reasoningEffortFor } from '../../../../domain/tasks/task-defaults.ts';
import { remoteDirectorySchema } from '../../../../shared/remote-input-schema.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';

export type JobServers = Pick<RemoteConnections, 'get' | 'projects' | 'models'>;

export interface JobPlace {
  readonly directory: string;
  readonly model: { readonly providerID: string; readonly modelID: string };
  /** The effort that is asked of the model; null: whatever it does by itself. */
  readonly variant: string | null;
}

/** Passes an answer on, unless its server has been forgotten meanwhile. */
export type Awaited = <T>(answer: Promise<T>) => Promise<T>;

/** The snapshot of the project that a managed server gives to each run. */
export async function publishedProject(
  servers: JobServers,
  connectionId: string,
  job: RemoteJobChange,
  answered: Awaited,
): Promise<string> {
  const { inputDigest } = await projectOf(servers, connectionId, job, answered);
  if (!transferDigestSchema.safeParse(inputDigest).success || inputDigest === undefined) {
    throw new VerdalError('published-remote-project-required');
  }
  const own = [job.directory, job.tools, job.reasoningEffort, job.agent];
  if (own.some(setting => setting !== undefined)) {
    throw new VerdalError('remote-scheduled-settings-unavailable');
  }
  return inputDigest;
}

export async function managedPlace(
  servers: JobServers,
  connectionId: string,
  { modelId }: RemoteJobChange,
  answered: Awaited,
): Promise<JobPlace> {
  const directory = MANAGED_WORKSPACE_DIRECTORY;
  const { model } = await modelOf(servers, connectionId, directory, modelId, answered);
  return { directory, model, variant: null };
}

export async function directPlace(
  servers: JobServers,
  connectionId: string,
  job: RemoteJobChange,
  answered: Awaited,
): Promise<JobPlace> {
  if (job.cloudBudget) throw new VerdalError('remote-direct-cloud-budget-unavailable');
  const project = await projectOf(servers, connectionId, job, answered);
  const directory = job.directory ?? project.directory;
  const isValid = remoteDirectorySchema.safeParse(directory).success;
  if (!isValid || !isInProject(directory, project.directory)) {
    throw new VerdalError('remote-scheduled-directory-required');
  }
  const { model, info } = await modelOf(servers, connectionId, directory, job.modelId, answered);
  if (model.providerID !== 'tarn') throw new VerdalError('remote-scheduled-tarn-model-required');
  const { reasoningEffort } = job;
  if (reasoningEffort === undefined) return { directory, model, variant: null };
  if (!info) throw new VerdalError('remote-scheduled-reasoning-unavailable');
  return { directory, model, variant: reasoningEffortFor(info, reasoningEffort) };
}

async function projectOf(
  servers: JobServers,
  connectionId: string,
  { projectId }: RemoteJobChange,
  answered: Awaited,
): Promise<RemoteProjectEntry> {
  const projects = await answered(servers.projects(connectionId));
  const project = projects.find(({ id }) => id === projectId);
  if (!project) throw new VerdalError('remote-scheduled-project-unavailable');
  return project;
}

async function modelOf(
  servers: JobServers,
  connectionId: string,
  directory: string,
  wanted: string,
  answered: Awaited,
) {
  const models = await answered(servers.models(connectionId, directory));
  const found = models.find(({ providerId, modelId }) => `${providerId}/${modelId}` === wanted);
  if (!found) throw new VerdalError('remote-scheduled-model-unavailable');
  return { model: { providerID: found.providerId, modelID: found.modelId }, info: found.info };
}

function isInProject(directory: string, project: string): boolean {
  return directory === project || directory.startsWith(`${project.replace(/\/$/, '')}/`);
}
