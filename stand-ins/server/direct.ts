/** A server on which one engine works for everybody who knows the password. */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { z } from 'zod';
import { DIRECT_PROJECTS_DIRECTORY } from '../../src/domain/servers/server-tasks.ts';
import { json, parsed, Refusal } from './answer.ts';
import { Engine } from './engine.ts';
import { askEngine } from './engine-calls.ts';
import { Connectors } from './features/connectors.ts';
import { Memory } from './features/memory.ts';
import { Skills } from './features/skills.ts';
import { CONTROL_PATH, type Route } from './front.ts';
import { Jobs } from './jobs/jobs.ts';
import { manifestDigest, manifestOf } from './manifest.ts';
import { Browsers } from './previews/browsers.ts';
import { PreviewChildren } from './previews/preview-children.ts';
import { writeFiles } from './project-files.ts';
import { Changes } from './projects/changes.ts';
import { Exports } from './projects/exports.ts';
import { type AskEngine, Leases } from './projects/leases.ts';
import { ProjectPlaces, projectIdSchema } from './projects/project-places.ts';
import { Uploads } from './projects/uploads.ts';
import {
  authorizationFor,
  isAuthorized,
  type ServerKind,
  type ServerSecrets,
} from './server-kind.ts';
import { Snapshots } from './snapshots.ts';

const PROGRAM_VERSION = '0.1.0';
const SKILLS_PATH = '/tarn/skills/publish';

const controlSchema = z.object({
  operation: z.string(),
  directory: z.string(),
  payload: z.record(z.string(), z.unknown()),
});
const pageSchema = z.object({
  start: z.int().min(0).default(0),
  limit: z.int().min(1).max(64).default(64),
});
const projectSchema = z.object({ projectId: projectIdSchema });

type Operation = (payload: unknown) => unknown;

/** What servers of earlier versions don't know. */
const PUBLISHING = ['skills.publish', 'connectors.publish'];

export class DirectServer implements ServerKind {
  readonly #secrets: ServerSecrets;
  readonly #places: ProjectPlaces;
  readonly #home: string;
  readonly #operations: Readonly<Record<string, Operation>>;
  readonly #previews: PreviewChildren;
  readonly #browsers: Browsers;
  readonly #jobs: Jobs;
  readonly #isOld: boolean;
  #engine: Engine;

  constructor(folder: string, secrets: ServerSecrets, isOld = false) {
    this.#isOld = isOld;
    this.#secrets = secrets;
    this.#places = new ProjectPlaces(join(folder, 'projects'));
    this.#home = join(folder, 'engine');
    this.#engine = this.#newEngine();
    const snapshots = new Snapshots(folder);
    const ask: AskEngine = async (directory, path, body) => {
      const target = {
        port: await this.#engine.port(),
        path: `${path}?${new URLSearchParams({ directory })}`,
        authorization: authorizationFor(secrets.password),
      };
      return askEngine(target, body ? 'POST' : 'GET', body).catch(() => {
        throw new Refusal(409, 'project-engine-refused');
      });
    };
    const leases = new Leases(ask);
    this.#previews = new PreviewChildren(this.#places, this.#home);
    this.#browsers = new Browsers(join(folder, 'browsers'));
    this.#jobs = new Jobs(join(folder, 'jobs.json'), {
      open: async ({ directory = DIRECT_PROJECTS_DIRECTORY }) => ({
        environmentId: null,
        ask: (path, body) => ask(directory, path, body),
      }),
    });
    this.#operations = {
      ...this.#ownOperations,
      ...new Uploads(folder, this.#places, snapshots).operations,
      ...new Exports(this.#places, snapshots).operations,
      ...leases.operations,
      ...new Changes(this.#places, leases, ask).operations,
      ...this.#previews.operations,
      ...this.#browsers.operations,
      ...this.#jobs.operations,
      ...new Memory(this.#home).operations,
      ...new Skills(folder, this.#home).operations,
      ...new Connectors(folder, this.#home, ask).operations,
    };
  }

  readonly route = (request: Parameters<ServerKind['route']>[0], url: URL): Route => {
    if (url.pathname !== CONTROL_PATH && url.pathname !== SKILLS_PATH) {
      // The engine itself asks for the password.
      return {
        engine: async () => ({ port: await this.#engine.port(), path: request.url ?? '/' }),
      };
    }
    if (!isAuthorized(request, this.#secrets.password)) throw new Refusal(401, 'unauthorized');
    if (request.method !== 'POST') throw new Refusal(405, 'method-not-allowed');
    return {
      answer: async ({ body }) => {
        const { operation, payload } = parsed(controlSchema, controlRequest(body));
        const work = this.#operations[operation];
        const isUnknown = this.#isOld && PUBLISHING.includes(operation);
        if (!work || isUnknown) throw new Refusal(400, 'unknown-control-operation');
        return json(await work(payload));
      },
    };
  };

  /** The engine learns of another password only when it starts anew. */
  async secretsChanged(): Promise<void> {
    await this.#engine[Symbol.asyncDispose]();
    this.#engine = this.#newEngine();
  }

  /** A project as an upload leaves it, with the files by their paths. */
  async addProject(name: string, files: Readonly<Record<string, string>> = {}): Promise<string> {
    const id = randomUUID();
    const workspace = this.#places.pathOf({ projectId: id });
    await writeFiles(workspace, files);
    const digest = manifestDigest(await manifestOf(workspace));
    await this.#places.add({ projectId: id, name, manifestDigest: digest });
    return id;
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await Promise.all([this.#previews, this.#browsers].map(part => part[Symbol.asyncDispose]()));
    this.#jobs[Symbol.dispose]();
    await this.#engine[Symbol.asyncDispose]();
  }

  readonly #ownOperations: Readonly<Record<string, Operation>> = {
    capabilities: () => ({
      version: PROGRAM_VERSION,
      browser: true,
      connectors: true,
      schedules: true,
      skills: true,
      memory: true,
      featurePublish: !this.#isOld,
      runtime: { platform: 'linux', arch: process.arch },
    }),
    'maintenance.info': () => ({
      version: PROGRAM_VERSION,
      target: null,
      phase: 'current',
      checkedAt: Date.now(),
    }),
    'projects.list': async payload => {
      const { start, limit } = parsed(pageSchema, payload);
      const all = await this.#places.list();
      const end = start + limit;
      return { projects: all.slice(start, end), next: end < all.length ? end : null };
    },
    'projects.remove': async payload => {
      const { projectId } = parsed(projectSchema, payload);
      await this.#places.remove(projectId);
      return { removed: true };
    },
  };

  #newEngine(): Engine {
    const { password, trusted } = this.#secrets;
    const folders = { [DIRECT_PROJECTS_DIRECTORY]: this.#places.folder };
    return new Engine({ home: this.#home, folders, password, trusted });
  }
}

const DATA = Buffer.from('"data":"');

/** The parts of files come by the hundred: as texts in JSON they would take most of the server's time. */
function controlRequest(body: Buffer): unknown {
  const before = body.includes('"operation":"projects.put"') ? body.indexOf(DATA) : -1;
  if (before === -1) return JSON.parse(body.toString());
  const start = before + DATA.length;
  const end = body.indexOf('"', start);
  const request = JSON.parse(body.toString('utf8', 0, start) + body.toString('utf8', end));
  request.payload.data = Buffer.from(body.toString('latin1', start, end), 'base64');
  return request;
}
