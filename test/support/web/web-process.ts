/** `npm run web` as its user starts it, and as it ends when the machine does. */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { onTestFinished } from 'vitest';

const COMMAND = join(import.meta.dirname, '../../../scripts/web.ts');
const READY = /^Open the application in a browser: (.+)$/;

export interface WebProcess {
  readonly url: string;
  /** Without any warning. */
  kill(): Promise<void>;
}

export async function startWebProcess(
  folder: string,
  env: Readonly<Record<string, string>>,
): Promise<WebProcess> {
  const child = spawn(process.execPath, [COMMAND, `--user-data-dir=${folder}`], {
    env: { ...process.env, ...env },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const kill = () => killed(child);
  onTestFinished(kill);
  for await (const line of createInterface(child.stdout)) {
    const [, url] = READY.exec(line) ?? [];
    if (url === undefined) continue;
    child.stdout.resume();
    return { url, kill };
  }
  throw new Error('the host of the pages has ended');
}

async function killed(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  const ended = once(child, 'exit');
  child.kill('SIGKILL');
  await ended;
}
