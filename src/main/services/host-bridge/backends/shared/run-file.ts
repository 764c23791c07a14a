/** Runs the outside programs of a backend, and words what went wrong with one. */
import { execFile } from 'node:child_process';
import { messageOf, recordOfJson } from '../../../../../shared/unknown-values.ts';

const DEFAULT_PROCESS_TIMEOUT_MS = 30_000;
const MAX_PROCESS_OUTPUT_BYTES = 16 * 1024 * 1024;
const DETAIL_LINES = 3;

export interface ProcessRun {
  /** Null when the program didn't start, told too much, or was killed. */
  readonly code: number | null;
  readonly stdout: string;
  readonly stderr: string;
  readonly outputTooLarge?: true;
  /** Why the program didn't start. */
  readonly spawnError?: { readonly code: string; readonly message: string };
}

interface RunOptions {
  readonly timeoutMs?: number;
  /** Of either stream, in bytes. */
  readonly maxBuffer?: number;
  readonly cwd?: string;
  readonly env?: NodeJS.ProcessEnv;
}

export type RunFile = (
  file: string,
  words: readonly string[],
  options?: RunOptions,
) => Promise<ProcessRun>;

/** Never fails: the caller decides what a result means. */
export const runFile: RunFile = (file, words, options = {}) => {
  const { timeoutMs = DEFAULT_PROCESS_TIMEOUT_MS, maxBuffer = MAX_PROCESS_OUTPUT_BYTES } = options;
  const settings = {
    cwd: options.cwd,
    env: options.env,
    timeout: timeoutMs,
    maxBuffer,
    killSignal: 'SIGKILL',
    windowsHide: true,
    encoding: 'utf8',
  } as const;
  return new Promise(resolve => {
    try {
      const child = execFile(file, words, settings, (error, stdout, stderr) => {
        resolve({ stdout, stderr, ...outcomeOf(error) });
      });
      // A program that reads its input would wait for it.
      child.stdin?.on('error', () => {}).end();
    } catch (error) {
      // Words that no command line can carry are refused at once.
      resolve({ stdout: '', stderr: '', ...notStarted('EINVAL', error) });
    }
  });
};

function outcomeOf(error: (Error & { code?: unknown }) | null) {
  if (!error) return { code: 0 };
  if (error.code === 'ERR_CHILD_PROCESS_STDIO_MAXBUFFER') {
    return { code: null, outputTooLarge: true } as const;
  }
  if (typeof error.code === 'string') return notStarted(error.code, error);
  return { code: typeof error.code === 'number' ? error.code : null };
}

function notStarted(code: string, error: unknown) {
  return { code: null, spawnError: { code, message: messageOf(error) } };
}

/** `tool` names the program and its script, as in "osascript (darwin-ax.js)"; `hint` tells where it comes from. */
export function describeFailure(tool: string, run: ProcessRun, hint?: string): string {
  const { code, spawnError } = run;
  if (spawnError?.code === 'ENOENT') return `Не найден ${tool}${hint ? `: ${hint}` : ''}`;
  if (spawnError) return `Не удалось запустить ${tool}: ${spawnError.message}`;
  if (run.outputTooLarge) return `${tool} вывел слишком много данных и был остановлен`;
  const detail = (run.stderr.trim() || run.stdout.trim())
    .split(/\r?\n/)
    .filter(line => line.trim() !== '')
    .slice(-DETAIL_LINES)
    .join(' | ');
  if (code === null) return `${tool} не ответил вовремя${detail && ` (${detail})`}`;
  return `${tool} завершился с кодом ${code}${detail && `: ${detail}`}`;
}

/** The objects among a helper's lines, whatever else it prints. Its last one is its summary. */
export function parseJsonLines(output: string): readonly Readonly<Record<string, unknown>>[] {
  return output
    .split(/\r?\n/)
    .map(recordOfJson)
    .filter(record => record !== null);
}
