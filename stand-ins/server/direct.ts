/** A server on which one engine works for everybody who knows the password. */
import { randomUUID } from 'node:crypto';
import { readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { DIRECT_PROJECTS_DIRECTORY } from '../../src/domain/servers/server-tasks.ts';
import { tolerateMissing } from '../../src/shared/node/file-errors.ts';
import { json, Refusal } from './answer.ts';
import { Engine } from './engine.ts';
import { CONTROL_PATH, type Route } from './front.ts';
import { manifestDigest, manifestOf } from './manifest.ts';
import { writeFiles } from './project-files.ts';
import { isAuthorized, type ServerKind, type ServerSecrets } from './server-kind.ts';

const PROGRAM_VERSION = '0.1.0';
const SKILLS_PATH = '/tarn/skills/publish';
const LOCATION_FILE = 'location.json';

const controlSchema = z.object({
  operation: z.string(),
  directory: z.string(),
  payload: z.record(z.string(), z.unknown()),
});
const pageSchema = z.object({
  start: z.int().min(0).default(0),
  limit: z.int().min(1).max(64).default(64),
});
const projectSchema = z.object({ projectId: z.string().regex(/^[A-Za-z0-9_-]{1,64}$/) });

type Operation = (payload: unknown) => unknown;

export class DirectServer implements ServerKind {
  readonly #secrets: ServerSecrets;
  readonly #projects: string;
  readonly #home: string;
  #engine: Engine;

  constructor(folder: string, secrets: ServerSecrets) {
    this.#secrets = secrets;
    this.#projects = join(folder, 'projects');
    this.#home = join(folder, 'engine');
    this.#engine = this.#newEngine();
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
        const { operation, payload } = parsed(controlSchema, JSON.parse(body.toString()));
        const work = this.#operations[operation];
        if (!work) throw new Refusal(400, 'unknown-control-operation');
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
    const workspace = join(this.#projects, id, 'workspace');
    await writeFiles(workspace, files);
    const location = {
      id,
      projectId: id,
      directory: `${DIRECT_PROJECTS_DIRECTORY}/${id}/workspace`,
      name,
      kind: 'workspace',
      manifestDigest: manifestDigest(await manifestOf(workspace)),
    };
    await writeFile(join(this.#projects, id, LOCATION_FILE), JSON.stringify(location));
    return id;
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#engine[Symbol.asyncDispose]();
  }

  readonly #operations: Readonly<Record<string, Operation>> = {
    capabilities: () => ({
      version: PROGRAM_VERSION,
      browser: false,
      connectors: false,
      schedules: false,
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
      const all = await this.#locations();
      const end = start + limit;
      return { projects: all.slice(start, end), next: end < all.length ? end : null };
    },
    'projects.remove': async payload => {
      const { projectId } = parsed(projectSchema, payload);
      const found = await readdir(join(this.#projects, projectId)).catch(tolerateMissing);
      if (!found) throw new Refusal(404, 'project-not-found');
      await rm(join(this.#projects, projectId), { recursive: true });
      return { removed: true };
    },
  };

  async #locations(): Promise<readonly unknown[]> {
    const ids = (await readdir(this.#projects).catch(tolerateMissing)) ?? [];
    const texts = ids.sort().map(async id => {
      const file = join(this.#projects, id, LOCATION_FILE);
      return readFile(file, 'utf8').catch(tolerateMissing);
    });
    return (await Promise.all(texts)).flatMap(text => (text === null ? [] : [JSON.parse(text)]));
  }

  #newEngine(): Engine {
    const { password, trusted } = this.#secrets;
    const folders = { [DIRECT_PROJECTS_DIRECTORY]: this.#projects };
    return new Engine({ home: this.#home, folders, password, trusted });
  }
}

function parsed<T>(schema: z.ZodType<T>, value: unknown): T {
  const { data, success } = schema.safeParse(value);
  if (!success) throw new Refusal(400, 'invalid-control-request');
  return data;
}
