/** How the preparation of a kit runs its programs, and what it tells of their failures. */
import { defaultExec, type ExecOptions } from '../sandbox/default-launch.ts';
import type { ExecResult } from '../sandbox/sandbox-driver.ts';

const LINES_TOLD = 12;

export type RunCommand = (
  command: readonly string[],
  options: Pick<ExecOptions, 'env' | 'timeoutMs'>,
) => Promise<ExecResult>;

/** Python would else run modules that lie in the folder where the application was started. */
export const runCommand: RunCommand = (command, { env, timeoutMs }) =>
  defaultExec(command, { timeoutMs, env: { ...env, PYTHONSAFEPATH: '1' } });

export function lastLines(text: string): string {
  return text.trim().split('\n').slice(-LINES_TOLD).join('\n');
}

/** Fails with what the program said last; its name is what the second and third words tell. */
export async function runStep(
  run: RunCommand,
  command: readonly string[],
  options: Pick<ExecOptions, 'env' | 'timeoutMs'>,
): Promise<void> {
  const { code, stdout, stderr } = await run(command, options);
  if (code === 0) return;
  const step = command.slice(1, 3).join(' ');
  throw new Error(`documents: ${step} failed (${code}): ${lastLines(stderr.trim() || stdout)}`);
}
