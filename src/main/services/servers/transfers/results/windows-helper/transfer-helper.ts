/** The process that changes files on Windows. It says one short line at a time. */
import { type ChildProcessWithoutNullStreams, spawn } from 'node:child_process';
import { EventEmitter, once } from 'node:events';
import { join, win32 } from 'node:path';

export const HELPER_SOURCE = join(import.meta.dirname, 'TarnNtTransfer.cs');
const OUTPUT_MAX = 4096;

export type SpawnTransfer = () => ChildProcessWithoutNullStreams;

/** The source is too long for a command line, so the command only says where it lies. */
export function spawnTransfer(): ChildProcessWithoutNullStreams {
  const windows = process.env.SystemRoot ?? 'C:\\Windows';
  const program = win32.join(windows, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe');
  const command = `$ErrorActionPreference = 'Stop'
$source = [IO.File]::ReadAllText('${HELPER_SOURCE.replaceAll("'", "''")}')
Add-Type -TypeDefinition $source
[TarnNtTransfer]::Serve([Console]::OpenStandardInput(), [Console]::OpenStandardOutput())`;
  const encoded = Buffer.from(command, 'utf16le').toString('base64');
  const words = ['-NoLogo', '-NoProfile', '-NonInteractive', '-EncodedCommand', encoded];
  return spawn(program, words, { windowsHide: true });
}

export class TransferHelper {
  readonly #child: ChildProcessWithoutNullStreams;
  readonly #changes = new EventEmitter();
  #output = '';
  #complaints = '';
  #state: 'started' | 'ended' | 'unavailable' = 'started';

  constructor(child: ChildProcessWithoutNullStreams) {
    this.#child = child;
    const end = (state: 'ended' | 'unavailable') => {
      if (this.#state === 'started') this.#state = state;
      this.#changes.emit('change');
    };
    child.on('error', () => end('unavailable'));
    child.on('close', () => end('ended'));
    // Its end tells the same.
    child.stdin.on('error', () => {});
    child.stdout.setEncoding('latin1').on('data', (text: string) => {
      this.#output = (this.#output + text).slice(0, OUTPUT_MAX + 1);
      this.#changes.emit('change');
    });
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      this.#complaints = (this.#complaints + text).slice(0, OUTPUT_MAX);
    });
  }

  get state() {
    return this.#state;
  }

  /** What it has complained about since the last request. */
  get complaints(): string {
    return this.#complaints.trim();
  }

  request(line: string): void {
    this.#complaints = '';
    this.say(line);
  }

  say(line: string): void {
    this.#child.stdin.write(`${line}\n`);
  }

  /** Fails when it ends, says too much, or says nothing until the signal. */
  async answer(signal: AbortSignal): Promise<string> {
    while (!this.#output.includes('\n')) {
      if (this.#output.length > OUTPUT_MAX) throw new Error('too much output');
      if (this.#state !== 'started') throw new Error('the process has ended');
      await once(this.#changes, 'change', { signal });
    }
    const [line = '', ...rest] = this.#output.split('\n');
    if (rest.join('\n') !== '') throw new Error('more than one line');
    this.#output = '';
    return line.replace(/\r$/, '');
  }

  kill(): void {
    this.#child.kill();
  }
}
