import { execFile } from 'node:child_process';
import { readdir, readFile } from 'node:fs/promises';
import { win32 } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import { runProgram } from './run-program.ts';

interface RunningProcess {
  readonly pid: number;
  readonly parent: number;
  readonly group: number;
}

const KILL_AFTER_MS = 3000;
const LOOK_AGAIN_MS = 50;
/** Counted in looks: on a busy computer each takes long, and so does the end of a process. */
const FORCED_LOOKS = 60;
const WINDOWS_TRIES = 2;
const WINDOWS_TRY_MS = 15_000;
const WINDOWS_HAS_NO_SUCH_PROCESS = 128;

/**
 * Ends a process, its descendants, and the process groups that they lead: first with a request, then
 * by force. Settles when all are gone.
 */
export async function endProcessTree(
  pid: number,
  request: NodeJS.Signals = 'SIGTERM',
): Promise<void> {
  if (!Number.isInteger(pid) || pid <= 1) throw new Error(`${pid} is no process to end`);
  if (process.platform === 'win32') await endWindowsTree(pid);
  else await endUnixTree(pid, request);
}

async function endUnixTree(root: number, request: NodeJS.Signals): Promise<void> {
  const start = Date.now();
  const asked = new Set<number>();
  let seemsGone = false;
  let forced = 0;
  while (forced < FORCED_LOOKS) {
    const tree = treeOf(root, asked, await runningProcesses());
    if (tree.size === 0) {
      if (seemsGone) return;
      // Looking takes a while: what ended meanwhile may have started something after the list was made.
      seemsGone = true;
      continue;
    }
    seemsGone = false;
    const force = Date.now() >= start + KILL_AFTER_MS;
    if (force) forced += 1;
    for (const pid of tree) {
      if (force) signal(pid, 'SIGKILL');
      else if (!asked.has(pid)) signal(pid, request);
      asked.add(pid);
    }
    await pause(LOOK_AGAIN_MS);
  }
  throw new Error(`process ${root} does not end`);
}

/**
 * When a parent ends, its children belong to nobody. So those asked before stay in the tree, and a
 * child that was started since is known by its group.
 */
function treeOf(
  root: number,
  asked: ReadonlySet<number>,
  processes: readonly RunningProcess[],
): ReadonlySet<number> {
  const isKnown = (pid: number) => pid === root || asked.has(pid);
  const tree = new Set(
    processes.filter(({ pid, group }) => isKnown(pid) || isKnown(group)).map(({ pid }) => pid),
  );
  // A set gives its loop what is added meanwhile, so this goes down to the last descendant.
  for (const member of tree) {
    for (const { pid, parent } of processes) if (parent === member) tree.add(pid);
  }
  return tree;
}

/** It may have ended by itself, or belong to another user and end with its parent. */
function signal(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(pid, name);
  } catch {}
}

/** Those that have ended but that nobody has asked about yet do not count. */
async function runningProcesses(): Promise<readonly RunningProcess[]> {
  const lines = process.platform === 'linux' ? await linuxProcesses() : await unixProcesses();
  return lines.flatMap(([pid, state, parent, group]) =>
    state?.startsWith('Z')
      ? []
      : [{ pid: Number(pid), parent: Number(parent), group: Number(group) }],
  );
}

async function linuxProcesses(): Promise<readonly (readonly string[])[]> {
  const pids = (await readdir('/proc')).filter(name => /^\d+$/.test(name));
  const lines = await Promise.all(
    pids.map(async pid => {
      const status = await readFile(`/proc/${pid}/stat`, 'latin1').catch(() => '');
      // The program's name stands in brackets and may hold anything, brackets too.
      return [pid, ...status.slice(status.lastIndexOf(')') + 2).split(' ')];
    }),
  );
  return lines.filter(line => line.length > 3);
}

async function unixProcesses(): Promise<readonly (readonly string[])[]> {
  const { stdout } = await promisify(execFile)('ps', ['-A', '-o', 'pid=,stat=,ppid=,pgid=']);
  return stdout
    .trim()
    .split('\n')
    .map(line => line.trim().split(/\s+/));
}

/** Windows knows no requests. A tree that changes while it ends may need a second try. */
async function endWindowsTree(pid: number): Promise<void> {
  const system = process.env.SystemRoot ?? 'C:\\Windows';
  const call = {
    program: win32.join(system, 'System32', 'taskkill.exe'),
    args: ['/PID', String(pid), '/T', '/F'],
  };
  let failure = '';
  for (let tries = 0; tries < WINDOWS_TRIES; tries += 1) {
    const { code, complaints } = await runProgram(call, AbortSignal.timeout(WINDOWS_TRY_MS));
    if (code === 0 || code === WINDOWS_HAS_NO_SUCH_PROCESS) return;
    failure = complaints.trim();
  }
  throw new Error(failure);
}
