/**
 * Where an engine without a sandbox keeps its own files: in the profile, apart from those of the
 * user's other engines.
 */
import { lstat, mkdir, writeFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { join, posix, resolve, win32 } from 'node:path';
import { writeFileAtomic } from '../../../shared/node/atomic-write.ts';
import { tolerateMissing } from '../../../shared/node/file-errors.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { holdsHistory, migrateHistory } from './history-migration.ts';

export interface EngineHome {
  readonly configHome: string;
  readonly configDir: string;
  readonly dataHome: string;
  readonly cacheHome: string;
  readonly stateHome: string;
}

type EngineConfigHome = Pick<EngineHome, 'configHome' | 'configDir'>;

export interface EngineHomeOptions {
  readonly log?: (line: string) => void;
  /** The home of the user, whose own engine may have a history. */
  readonly hostHome?: string;
  readonly env?: Readonly<Record<string, string | undefined>>;
}

/** The engine's name for its folder in each of its homes. */
const ENGINE = 'opencode';
/** Marks a data home that has taken over the earlier history, or found none. */
const MIGRATED = '.migrated-from-shared';
const WINDOWS_PATH = /\\|^[A-Za-z]:/;
/** Tells the engine that it has what plugins need: it would ask the package registry at every start. */
const INSTALLED = { packages: { '': { dependencies: { '@opencode-ai/plugin': '*' } } } };
/** The engine would write one itself, and fails where a sandbox lets it only read. */
const IGNORE_ALL = '*\n';
/** The models of all other providers, which it would read for seconds before it finds ours. */
const OTHER_MODELS = {};

const migrations = new SerialQueue();

export function engineHome(profileFolder: string): EngineHome {
  const configHome = join(profileFolder, 'runtime-config');
  const engine = join(profileFolder, 'engine');
  return {
    configHome,
    configDir: join(configHome, ENGINE),
    dataHome: join(engine, 'data'),
    cacheHome: join(engine, 'cache'),
    stateHome: join(engine, 'state'),
  };
}

/** Creates the folders. The first time, the history of the user's own engine is copied into them. */
export function prepareEngineHome(
  home: EngineHome,
  options: EngineHomeOptions = {},
): Promise<void> {
  return migrations.run(resolve(home.dataHome), () => prepare(home, options));
}

async function prepare(
  home: EngineHome,
  { log, hostHome = homedir(), env = process.env }: EngineHomeOptions,
): Promise<void> {
  const { cacheHome, stateHome, dataHome } = home;
  await prepareEngineConfig(home);
  await Promise.all([cacheHome, stateHome, dataHome].map(createFolder));
  const data = join(dataHome, ENGINE);
  const marker = join(dataHome, MIGRATED);
  if (await isTaken(marker)) return createFolder(data);
  const shared = join(env.XDG_DATA_HOME?.trim() || join(hostHome, '.local', 'share'), ENGINE);
  if (!(await isTaken(data)) && holdsHistory(shared)) await migrateHistory(shared, data, log);
  await createFolder(data);
  await writeFileAtomic(marker, `${new Date().toISOString()}\n`);
}

/** What the engine finds where it looks for the user's configuration. */
export async function prepareEngineConfig(home: EngineConfigHome): Promise<void> {
  await createFolder(join(home.configDir, 'node_modules'));
  await writeFile(join(home.configDir, 'package-lock.json'), JSON.stringify(INSTALLED));
  await writeFile(join(home.configDir, '.gitignore'), IGNORE_ALL);
  await writeFile(modelList(home), JSON.stringify(OTHER_MODELS));
}

async function createFolder(path: string): Promise<void> {
  await mkdir(path, { recursive: true });
}

async function isTaken(path: string): Promise<boolean> {
  return (await lstat(path).catch(tolerateMissing)) !== null;
}

export function engineHomeEnv(home: EngineHome): Readonly<Record<string, string>> {
  return {
    ...engineConfigEnv(home),
    XDG_DATA_HOME: home.dataHome,
    XDG_CACHE_HOME: home.cacheHome,
    XDG_STATE_HOME: home.stateHome,
  };
}

export function engineConfigEnv(home: EngineConfigHome): Readonly<Record<string, string>> {
  return {
    XDG_CONFIG_HOME: home.configHome,
    OPENCODE_CONFIG_DIR: home.configDir,
    OPENCODE_MODELS_PATH: modelList(home),
  };
}

function modelList({ configHome }: EngineConfigHome): string {
  return join(configHome, 'models.json');
}

/**
 * Points the engine at a folder that never exists: nobody else's configuration reaches it, neither
 * that of the computer's administrators nor that of the user's own engine.
 */
export function managedConfigEnv(program: string): Readonly<Record<string, string>> {
  const { dirname, join } = WINDOWS_PATH.test(program) ? win32 : posix;
  const folder = join(dirname(program), 'no-managed-config');
  return { OPENCODE_TEST_MANAGED_CONFIG_DIR: folder, OPENCODE_TEST_HOME: folder };
}
