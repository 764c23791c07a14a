/**
 * Ends what this process has started also when it is killed, and can't do it itself. A small shell
 * waits for that moment: its input ends with us, however we end.
 */
import { spawn } from 'node:child_process';
import type { Writable } from 'node:stream';
import { fileURLToPath } from 'node:url';

/** Each line names all that runs; one that we were killed over does not count. */
const WAIT = 'while read -r pids; do last=$pids; done; [ -z "$last" ] || exec "$0" "$@" $last';
const END = fileURLToPath(import.meta.resolve('./end-process-trees.ts'));

const running = new Set<number>();
let guard: Writable | null = null;

/**
 * Takes a process that has just been started. Gives the function that lets it go: its number may
 * belong to somebody else once it has ended.
 */
export function endWithUs(pid: number | undefined): () => void {
  // Windows ends our children with us, though not what they have started.
  if (pid === undefined || process.platform === 'win32') return () => {};
  running.add(pid);
  tellGuard();
  return () => {
    if (running.delete(pid)) tellGuard();
  };
}

function tellGuard(): void {
  guard ??= startGuard();
  guard.write(`${[...running].join(' ')}\n`);
}

function startGuard(): Writable {
  const child = spawn('/bin/sh', ['-c', WAIT, process.execPath, END], {
    cwd: '/',
    env: {},
    detached: true,
    stdio: ['pipe', 'ignore', 'ignore'],
  });
  const forget = () => {
    if (guard === child.stdin) guard = null;
  };
  child.on('error', forget).on('exit', forget).unref();
  child.stdin.on('error', forget);
  return child.stdin;
}
