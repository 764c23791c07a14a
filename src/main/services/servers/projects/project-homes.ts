/**
 * Which projects of this computer live on a server. From the day on which a folder has been copied
 * there, tasks of this computer leave the original alone: nobody would bring the two together again.
 */
import { resolve, sep } from 'node:path';
import { z } from 'zod';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { isNamedProjectId, projectKey } from '../../../../domain/projects/projects.ts';
import {
  REMOTE_PROJECT_HOME_LIMIT,
  type StoredProject,
} from '../../../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { Store } from '../../store/store.ts';
import { readStoredRows } from '../../store/stored-rows.ts';

const SETTING = 'remoteProjectHomes';
/** Begins the keys of projects that belong to one task alone. */
export const CHAT_KEY = 'chat:';

const serverHomeSchema = z.strictObject({
  connectionId: z.string().min(1).max(128),
  projectId: z.string().regex(/^[A-Za-z0-9_-]{1,128}$/),
  /** Empty until the copy is complete. */
  directory: z.string().max(2048),
});
export type ServerHome = Readonly<z.infer<typeof serverHomeSchema>>;

const recordSchema = z
  .strictObject({
    /** The project's own key, or that of a further folder that was copied for one request. */
    key: z.string().max(4096),
    /** The folder that was copied, if the project had one. */
    source: z.string().max(4096).nullable(),
    name: z.string().max(512),
    home: serverHomeSchema,
    /** Of the upload: the same one again resumes it. */
    requestId: z.string(),
    /** The leave to copy the folder, as long as the copy is needed. */
    grantId: z.string().exactOptional(),
    uploadStarted: z.boolean().exactOptional(),
    ready: z.boolean(),
  })
  .refine(({ ready, home }) => !ready || home.directory.startsWith('/'));
export type ProjectHomeRecord = Readonly<z.infer<typeof recordSchema>>;

export class ProjectHomes {
  readonly #store: Store;
  readonly #records: Map<string, ProjectHomeRecord>;

  constructor(store: Store) {
    this.#store = store;
    const rows = readStoredRows(store, SETTING, recordSchema, REMOTE_PROJECT_HOME_LIMIT);
    this.#records = new Map(rows.map(record => [record.key, record]));
  }

  get isFull(): boolean {
    return this.#records.size >= REMOTE_PROJECT_HOME_LIMIT;
  }

  get(key: string): ProjectHomeRecord | undefined {
    return this.#records.get(key);
  }

  put(record: ProjectHomeRecord): void {
    this.#records.set(record.key, record);
    this.#save();
  }

  /** Forgets all that the test finds. */
  remove(isGone: (record: ProjectHomeRecord) => boolean): void {
    const before = this.#records.size;
    for (const [key, record] of this.#records) if (isGone(record)) this.#records.delete(key);
    if (this.#records.size < before) this.#save();
  }

  /** Of a folder or of a project with an id; null while it lives on this computer. */
  home(source: string): ServerHome | null {
    const record = this.#records.get(canonicalSource(source));
    return record?.ready ? record.home : null;
  }

  /** The project in that folder of the server. Folders that were copied into it come after it. */
  at(connectionId: string, directory: string): ProjectHomeRecord | null {
    for (const record of this.#records.values()) {
      const { ready, home } = record;
      if (ready && home.connectionId === connectionId && home.directory === directory) {
        return record;
      }
    }
    return null;
  }

  /** Refuses a task of this computer that would change what has its home on a server. */
  assertLocal({ projectId, projectPath, folders }: TaskSettings): void {
    if (this.#records.size === 0) return;
    const sources = [...this.#records.values()].flatMap(({ source }) =>
      source === null ? [] : [canonicalSource(source)],
    );
    const own = projectPath === undefined ? null : canonicalSource(projectPath);
    const writable = folders
      .filter(({ mode }) => mode === 'rw')
      .map(({ path }) => canonicalSource(path));
    const isAway =
      (projectId && this.#records.get(projectId)?.ready) ||
      sources.some(source => source === own || writable.some(path => overlap(path, source)));
    if (isAway) throw new VerdalError('project-home-is-remote');
  }

  /** Only here stands which projects live on a server: no list of a page adds or loses one. */
  projectSettings(projects: readonly StoredProject[]): readonly StoredProject[] {
    const listed = projects.map(({ remote: _, ...project }): StoredProject => {
      const home = this.home(projectKey(project));
      return home ? { ...project, mode: 'rw', remote: home } : project;
    });
    const keys = new Set(listed.map(project => canonicalSource(projectKey(project))));
    const now = Date.now();
    for (const { key, source, name, home, ready } of this.#records.values()) {
      const isFolder = source !== null && !key.startsWith(CHAT_KEY) && !isNamedProjectId(key);
      if (!ready || !isFolder || keys.has(key)) continue;
      const project = { path: source, name, mode: 'rw', createdAt: now, updatedAt: now } as const;
      listed.push({ ...project, remote: home });
    }
    return listed;
  }

  #save(): void {
    this.#store.setSetting(SETTING, [...this.#records.values()]);
  }
}

/** A folder in one form, whether it exists or not. The id of a project stays as it is. */
export function canonicalSource(value: string): string {
  if (isNamedProjectId(value)) return value;
  const path = resolve(value);
  return process.platform === 'win32' ? path.toLowerCase() : path;
}

function overlap(one: string, other: string): boolean {
  const isIn = (path: string, folder: string) =>
    path === folder || path.startsWith(folder.endsWith(sep) ? folder : folder + sep);
  return isIn(one, other) || isIn(other, one);
}
