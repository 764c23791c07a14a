/** The application's own Linux distribution, as wsl.exe imports, runs and removes it. */
import { mkdir, rm } from 'node:fs/promises';
import { text } from 'node:stream/consumers';
import { setTimeout as pause } from 'node:timers/promises';
import { cutText } from '../../../../shared/plain-text.ts';
import { decodeWslOutput, execCollect, launch } from '../child-process.ts';
import type { ChildHandle, ExecResult, ProcessSpec } from '../sandbox-driver.ts';
import {
  hasNoWslDistributions,
  isTransientWslFailure,
  isWslDistributionAbsent,
  wslStartupError,
} from './wsl-status.ts';

/** Found through the PATH. */
export const WSL = 'wsl.exe';

const STATUS_TIMEOUT_MS = 20_000;
const LIST_TIMEOUT_MS = 30_000;
const IMPORT_TIMEOUT_MS = 30 * 60_000;
const TERMINATE_TIMEOUT_MS = 60_000;
const UNREGISTER_TIMEOUT_MS = 5 * 60_000;
const RETRY_DELAY_MS = 1000;
const COMPLAINT_MAX = 300;
const LOGGED_COMPLAINT_MAX = 160;

/** Secrets come in through here: nobody else may read the file, nor anything of it on a command line. */
const WRITE_FILE = 'umask 077 && mkdir -p "$1" && cat > "$2" && chmod "$3" "$2"';

export interface WslDistributionOptions {
  readonly distro: string;
  /** Holds the virtual disk. */
  readonly installDir: string;
  readonly log: (line: string) => void;
}

export class WslDistribution {
  readonly #distro: string;
  readonly #installDir: string;
  readonly #log: (line: string) => void;

  constructor({ distro, installDir, log }: WslDistributionOptions) {
    this.#distro = distro;
    this.#installDir = installDir;
    this.#log = log;
  }

  /** Of WSL as a whole. */
  status(): Promise<ExecResult> {
    return runWsl(['--status'], STATUS_TIMEOUT_MS);
  }

  async isInstalled(): Promise<boolean> {
    const result = await this.#retried('--list', () =>
      runWsl(['--list', '--quiet'], LIST_TIMEOUT_MS),
    );
    if (succeeded(result))
      return result.stdout.split('\n').some(line => line.trim() === this.#distro);
    if (hasNoWslDistributions(result)) return false;
    throw wslStartupError(result, `sandbox-wsl-list-failed: ${shortFailure(result)}`);
  }

  async import(image: string): Promise<void> {
    await mkdir(this.#installDir, { recursive: true });
    const place = [this.#distro, this.#installDir, image];
    const result = await runWsl(['--import', ...place, '--version', '2'], IMPORT_TIMEOUT_MS);
    if (succeeded(result)) return;
    throw wslStartupError(result, `wsl --import failed: ${failureOf(result)}`);
  }

  async terminate(): Promise<void> {
    const result = await this.#retried('--terminate', () =>
      runWsl(['--terminate', this.#distro], TERMINATE_TIMEOUT_MS),
    );
    if (succeeded(result) || (await this.#isAbsent(result))) return;
    throw new Error(`sandbox-wsl-stop-failed: ${shortFailure(result)}`);
  }

  /** Removes it with all that is in it. */
  async unregister(): Promise<void> {
    await this.terminate();
    const result = await runWsl(['--unregister', this.#distro], UNREGISTER_TIMEOUT_MS);
    if (!succeeded(result) && !(await this.#isAbsent(result))) {
      throw new Error(`wsl --unregister failed: ${failureOf(result)}`);
    }
    await rm(this.#installDir, { recursive: true, force: true }).catch(() => {});
  }

  /** Runs a command as root, outside of any run. */
  admin(command: readonly string[], timeoutMs: number): Promise<ExecResult> {
    return runWsl(this.rootCommand(command), timeoutMs);
  }

  /** The service sometimes fails a call while the distribution is fine. */
  adminRetried(command: readonly string[], timeoutMs: number): Promise<ExecResult> {
    const [program = '', verb = program] = command;
    return this.#retried(verb, () => this.admin(command, timeoutMs));
  }

  /** The arguments of wsl.exe for a command as root. */
  rootCommand(command: readonly string[]): readonly string[] {
    return ['-d', this.#distro, '-u', 'root', '--cd', '/', '--exec', ...command];
  }

  async writeFile(path: string, data: Uint8Array | string, mode = '600'): Promise<void> {
    const folder = path.slice(0, path.lastIndexOf('/'));
    const command = ['/bin/sh', '-c', WRITE_FILE, 'sh', folder, path, mode];
    const writing = await startWsl(this.rootCommand(command), 'pipe');
    writing.stdout.resume();
    // The program may end without having read all: its end tells why.
    writing.stdin?.end(data);
    const [complaint, code] = await Promise.all([text(writing.stderr), writing.exited]);
    if (code === 0) return;
    const detail = decodeWslOutput(complaint).trim() || `exit ${code}`;
    throw new Error(`write ${path} failed: ${detail}`);
  }

  /** Older versions of Windows give no code for it, only a sentence in their own language. */
  async #isAbsent(result: ExecResult): Promise<boolean> {
    return isWslDistributionAbsent(result) || !(await this.isInstalled().catch(() => true));
  }

  async #retried(label: string, call: () => Promise<ExecResult>): Promise<ExecResult> {
    const result = await call();
    if (succeeded(result) || !isTransientWslFailure(result)) return result;
    const complaint = cutText(complaintOf(result), LOGGED_COMPLAINT_MAX);
    this.#log(`wsl: ${label} failed (${complaint}); retrying`);
    await pause(RETRY_DELAY_MS);
    return call();
  }
}

/** Runs wsl.exe to its end. */
export function runWsl(args: readonly string[], timeoutMs: number): Promise<ExecResult> {
  return execCollect([WSL, ...args], { timeoutMs, decodeOutput: decodeWslOutput });
}

/** Starts what goes on for long. */
export function startWsl(
  args: readonly string[],
  stdin: ProcessSpec['stdin'],
): Promise<ChildHandle> {
  return launch([WSL, ...args], { stdin });
}

export function succeeded({ code, timedOut }: ExecResult): boolean {
  return code === 0 && !timedOut;
}

/** What the program said about its failure. */
export function complaintOf({ stdout, stderr }: ExecResult): string {
  return (stderr || stdout).trim();
}

/** Never empty. */
function failureOf(result: ExecResult): string {
  return complaintOf(result) || (result.timedOut ? 'timeout' : `exit ${result.code}`);
}

function shortFailure(result: ExecResult): string {
  return cutText(failureOf(result), COMPLAINT_MAX);
}
