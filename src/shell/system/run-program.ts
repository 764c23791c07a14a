import { spawn } from 'node:child_process';
import { win32 } from 'node:path';

export interface ProgramCall {
  readonly program: string;
  readonly args: readonly string[];
  /** Added to our own environment. */
  readonly env?: Readonly<Record<string, string>>;
  /** In which the program runs; ours without it. */
  readonly folder?: string;
  /** What the program reads from its standard input. */
  readonly input?: string;
}

export interface ProgramEnd {
  /** Null when a signal ended it. */
  readonly code: number | null;
  readonly output: string;
  readonly complaints: string;
}

const running = new Set<number>();

/** What has been started here and hasn't ended: its windows, such as dialogs, are ours. */
export function runningPrograms(): readonly number[] {
  return [...running];
}

/** Fails only when the program cannot be started, or when the signal ends it. */
export function runProgram(
  { program, args, env, folder, input }: ProgramCall,
  signal?: AbortSignal,
  onStarted: (pid: number) => void = () => {},
): Promise<ProgramEnd> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      stdio: 'pipe',
      cwd: folder,
      env: { ...process.env, ...env },
      signal,
    });
    const { pid } = child;
    if (pid !== undefined) {
      running.add(pid);
      child.on('exit', () => running.delete(pid));
      onStarted(pid);
    }
    let output = '';
    let complaints = '';
    child.stdout.setEncoding('utf8').on('data', words => {
      output += words;
    });
    child.stderr.setEncoding('utf8').on('data', words => {
      complaints += words;
    });
    // A program that has no use for its input may close it early.
    child.stdin.on('error', () => {});
    child.stdin.end(input);
    child.on('error', reject);
    child.on('close', code => resolve({ code, output, complaints }));
  });
}

/** Some programs end only with what they have opened for the user. */
const STARTED_AFTER_MS = 5000;

/**
 * Runs a program that opens or serves something for longer than this process may last. Settles when
 * the program has done its part: with 0 then, else with the code that it failed with.
 */
export function runOnItsOwn({
  program,
  args,
  env,
  folder,
  input,
}: ProgramCall): Promise<number | null> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      stdio: ['pipe', 'ignore', 'ignore'],
      cwd: folder,
      env: { ...process.env, ...env },
      detached: process.platform !== 'win32',
    });
    child.unref();
    child.stdin.on('error', () => {});
    child.stdin.end(input);
    const started = setTimeout(() => resolve(0), STARTED_AFTER_MS);
    child.on('error', reject);
    child.on('exit', code => {
      clearTimeout(started);
      resolve(code);
    });
  });
}

/** On Linux the kernel can end a program together with this process, however that ends. */
export function boundToUs(call: ProgramCall): ProgramCall {
  const args = ['--pdeathsig', 'TERM', call.program, ...call.args];
  return { ...call, program: 'setpriv', args };
}

/** A fixed script finds its values in `$env:`, where nothing in them can be taken for code. */
export function windowsScript(script: string, env: Readonly<Record<string, string>>): ProgramCall {
  const system = process.env.SystemRoot ?? 'C:\\Windows';
  return {
    program: win32.join(system, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe'),
    args: ['-NoProfile', '-NonInteractive', '-WindowStyle', 'Hidden', '-Command', script],
    env,
  };
}
