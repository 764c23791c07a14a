/** Where the projects of a server lie: on its disk, and by the paths under which its engine sees them. */
import { mkdir, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { dirname, join, posix } from 'node:path';
import { z } from 'zod';
import { DIRECT_PROJECTS_DIRECTORY } from '../../../src/domain/servers/server-tasks.ts';
import { tolerateMissing } from '../../../src/shared/node/file-errors.ts';
import { Refusal } from '../answer.ts';

/** Further folders that tasks were given, and the files of their messages. */
export const INPUTS = '.tarn-inputs';
const LOCATION = /^location(?:-[\w-]+)?\.json$/;

export const projectIdSchema = z.string().regex(/^[A-Za-z0-9_-]{1,64}$/);

export interface ProjectPlace {
  readonly projectId: string;
  readonly inputId?: string | undefined;
}

export interface Location extends ProjectPlace {
  readonly name: string;
  readonly manifestDigest: string;
}

export class ProjectPlaces {
  readonly folder: string;

  constructor(folder: string) {
    this.folder = folder;
  }

  /** On the disk. */
  pathOf(place: ProjectPlace): string {
    return join(this.folder, partsOf(place));
  }

  /** Of a folder that the client names by its path on the server. */
  pathAt(directory: string): string {
    const inside = posix.relative(DIRECT_PROJECTS_DIRECTORY, directory);
    if (inside.startsWith('..')) throw new Refusal(403, 'project-directory-unavailable');
    return join(this.folder, inside);
  }

  async add({ projectId, inputId, name, manifestDigest }: Location): Promise<unknown> {
    const location = {
      id: projectId,
      projectId,
      directory: posix.join(DIRECT_PROJECTS_DIRECTORY, partsOf({ projectId, inputId })),
      name,
      kind: inputId === undefined ? 'workspace' : 'input',
      ...(inputId !== undefined && { inputId }),
      manifestDigest,
    };
    const file = inputId === undefined ? 'location.json' : `location-${inputId}.json`;
    const path = join(this.folder, projectId, file);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, JSON.stringify(location));
    return location;
  }

  async list(): Promise<readonly unknown[]> {
    const found: unknown[] = [];
    for (const id of await entriesOf(this.folder)) {
      const folder = join(this.folder, id);
      for (const name of (await entriesOf(folder)).filter(name => LOCATION.test(name))) {
        found.push(JSON.parse(await readFile(join(folder, name), 'utf8')));
      }
    }
    return found;
  }

  async remove(projectId: string): Promise<void> {
    const folder = join(this.folder, projectId);
    if ((await entriesOf(folder)).length === 0) throw new Refusal(404, 'project-not-found');
    await rm(folder, { recursive: true });
  }
}

function partsOf({ projectId, inputId }: ProjectPlace): string {
  return join(projectId, 'workspace', ...(inputId === undefined ? [] : [INPUTS, inputId]));
}

async function entriesOf(folder: string): Promise<readonly string[]> {
  const names = await readdir(folder).catch(error => {
    // A file lies beside the projects.
    if (error.code === 'ENOTDIR') return [];
    return tolerateMissing(error);
  });
  return (names ?? []).sort();
}
