/** How the process sandboxes run programs, unless they are told otherwise. */
import { execCollect, launch } from './child-process.ts';
import type { ChildHandle, ExecResult, ProcessSpec } from './sandbox-driver.ts';

type Command = readonly string[];

interface LaunchPlace {
  readonly cwd?: string | undefined;
  readonly env?: Readonly<Record<string, string>> | undefined;
  /** The program gets only the given variables, and none of the application's. */
  readonly replaceEnv?: boolean;
}

export interface ExecOptions extends LaunchPlace {
  readonly timeoutMs?: number | undefined;
}

export interface SpawnOptions extends LaunchPlace {
  readonly stdin?: ProcessSpec['stdin'];
}

export function defaultExec(
  command: Command,
  { timeoutMs, cwd, ...place }: ExecOptions = {},
): Promise<ExecResult> {
  return execCollect(command, { timeoutMs, cwd, env: envOf(place) });
}

export function defaultSpawn(
  command: Command,
  { stdin, cwd, ...place }: SpawnOptions = {},
): Promise<ChildHandle> {
  return launch(command, { stdin, cwd, env: envOf(place) });
}

function envOf({ env = {}, replaceEnv = false }: LaunchPlace): NodeJS.ProcessEnv {
  return replaceEnv ? env : { ...process.env, ...env };
}
