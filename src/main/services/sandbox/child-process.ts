/** Outside programs: run to completion with their output collected, or kept as a handle that ends them whole. */
import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { once } from 'node:events';
import { Readable } from 'node:stream';
import { setTimeout as pause } from 'node:timers/promises';
import { InFlight } from '../../../shared/single-flight.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { endWithUs } from '../../../shell/system/end-with-us.ts';
import { endProcessTree } from '../../../shell/system/process-tree.ts';
import { CappedOutput } from './capped-output.ts';
import type { ChildHandle, ExecResult, ProcessSpec } from './sandbox-driver.ts';

/** How long a program may take to end before it is forced to, and then once more. */
export const KILL_GRACE_MS = 3000;
/** Kept of the output and, separately, of the complaints. */
export const EXEC_OUTPUT_MAX = 16 * 1024 * 1024;
/** The last words of a program that was ended are still on their way. */
const LAST_WORDS_MS = 100;

/** A group of its own lets a program's background work be found when that program ends. */
const OWN_GROUP = process.platform !== 'win32';

export interface CollectOptions extends Omit<SpawnOptions, 'stdio' | 'timeout'> {
  /** None when absent or 0. */
  readonly timeoutMs?: number | undefined;
  readonly maxOutput?: number;
  readonly decodeOutput?: (bytes: Buffer) => string;
}

/** Never fails: what went wrong stands in the result. */
export function execCollect(
  command: readonly string[],
  options: CollectOptions = {},
): Promise<ExecResult> {
  const { timeoutMs, maxOutput = EXEC_OUTPUT_MAX, decodeOutput = String, ...start } = options;
  return new Promise(resolve => {
    let child: ChildProcess;
    try {
      const { program, args } = toExecSpec({ command });
      child = spawn(program, args, {
        windowsHide: true,
        detached: OWN_GROUP,
        ...start,
        stdio: ['ignore', 'pipe', 'pipe'],
      });
    } catch (error) {
      resolve({ code: null, stdout: '', stderr: messageOf(error), timedOut: false });
      return;
    }
    child.once('exit', endWithUs(child.pid));
    const output = new CappedOutput(child.stdout, maxOutput);
    const complaints = new CappedOutput(child.stderr, maxOutput);
    let timedOut = false;
    const answer = (code: number | null, failure = '') => {
      clearTimeout(timer);
      const truncated = output.truncated || complaints.truncated;
      resolve({
        code,
        stdout: decodeOutput(output.bytes),
        stderr: decodeOutput(complaints.bytes) || failure,
        timedOut,
        ...(truncated && { truncated }),
      });
    };
    const endInTime = async () => {
      timedOut = true;
      // Its background work may hold the output open for as long as it likes.
      if (!isGone(child)) await endTree(child, 'SIGTERM').catch(() => {});
      await pause(LAST_WORDS_MS);
      output.release();
      complaints.release();
      if (!isGone(child)) answer(null);
    };
    const timer = timeoutMs ? setTimeout(endInTime, timeoutMs) : undefined;
    child.on('error', error => answer(null, error.message));
    child.on('close', code => answer(code));
  });
}

export interface LaunchOptions extends Omit<SpawnOptions, 'stdio' | 'detached'> {
  readonly stdin?: ProcessSpec['stdin'];
}

/** Starts a program that runs for long. Fails when it can't be started. */
export async function launch(
  command: readonly string[],
  { stdin = 'pipe', ...start }: LaunchOptions = {},
): Promise<ChildHandle> {
  const { program, args } = toExecSpec({ command });
  const child = spawn(program, args, {
    windowsHide: true,
    detached: OWN_GROUP,
    ...start,
    stdio: [stdin, 'pipe', 'pipe'],
  });
  const handle = wrapChild(child);
  await once(child, 'spawn');
  return handle;
}

/**
 * The handle of a started child. However the child ends, or we do, what it has started ends too;
 * when it leads a process group, also what its descendants have left running behind them.
 */
export function wrapChild(child: ChildProcess): ChildHandle {
  const { pid } = child;
  const letGo = endWithUs(pid);
  const exited = new Promise<number | null>(resolve => {
    child.once('exit', resolve);
    // Also comes for a signal that could not be sent.
    child.on('error', () => isGone(child) && resolve(child.exitCode));
    if (isGone(child)) resolve(child.exitCode);
  });
  // A program that has no use for its input may close it early.
  child.stdin?.on('error', () => {});

  const stops = new InFlight<void>();
  let isOver = false;
  const kill = (signal: NodeJS.Signals = 'SIGTERM') =>
    stops.run('stop', async () => {
      if (isOver || (isGone(child) && !leadsGroup(pid))) return;
      child.stdin?.end();
      await endTree(child, signal);
    });
  const endWhatIsLeft = async () => {
    const limit = Date.now() + KILL_GRACE_MS;
    while (leadsGroup(pid) && Date.now() < limit) await pause(50, undefined, { ref: false });
    await kill();
    // From now on the system may give the number to somebody else.
    isOver = true;
  };
  exited
    .then(endWhatIsLeft)
    .catch(() => {})
    .finally(letGo);

  return {
    pid: pid ?? null,
    stdout: child.stdout ?? Readable.from([]),
    stderr: child.stderr ?? Readable.from([]),
    stdin: child.stdin,
    exited,
    kill,
  };
}

/** Fails with "empty command" when there is no program. */
export function toExecSpec({ command }: Pick<ProcessSpec, 'command'>): {
  readonly program: string;
  readonly args: readonly string[];
} {
  const [program, ...args] = command;
  if (!program) throw new Error('empty command');
  return { program, args };
}

/** wsl.exe writes UTF-16LE on some versions of Windows, and UTF-8 on others. */
export function decodeWslOutput(output: Uint8Array | string): string {
  if (typeof output !== 'string') return decodeWslBytes(Buffer.from(output));
  const hasUpperHalves = output.includes('\0') || output.includes('\x04');
  const holdsBytes = hasUpperHalves && !/[\u0100-\uffff]/.test(output);
  return holdsBytes ? decodeWslBytes(Buffer.from(output, 'latin1')) : output.replaceAll('\0', '');
}

function decodeWslBytes(bytes: Buffer): string {
  const hasMark = bytes[0] === 0xff && bytes[1] === 0xfe;
  // The upper halves of Latin and of Cyrillic letters.
  const upperHalves = bytes.filter((byte, at) => at % 2 === 1 && (byte === 0 || byte === 4)).length;
  const isWide = hasMark || (bytes.length >= 2 && upperHalves >= bytes.length / 4);
  return isWide ? bytes.toString('utf16le').replace(/^\uFEFF/, '') : bytes.toString();
}

function isGone({ pid, exitCode, signalCode }: ChildProcess): boolean {
  return pid === undefined || exitCode !== null || signalCode !== null;
}

/** Whether a process group of this number has members, also when its leader has ended. */
function leadsGroup(pid: number | undefined): boolean {
  if (pid === undefined || !OWN_GROUP) return false;
  try {
    return process.kill(-pid, 0);
  } catch {
    return false;
  }
}

async function endTree(child: ChildProcess, signal: NodeJS.Signals): Promise<void> {
  if (child.pid === undefined) return;
  try {
    await endProcessTree(child.pid, signal);
  } catch (error) {
    // On Windows that also fails over members that ended by themselves.
    if (process.platform !== 'win32') throw new Error('process-stop-timeout', { cause: error });
    child.kill();
  }
  const limit = Date.now() + KILL_GRACE_MS;
  while (!isGone(child)) {
    if (Date.now() > limit) throw new Error('process-stop-timeout');
    await pause(10);
  }
}
