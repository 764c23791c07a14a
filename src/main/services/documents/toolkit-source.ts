/** What ships with the application for documents: a Python package, what it needs, and the skills. */
import { createHash } from 'node:crypto';
import { readdir, readFile, stat } from 'node:fs/promises';
import { dirname, join, resolve } from 'node:path';
import { isFile } from '../../../shared/node/file-kinds.ts';

export const TOOLKIT_PACKAGE = 'docs_mcp';
export const LOCKED_REQUIREMENTS = 'requirements.lock';

const SHIPPED_FOLDER = 'docs-toolkit';
const byName = new Intl.Collator('en').compare;

export interface ToolkitFile {
  /** With "/" between its parts. */
  readonly path: string;
  readonly data: Uint8Array;
}

export interface ToolkitVersions {
  readonly uv: string;
  readonly python: string;
}

export interface ShippedPlaces {
  readonly packaged: boolean;
  readonly resourcesPath: string;
  readonly env?: NodeJS.ProcessEnv;
}

export async function resolveToolkitSource({
  packaged,
  resourcesPath,
  env = process.env,
}: ShippedPlaces): Promise<string> {
  const older = 'sandbox/tools/docs_mcp';
  const places = [
    ...(packaged || !env.TARN_DOCS_TOOLKIT ? [] : [env.TARN_DOCS_TOOLKIT]),
    join(dirname(process.argv[1] ?? ''), SHIPPED_FOLDER),
    join(resourcesPath, SHIPPED_FOLDER),
    ...(packaged ? [] : [join(resourcesPath, older), resolve(older)]),
  ];
  for (const place of places) {
    const entry = await stat(join(place, TOOLKIT_PACKAGE)).catch(() => null);
    if (entry?.isDirectory()) return place;
  }
  throw new Error('documents: the toolkit package is missing from this build');
}

/** Tells kits apart: another package or other versions make another kit. */
export async function toolkitId(source: string, { uv, python }: ToolkitVersions): Promise<string> {
  const hash = createHash('sha256').update(`uv ${uv} python ${python}\n`);
  for (const path of await packageFiles(source)) {
    hash.update(`${path}\n`).update(await readFile(join(source, path)));
  }
  return hash.digest('hex').slice(0, 16);
}

async function packageFiles(source: string): Promise<readonly string[]> {
  const isPart = (name: string) => !/^\.|^__pycache__$|\.egg-info$|\.pyc$/.test(name);
  const files = await filesBelow(source, TOOLKIT_PACKAGE, isPart);
  for (const name of [LOCKED_REQUIREMENTS, 'pyproject.toml']) {
    if (await isFile(join(source, name))) files.push(name);
  }
  return files;
}

/** The first folder of each path is the skill's own. */
export async function readSkillFiles(source: string): Promise<readonly ToolkitFile[]> {
  const root = join(source, 'skills');
  const isPart = (name: string) => !/^\.|^__pycache__$/.test(name);
  const paths = (await filesBelow(root, '', isPart)).filter(path => path.includes('/'));
  return Promise.all(paths.map(async path => ({ path, data: await readFile(join(root, path)) })));
}

async function filesBelow(
  root: string,
  folder: string,
  isPart: (name: string) => boolean,
): Promise<string[]> {
  const entries = await readdir(join(root, folder), { withFileTypes: true }).catch(() => []);
  const files: string[] = [];
  for (const entry of entries.toSorted((a, b) => byName(a.name, b.name))) {
    if (!isPart(entry.name)) continue;
    const path = folder === '' ? entry.name : `${folder}/${entry.name}`;
    if (entry.isDirectory()) files.push(...(await filesBelow(root, path, isPart)));
    else if (entry.isFile()) files.push(path);
  }
  return files;
}
