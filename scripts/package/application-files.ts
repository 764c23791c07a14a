/** Gathers what runs on the user's computer, and nothing that only serves its development. */
import { hash } from 'node:crypto';
import {
  chmodSync,
  copyFileSync,
  cpSync,
  existsSync,
  mkdirSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import manifest from '../../package.json' with { type: 'json' };
import { resolveHostOpencode } from '../../src/main/services/opencode/engine-program.ts';
import { UPDATE_CONFIG } from '../../src/main/services/updates/update-config.ts';
import type values from '../../src/shared/build-values.json';
import { copyPackages } from './node-packages.ts';
import { root, run } from './programs.ts';

export type BuildValues = Omit<typeof values, 'engineDigests'>;

/** The folder of the installed application. */
export const HOME = '/opt/tarn-verdal';

const PAGE_SOURCES = ['ui', 'infrastructure', 'src', 'scripts', 'package-lock.json'];
const PROCESS_SOURCES = ['src/shared', 'src/domain', 'src/main', 'src/shell'];

/** They come with their programs, apart from the other packages. */
const RUNTIME = 'node';
const ENGINE = 'opencode-ai';

const LAUNCHER = `#!/bin/sh
# Compiled once for each user: the application's own folder can't be written to.
export NODE_COMPILE_CACHE="\${XDG_CACHE_HOME:-$HOME/.cache}/tarn-verdal/code"
# Look-ups of names take a thread each: an environment that asks for dead ones must not stop all.
export UV_THREADPOOL_SIZE=128
# An update may be under way.
flock --shared --timeout 120 ${HOME}/package.json true
exec ${HOME}/runtime/tarn-verdal ${HOME}/src/main/start.js "$@"
`;

const UPDATER = `#!/bin/sh
exec ${HOME}/runtime/tarn-verdal ${HOME}/src/main/desktop/install-update.ts "$@"
`;

/** Answers the folder that holds the files as they will lie under "/". */
export async function assembleApplication(
  work: string,
  version: string,
  given: BuildValues,
): Promise<string> {
  const tree = join(work, 'tree');
  const home = join(tree, HOME);
  mkdirSync(join(home, 'runtime'), { recursive: true });
  const engineDigests = await copyEngine(join(home, 'engine'));

  const source = join(work, 'source');
  // Links among our own files stay as they are, here and below.
  for (const place of PAGE_SOURCES) {
    cpSync(join(root, place), join(source, place), {
      recursive: true,
      filter: isNoTest,
      verbatimSymlinks: true,
    });
  }
  symlinkSync(join(root, 'node_modules'), join(source, 'node_modules'));
  writeJson(join(source, 'package.json'), { ...manifest, version });
  writeJson(join(source, 'src/shared/build-values.json'), { ...given, engineDigests });
  await run(process.execPath, ['scripts/build.ts'], source);

  for (const place of [...PROCESS_SOURCES, 'dist/renderer', 'dist/window']) {
    cpSync(join(source, place), join(home, place), { recursive: true, verbatimSymlinks: true });
  }
  cpSync(join(root, 'docs-toolkit'), join(home, 'docs-toolkit'), {
    recursive: true,
    filter: path => basename(path) !== '__pycache__',
  });
  cpSync(join(root, 'host-bridge-scripts'), join(home, 'host-bridge-scripts'), { recursive: true });
  const { name, description, type, dependencies } = manifest;
  writeJson(join(home, 'package.json'), { name, version, description, type, packaged: true });
  const { [RUNTIME]: _runtime, [ENGINE]: _engine, ...libraries } = dependencies;
  copyPackages(Object.keys(libraries), join(root, 'node_modules'), join(home, 'node_modules'));
  const trayIcons = join(root, 'build/tray');
  if (existsSync(trayIcons)) cpSync(trayIcons, join(home, 'tray'), { recursive: true });
  const cloudCatalog = join(root, 'build/cloud-catalog.json');
  if (existsSync(cloudCatalog)) copyFileSync(cloudCatalog, join(home, 'cloud-catalog.json'));
  // Under a name that people recognise among their programs.
  copyFileSync(join(root, 'node_modules/node/bin/node'), join(home, 'runtime/tarn-verdal'));
  writeProgram(join(home, 'tarn-verdal'), LAUNCHER);
  if (given.feeds.stable || given.feeds.nightly) {
    const feed = given.feeds.stable || given.feeds.nightly;
    writeFileSync(join(home, UPDATE_CONFIG), `provider: generic\nurl: ${feed}/releases\n`);
    writeProgram(join(home, 'install-update'), UPDATER);
  }
  return tree;
}

function isNoTest(path: string): boolean {
  return basename(path) !== 'fixtures' && !/\.(?:test|fixture)\.tsx?$/.test(path);
}

/** The package believes no other engine than the one that it carries, which has to be the one we know. */
async function copyEngine(folder: string) {
  const engine = await resolveHostOpencode({ packaged: false, resourcesPath: root, appRoot: root });
  if (!engine || engine.checksum === 'mismatch') {
    throw new Error('The agent engine is missing, or not the one that this version is made for');
  }
  mkdirSync(folder, { recursive: true });
  const program = join(folder, 'tarn-agent');
  copyFileSync(engine.path, program);
  chmodSync(program, 0o755);
  const digest = hash('sha256', await readFile(program));
  return { [`${process.platform}-${process.arch}`]: [digest] };
}

function writeJson(file: string, value: unknown): void {
  writeFileSync(file, `${JSON.stringify(value, null, 2)}\n`);
}

function writeProgram(file: string, text: string): void {
  writeFileSync(file, text, { mode: 0o755 });
}
