/** An engine as somebody runs it on a server: by itself. */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { onTestFinished } from 'vitest';
import {
  engineConfigEnv,
  prepareEngineConfig,
} from '../../../src/main/services/opencode/engine-home.ts';
import { resolveHostOpencode } from '../../../src/main/services/opencode/engine-program.ts';
import { toldPort } from '../../../src/main/services/opencode/runtime/readiness.ts';
import { temporaryFolder } from '../temporary-folder.ts';

export interface EngineServer {
  readonly port: number;
  /** Its home, in which it also works. */
  readonly folder: string;
  stop(): Promise<void>;
}

/** Without a password it lets anybody in. */
export async function startEngineServer(password?: string, port = 0): Promise<EngineServer> {
  const appRoot = process.cwd();
  const program = await resolveHostOpencode({ packaged: false, resourcesPath: appRoot, appRoot });
  if (!program) throw new Error('the engine is not installed');
  const folder = temporaryFolder();
  const configHome = join(folder, '.config');
  const config = { configHome, configDir: join(configHome, 'opencode') };
  await prepareEngineConfig(config);
  const { OPENCODE_MODELS_PATH } = engineConfigEnv(config);
  const child = spawn(program.path, ['serve', '--hostname', '127.0.0.1', '--port', String(port)], {
    cwd: folder,
    env: {
      PATH: process.env.PATH,
      HOME: folder,
      OPENCODE_MODELS_PATH,
      ...(password !== undefined && { OPENCODE_SERVER_PASSWORD: password }),
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const ended = once(child, 'close');
  const stop = async () => {
    child.kill('SIGKILL');
    await ended;
  };
  onTestFinished(stop);
  child.stderr.resume();
  for await (const line of createInterface(child.stdout)) {
    const told = toldPort(line);
    if (told === null) continue;
    child.stdout.resume();
    return { port: told, folder, stop };
  }
  throw new Error('the engine ended at once');
}
