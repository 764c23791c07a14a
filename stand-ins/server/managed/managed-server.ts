/** A server that gives every task an environment of its own. */
import { randomUUID } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import type { IncomingMessage } from 'node:http';
import { createRequire } from 'node:module';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { z } from 'zod';
import type { RemoteEnvironment } from '../../../src/domain/servers/environments.ts';
import { MANAGED_WORKSPACE_DIRECTORY } from '../../../src/domain/servers/server-tasks.ts';
import { remoteIdSchema } from '../../../src/shared/remote-input-schema.ts';
import { KeptState } from '../../kept-state.ts';
import { type Answer, json, parsed, Refusal } from '../answer.ts';
import { askEngine } from '../engine-calls.ts';
import type { OwnRequest, Route } from '../front.ts';
import { Jobs } from '../jobs/jobs.ts';
import { type Manifest, manifestDigest, manifestOf, sha256 } from '../manifest.ts';
import { writeFiles } from '../project-files.ts';
import type { ServerKind } from '../server-kind.ts';
import { Snapshots } from '../snapshots.ts';
import { EngineModels, type ServerRouter } from './engine-models.ts';
import { type Allocation, Environments } from './environments.ts';
import { applyManagedOptions } from './managed-options.ts';
import { jsonOf, type Operation, type Operations } from './operations.ts';
import { Outboxes } from './outboxes.ts';
import { CloudStorage } from './storage.ts';

const PREPARED_MS = 100;
const OUTBOX_PATH = /^\/v1\/environments\/([\w-]+)\/outbox$/;
const OUTBOX_ITEM_PATH = /^\/v1\/environments\/([\w-]+)\/outbox\/([\w-]+)$/;

const projectSchema = z.object({ id: remoteIdSchema, name: z.string(), inputDigest: z.string() });
type Project = z.infer<typeof projectSchema>;

const stopSchema = z.strictObject({ generation: z.int().min(1) });
const uploadSchema = z.strictObject({ projectId: remoteIdSchema });

/** In what managed servers differ from each other. */
export interface ManagedRules {
  readonly isolation: RemoteEnvironment['isolation'];
  readonly admits: (request: IncomingMessage) => boolean;
  readonly allocation: (body: unknown) => Allocation;
  /** Refuses what isn't agreed; a request that was accepted before isn't asked again. */
  readonly agree?: (allocation: Allocation) => void;
  readonly operations: Operations;
  /** What a stopped task has made stays in the storage of the server. */
  readonly keepsBackups?: true;
}

export interface ManagedServerOptions {
  readonly folder: string;
  readonly rules: ManagedRules;
  readonly router: ServerRouter | undefined;
  readonly trusted: string | undefined;
}

export class ManagedServer implements ServerKind {
  readonly environments: Environments;
  readonly outboxes: Outboxes;
  readonly #storage: CloudStorage | undefined;
  readonly #jobs: Jobs;
  readonly #folder: string;
  readonly #rules: ManagedRules;
  readonly #snapshots: Snapshots;
  readonly #models: EngineModels;
  readonly #published: KeptState<{ projects: Project[] }>;
  /** The project of each upload that is under way. */
  readonly #uploads = new Map<string, string>();
  /** As each environment last told its result. */
  readonly #results = new Map<string, Manifest>();

