/** What a server is asked about its jobs: the same of every kind of server, each in its own way. */
import {
  type RemoteJobRun,
  type ServerJob,
  serverJobSchema,
  serverJobsSchema,
  serverRunsSchema,
} from '../../../../domain/servers/server-jobs.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';

/** Servers that are connected directly know the operations by their names. */
const OPERATIONS = {
  'jobs.list': ['GET', ''],
  'jobs.get': ['GET', ''],
  'jobs.create': ['POST', ''],
  'jobs.update': ['PATCH', ''],
  'jobs.remove': ['DELETE', ''],
  'jobs.activate': ['POST', '/activate'],
  'jobs.run': ['POST', '/run'],
} as const;

type Body = Readonly<Record<string, unknown>>;

export class JobRequests {
  readonly #connections: Pick<RemoteConnections, 'get' | 'directControl' | 'requestControl'>;

  constructor(connections: Pick<RemoteConnections, 'get' | 'directControl' | 'requestControl'>) {
    this.#connections = connections;
  }

  async list(connectionId: string): Promise<readonly ServerJob[]> {
    return serverJobsSchema.parse(await this.#ask(connectionId, 'jobs.list'));
  }

  async get(connectionId: string, jobId: string): Promise<ServerJob> {
    return serverJobSchema.parse(await this.#ask(connectionId, 'jobs.get', undefined, jobId));
  }

  async create(connectionId: string, job: Body): Promise<ServerJob> {
    return serverJobSchema.parse(await this.#ask(connectionId, 'jobs.create', job));
  }

  async activate(connectionId: string, job: ServerJob): Promise<ServerJob> {
    const { id, revision, ownershipGeneration } = job;
    const body = { revision, ownershipGeneration };
    return serverJobSchema.parse(await this.#ask(connectionId, 'jobs.activate', body, id));
  }

  async update(connectionId: string, jobId: string, change: Body): Promise<ServerJob> {
    return serverJobSchema.parse(await this.#ask(connectionId, 'jobs.update', change, jobId));
  }

  async remove(connectionId: string, jobId: string, revision: number): Promise<void> {
    await this.#ask(connectionId, 'jobs.remove', { revision }, jobId);
  }

  async run(connectionId: string, jobId: string, revision: number): Promise<void> {
    await this.#ask(connectionId, 'jobs.run', { revision }, jobId);
  }

  async runs(connectionId: string): Promise<readonly RemoteJobRun[]> {
    const runs = this.#isDirect(connectionId)
      ? await this.#connections.directControl(connectionId, '/', 'jobs.runs')
      : await this.#connections.requestControl(connectionId, '/v1/job-runs');
    return serverRunsSchema.parse(runs);
  }

  async #ask(
    connectionId: string,
    operation: keyof typeof OPERATIONS,
    body?: Body,
    jobId?: string,
  ): Promise<unknown> {
    if (this.#isDirect(connectionId)) {
      const payload = { ...body, ...(jobId !== undefined && { id: jobId }) };
      return this.#connections.directControl(connectionId, '/', operation, payload);
    }
    const [method, suffix] = OPERATIONS[operation];
    const path = jobId === undefined ? '/v1/jobs' : `/v1/jobs/${jobId}${suffix}`;
    return this.#connections.requestControl(connectionId, path, {
      method,
      ...(body && { body: JSON.stringify(body) }),
    });
  }

  #isDirect(connectionId: string): boolean {
    return this.#connections.get(connectionId).kind === 'opencode';
  }
}
