/** The environments of a managed server: each has a folder and an engine that see nothing of the others. */
import { randomBytes, randomUUID } from 'node:crypto';
import { cp, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import {
  environmentSchema,
  type RemoteEnvironment,
} from '../../../src/domain/servers/environments.ts';
import { MANAGED_WORKSPACE_DIRECTORY } from '../../../src/domain/servers/server-tasks.ts';
import { messageOf } from '../../../src/shared/unknown-values.ts';
import { KeptState } from '../../kept-state.ts';
import { Refusal } from '../answer.ts';
import { Engine } from '../engine.ts';
import type { EngineTarget } from '../pass-on.ts';
import { makeRepository } from '../projects/repositories.ts';
import { SERVER_USER } from '../server-kind.ts';
import type { Snapshots } from '../snapshots.ts';
import { type EngineModels, SERVER_AGENTS } from './engine-models.ts';

const rowSchema = z.object({
  requestId: z.string(),
  environment: environmentSchema,
  /** Whose files and sessions it goes on with. */
  sourceId: z.string().optional(),
});
type Row = z.infer<typeof rowSchema>;

export interface Allocation {
  readonly requestId: string;
  readonly projectId: string;
  readonly inputDigest: string;
  readonly sourceEnvironmentId?: string;
  readonly clonePurpose?: 'resume' | 'fork';
  readonly taskScopeId?: string;
  readonly preparedImageId?: string;
  readonly quoteId?: string;
}

export interface EnvironmentsOptions {
  readonly folder: string;
  readonly isolation: RemoteEnvironment['isolation'];
  readonly snapshots: Snapshots;
  readonly models: EngineModels;
  readonly trusted: string | undefined;
}

interface RunningEngine {
  readonly engine: Engine;
  readonly authorization: string;
}

export class Environments implements AsyncDisposable {
  readonly #options: EnvironmentsOptions;
  readonly #kept: KeptState<{ rows: Row[] }>;
  readonly #engines = new Map<string, Promise<RunningEngine>>();
  readonly #preparing = new Set<Promise<void>>();

  constructor(options: EnvironmentsOptions) {
    this.#options = options;
    const file = join(options.folder, 'environments.json');
    this.#kept = new KeptState(file, z.object({ rows: z.array(rowSchema) }), { rows: [] });
    for (const row of this.#kept.value.rows) this.#takeUp(row);
  }

  list(): readonly RemoteEnvironment[] {
    return this.#kept.value.rows.map(({ environment }) => environment);
  }

  get(id: string): RemoteEnvironment {
    return this.#row(id).environment;
  }

  knows({ requestId }: Allocation): boolean {
    return this.#kept.value.rows.some(row => row.requestId === requestId);
  }

  /** The same request gives the same environment, however often it comes. */
  allocate(allocation: Allocation): RemoteEnvironment {
    const { requestId, projectId, inputDigest, sourceEnvironmentId } = allocation;
    const { taskScopeId, preparedImageId } = allocation;
    const known = this.#kept.value.rows.find(row => row.requestId === requestId);
    if (known) return known.environment;
    const source = sourceEnvironmentId === undefined ? undefined : this.get(sourceEnvironmentId);
    if (source && source.status !== 'stopped') throw new Refusal(409, 'source-not-stopped');
    const id = `env_${randomUUID()}`;
    const environment: RemoteEnvironment = {
      id,
      projectId,
      inputDigest,
      ...(taskScopeId !== undefined && { taskScopeId }),
      ...(preparedImageId !== undefined && { preparedImageId }),
      generation: 1,
      status: 'queued',
      isolation: this.#options.isolation,
      endpointPath: `/v1/environments/${id}/opencode`,
      directory: MANAGED_WORKSPACE_DIRECTORY,
      reason: null,
    };
    this.#kept.value.rows.push({ requestId, environment, sourceId: source?.id });
    this.#kept.save();
    this.#startPreparing(id);
    return environment;
  }

  async stop(id: string, generation: number): Promise<RemoteEnvironment> {
    this.#assertCurrent(id, generation);
    this.#change(id, { status: 'stopping' });
    await this.#endEngine(id);
    return this.#change(id, { status: 'stopped', reason: 'requested' });
  }

  /** As after a crash of the server: work goes on in a new generation, and the old one is refused. */
  async startAnew(id: string): Promise<RemoteEnvironment> {
    await this.#endEngine(id);
    return this.#change(id, { generation: this.get(id).generation + 1, status: 'ready' });
  }

  async engineOf(id: string, generation: number, path: string): Promise<EngineTarget> {
    this.#assertCurrent(id, generation);
    if (this.get(id).status !== 'ready') throw new Refusal(409, 'environment-not-ready');
    const running = this.#engines.get(id) ?? this.#newEngine(id);
    this.#engines.set(id, running);
    const { engine, authorization } = await running;
    return { port: await engine.port(), path, authorization };
  }

  workspaceOf(id: string): string {
    return join(this.#folderOf(this.get(id).id), 'workspace');
  }

  /** None is on its way any more. */
  async prepared(): Promise<void> {
    await Promise.all(this.#preparing);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.prepared();
    await Promise.all([...this.#engines.keys()].map(id => this.#endEngine(id)));
  }

  /** What the last run of the server left. */
  #takeUp({ environment: { id, status, generation } }: Row): void {
    if (status === 'ready') this.#change(id, { generation: generation + 1 });
    if (status === 'stopping') this.#change(id, { status: 'stopped' });
    if (status === 'queued' || status === 'preparing') this.#startPreparing(id);
  }

  #startPreparing(id: string): void {
    const work = this.#prepare(id).finally(() => this.#preparing.delete(work));
    this.#preparing.add(work);
  }

  /** A continued environment has the files and the sessions of the earlier one. */
  async #prepare(id: string): Promise<void> {
    const { sourceId } = this.#row(id);
    this.#change(id, { status: 'preparing' });
    const folder = this.#folderOf(id);
    try {
      await rm(folder, { recursive: true, force: true });
      if (sourceId === undefined) {
        const { inputDigest } = this.get(id);
        await this.#options.snapshots.writeTo(join(folder, 'workspace'), inputDigest);
        // By this its engine tells what the task has changed.
        await makeRepository(join(folder, 'workspace'));
      } else {
        // A link within the folder must not lead back into that of the source.
        const copying = { recursive: true, verbatimSymlinks: true, preserveTimestamps: true };
        await cp(this.#folderOf(sourceId), folder, copying);
      }
      if (this.get(id).status === 'preparing') this.#change(id, { status: 'ready' });
    } catch (error) {
      this.#change(id, { status: 'quarantined', reason: messageOf(error).slice(0, 256) });
    }
  }

  async #newEngine(id: string): Promise<RunningEngine> {
    const { models, trusted } = this.#options;
    const password = randomBytes(24).toString('base64url');
    const engine = new Engine({
      home: join(this.#folderOf(id), 'engine'),
      folders: { [MANAGED_WORKSPACE_DIRECTORY]: this.workspaceOf(id) },
      password,
      trusted,
      config: await models.config(),
      agents: SERVER_AGENTS,
    });
    const login = Buffer.from(`${SERVER_USER}:${password}`).toString('base64');
    return { engine, authorization: `Basic ${login}` };
  }

  async #endEngine(id: string): Promise<void> {
    const running = await this.#engines.get(id);
    this.#engines.delete(id);
    await running?.engine[Symbol.asyncDispose]();
  }

  #assertCurrent(id: string, generation: number): void {
    const { status, generation: current } = this.get(id);
    if (generation !== current || status === 'stopped') throw new Refusal(409, 'stale-generation');
  }

  #change(id: string, change: Partial<RemoteEnvironment>): RemoteEnvironment {
    const row = this.#row(id);
    row.environment = { ...row.environment, ...change };
    this.#kept.save();
    return row.environment;
  }

  #row(id: string): Row {
    const row = this.#kept.value.rows.find(({ environment }) => environment.id === id);
    if (!row) throw new Refusal(404, 'no-such-environment');
    return row;
  }

  #folderOf(id: string): string {
    return join(this.#options.folder, 'environments', id);
  }
}