  constructor({ folder, rules, router, trusted }: ManagedServerOptions) {
    this.#folder = folder;
    this.#rules = rules;
    this.#snapshots = new Snapshots(folder);
    this.#models = new EngineModels(router);
    const projects = z.object({ projects: z.array(projectSchema) });
    this.#published = new KeptState(join(folder, 'projects.json'), projects, { projects: [] });
    this.environments = new Environments({
      folder,
      isolation: rules.isolation,
      snapshots: this.#snapshots,
      models: this.#models,
      trusted,
    });
    this.outboxes = new Outboxes(folder, this.environments);
    if (rules.keepsBackups) this.#storage = new CloudStorage(folder, this.environments);
    this.#jobs = new Jobs(join(folder, 'jobs.json'), {
      open: async (job, runId) => {
        const { id, generation } = await this.#runEnvironment(job.projectId, runId);
        return {
          environmentId: id,
          ask: async (path, body) =>
            askEngine(
              await this.environments.engineOf(id, generation, path),
              body ? 'POST' : 'GET',
              body,
            ),
        };
      },
    });
  }

  readonly route = (request: IncomingMessage, url: URL): Route => {
    const { method = 'GET', headers } = request;
    if (url.pathname === '/v1/health') return { answer: () => json(this.#health()) };
    if (!this.#rules.admits(request)) throw new Refusal(401, 'unauthorized');
    const [, id, path] = /^\/v1\/environments\/([\w-]+)\/opencode(\/.*)$/.exec(url.pathname) ?? [];
    if (id && path) {
      const generation = Number(headers['x-tarn-generation']);
      const engineAt = (itsPath: string) => this.environments.engineOf(id, generation, itsPath);
      if (path === '/tarn/managed-options') {
        return { answer: own => applyManagedOptions(own, engineAt) };
      }
      return { engine: () => engineAt(path + url.search) };
    }
    for (const [itsMethod, pattern, operation] of [
      ...this.#rules.operations,
      ...(this.#storage?.operations ?? []),
      ...this.#operations,
    ]) {
      const ids = pattern.exec(url.pathname)?.slice(1);
      if (ids && itsMethod === method) return { answer: own => answerOf(operation, own, ids) };
    }
    throw new Refusal(404, 'no-such-path');
  };

  /** Every request is judged by what holds now. */
  async secretsChanged(): Promise<void> {}

  async addProject(name: string, files: Readonly<Record<string, string>> = {}): Promise<string> {
    const id = randomUUID();
    const folder = join(this.#folder, 'drafts', id);
    await writeFiles(folder, files);
    this.#publish({ id, name, inputDigest: await this.#snapshots.addFolder(folder) });
    await rm(folder, { recursive: true });
    return id;
  }

  /** As a task would that leaves these files; gives its stopped environment. */
  async leaveResult(projectId: string, files: Readonly<Record<string, string>>): Promise<string> {
    const inputDigest = this.#published.value.projects.find(
      ({ id }) => id === projectId,
    )?.inputDigest;
    if (inputDigest === undefined) throw new Refusal(404, 'no-such-project');
    const { id } = this.environments.allocate({ requestId: randomUUID(), projectId, inputDigest });
    await this.environments.prepared();
    await writeFiles(this.environments.workspaceOf(id), files);
    await this.#stop(id, this.environments.get(id).generation);
    return id;
  }

  async [Symbol.asyncDispose](): Promise<void> {
    this.#jobs[Symbol.dispose]();
    await this.outboxes[Symbol.asyncDispose]();
    await this.environments[Symbol.asyncDispose]();
  }

  readonly #operations: Operations = [
    [
      'GET',
      /^\/v1\/projects$/,
      () =>
        this.#published.value.projects.map(project => ({
          ...project,
          directory: MANAGED_WORKSPACE_DIRECTORY,
        })),
    ],
    ['GET', /^\/v1\/models$/, () => this.#models.list()],
    ['GET', /^\/v1\/environments$/, () => this.environments.list()],
    [
      'POST',
      /^\/v1\/environments$/,
      request => {
        const wanted = this.#rules.allocation(jsonOf(request));
        if (!this.#published.value.projects.some(({ id }) => id === wanted.projectId)) {
          throw new Refusal(404, 'no-such-project');
        }
        const isNew = !this.environments.knows(wanted);
        if (isNew) this.#rules.agree?.(wanted);
        const environment = this.environments.allocate(wanted);
        const { sourceEnvironmentId: source, clonePurpose } = wanted;
        if (isNew && source && clonePurpose !== 'fork') this.outboxes.move(source, environment.id);
        return environment;
      },
    ],
    ['GET', /^\/v1\/environments\/([\w-]+)$/, (_, id = '') => this.environments.get(id)],
    [
      'POST',
      /^\/v1\/environments\/([\w-]+)\/stop$/,
      (request, id = '') => this.#stop(id, parsed(stopSchema, jsonOf(request)).generation),
    ],
    [
      'GET',
      OUTBOX_PATH,
      ({ url }, id = '') => this.outboxes.read(id, url.searchParams.get('sessionId') ?? ''),
    ],
    ['POST', OUTBOX_PATH, (request, id = '') => this.outboxes.add(id, jsonOf(request))],
    [
      'POST',
      /^\/v1\/environments\/([\w-]+)\/outbox\/control$/,
      (request, id = '') => this.outboxes.control(id, jsonOf(request)),
    ],
    [
      'POST',
      OUTBOX_ITEM_PATH,
      (request, id = '', item = '') => this.outboxes.undo(id, item, jsonOf(request)),
    ],
    [
      'PATCH',
      OUTBOX_ITEM_PATH,
      (request, id = '', item = '') =>
        this.outboxes.change(id, item, jsonOf(request), request.url.searchParams.has('undo')),
    ],
    [
      'GET',
      /^\/v1\/environments\/([\w-]+)\/result$/,
      async (_, id = '') => {
        const manifest = await manifestOf(this.environments.workspaceOf(id));
        this.#results.set(id, manifest);
        const { inputDigest: baseDigest } = this.environments.get(id);
        return { manifest, digest: manifestDigest(manifest), baseDigest };
      },
    ],
    [
      'GET',
      /^\/v1\/environments\/([\w-]+)\/result\/blocks\/([0-9a-f]{64})$/,
      async (_, id = '', digest = ''): Promise<Answer> => ({
        status: 200,
        headers: { 'content-type': 'application/octet-stream' },
        body: await this.#resultBlock(id, digest),
      }),
    ],
    ['GET', /^\/v1\/jobs$/, () => this.#jobs.operations['jobs.list']()],
    ['GET', /^\/v1\/job-runs$/, () => this.#jobs.operations['jobs.runs']()],
    ['POST', /^\/v1\/jobs$/, request => this.#jobs.operations['jobs.create'](jsonOf(request))],
    [
      'POST',
      /^\/v1\/jobs\/([\w-]+)\/(activate|run)$/,
      (request, id, what) =>
        this.#jobs.operations[what === 'run' ? 'jobs.run' : 'jobs.activate'](jobOf(request, id)),
    ],
    [
      'PATCH',
      /^\/v1\/jobs\/([\w-]+)$/,
      (request, id) => this.#jobs.operations['jobs.update'](jobOf(request, id)),
    ],
    [
      'DELETE',
      /^\/v1\/jobs\/([\w-]+)$/,
      (request, id) => this.#jobs.operations['jobs.remove'](jobOf(request, id)),
    ],
    [
      'POST',
      /^\/v1\/transfers$/,
      request => {
        const id = randomUUID();
        this.#uploads.set(id, parsed(uploadSchema, jsonOf(request)).projectId);
        return { id };
      },
    ],
    [
      'PUT',
      /^\/v1\/transfers\/([\w-]+)\/blocks\/([0-9a-f]{64})$/,
      async ({ body }, id = '', digest = '') => {
        this.#uploadedProject(id);
        await this.#snapshots.put(digest, body);
        return {};
      },
    ],
    [
      'POST',
      /^\/v1\/transfers\/([\w-]+)\/commit$/,
      async (request, id = '') => {
        const project = this.#uploadedProject(id);
        const digest = await this.#snapshots.commit(jsonOf(request));
        const known = this.#published.value.projects.find(published => published.id === project);
        this.#publish({ id: project, name: known?.name ?? project, inputDigest: digest });
        this.#uploads.delete(id);
        return { digest };
      },
    ],
    [
      'POST',
      /^\/v1\/transfers\/([\w-]+)\/revoke$/,
      (_, id = '') => {
        this.#uploads.delete(id);
        return {};
      },
    ],
  ];

  async #stop(id: string, generation: number): Promise<RemoteEnvironment> {
    const stopped = await this.environments.stop(id, generation);
    await this.#storage?.backUp(id);
    return stopped;
  }

  #health() {
    const { version: opencodeVersion } = engineManifest();
    return { protocol: 1, opencodeVersion, isolation: this.#rules.isolation, ready: true };
  }

  async #resultBlock(id: string, digest: string): Promise<Buffer> {
    const file = this.#results.get(id)?.files.find(known => known.digest === digest);
    if (!file) throw new Refusal(404, 'no-such-block');
    const content = await readFile(join(this.environments.workspaceOf(id), file.path));
    if (sha256(content) !== digest) throw new Refusal(409, 'result-changed');
    return content;
  }

  /** Each run gets one of its own, as soon as it can work. */
  async #runEnvironment(projectId: string, runId: string): Promise<RemoteEnvironment> {
    const project = this.#published.value.projects.find(({ id }) => id === projectId);
    if (!project) throw new Refusal(404, 'no-such-project');
    const { inputDigest } = project;
    const { id } = this.environments.allocate({ requestId: runId, projectId, inputDigest });
    for (;;) {
      const environment = this.environments.get(id);
      if (environment.status === 'ready' || environment.status === 'running') return environment;
      if (environment.status === 'quarantined') throw new Error('schedule-engine-unavailable');
      await pause(PREPARED_MS);
    }
  }

  #uploadedProject(uploadId: string): string {
    const project = this.#uploads.get(uploadId);
    if (project === undefined) throw new Refusal(404, 'no-such-transfer');
    return project;
  }

  #publish(project: Project): void {
    const { value } = this.#published;
    value.projects = [...value.projects.filter(({ id }) => id !== project.id), project];
    this.#published.save();
  }
}

/** What isn't an answer already is told as JSON. */
async function answerOf(
  operation: Operation,
  request: OwnRequest,
  ids: readonly string[],
): Promise<Answer> {
  const result = await operation(request, ...ids);
  return isAnswer(result) ? result : json(result);
}

function isAnswer(value: unknown): value is Answer {
  return typeof value === 'object' && value !== null && 'headers' in value && 'body' in value;
}

function jobOf(request: OwnRequest, id: string | undefined): object {
  return { ...Object(jsonOf(request)), id };
}

function engineManifest(): { readonly version: string } {
  return createRequire(import.meta.url)('opencode-ai/package.json');
}
