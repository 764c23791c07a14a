/**
 * Where an engine without a sandbox keeps its own files: in the profile, apart from those of the
 * user's other engines.
 */
import { join } from 'node:path';

export interface EngineHome {
  readonly configHome: string;
  readonly configDir: string;
  readonly dataHome: string;
  readonly cacheHome: string;
  readonly stateHome: string;
}

const ENGINE = 'opencode';

export interface EngineHomeOptions {
  readonly log?: (line: string) => void;
  /** Where the user's other engines keep their data. */
  readonly hostHome?: string;
  readonly env?: Readonly<Record<string, string | undefined>>;
}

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

export async function prepareEngineHome(
  _home: EngineHome,
  _options: EngineHomeOptions = {},
): Promise<void> {
  throw new Error('engine-home-not-built');
}

export function engineHomeEnv(home: EngineHome): Readonly<Record<string, string>> {
  return {
    XDG_CONFIG_HOME: home.configHome,
    OPENCODE_CONFIG_DIR: home.configDir,
    XDG_DATA_HOME: home.dataHome,
    XDG_CACHE_HOME: home.cacheHome,
    XDG_STATE_HOME: home.stateHome,
  };
}

/** Names a folder beside the engine's program that never exists: no managed configuration is read. */
export function managedConfigEnv(_program: string): Readonly<Record<string, string>> {
  throw new Error('engine-home-not-built');
}
