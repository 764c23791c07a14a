/**
 * Keeps one process that lists the windows. They are asked for before almost every action, and
 * PowerShell takes a second to start.
 */
import type { ChildProcess } from 'node:child_process';
import { parseJsonLines } from '../shared/run-file.ts';
import type { ScriptLine } from '../shared/script-answers.ts';
import type { Command } from './powershell.ts';

/** For one answer, the start of the process included. */
const STATE_READ_TIMEOUT_MS = 10_000;
const STATE_IDLE_MS = 60_000;
const MAX_ANSWER_BYTES = 4 * 1024 * 1024;

export type SpawnStateHelper = (program: string, words: readonly string[]) => ChildProcess;

export class WindowsStateHelper {
  readonly #command: () => Promise<Command | null>;
  readonly #spawn: SpawnStateHelper;
  readonly #timeoutMs: number;
  readonly #idleMs: number;
  #child: ChildProcess | undefined;
  /** Ends the request that waits for an answer. */
  #giveUp: (() => void) | undefined;
  #idleTimer: NodeJS.Timeout | undefined;
  #lastRequest: Promise<unknown> = Promise.resolve();
  #isDisposed = false;

  constructor(
    command: () => Promise<Command | null>,
    spawn: SpawnStateHelper,
    timeoutMs = STATE_READ_TIMEOUT_MS,
    idleMs = STATE_IDLE_MS,
  ) {
    this.#command = command;
    this.#spawn = spawn;
    this.#timeoutMs = timeoutMs;
    this.#idleMs = idleMs;
  }

  /** One listing with its summary last, or null when the process can't answer. */
  list(): Promise<readonly ScriptLine[] | null> {
    const request = this.#lastRequest.then(() => this.#ask());
    this.#lastRequest = request;
    return request;
  }

  /** The next request starts another process. */
  close(): void {
    clearTimeout(this.#idleTimer);
    const child = this.#child;
    this.#child = undefined;
    this.#giveUp?.();
    child?.stdin?.end();
    child?.kill();
  }

  dispose(): void {
    this.#isDisposed = true;
    this.close();
  }

  async #ask(): Promise<readonly ScriptLine[] | null> {
    const child = this.#child ?? (await this.#start());
    clearTimeout(this.#idleTimer);
    const lines = child && (await this.#answerOf(child));
    if (!lines) {
      this.close();
      return null;
    }
    this.#idleTimer = setTimeout(() => this.close(), this.#idleMs).unref();
    return lines;
  }

  async #start(): Promise<ChildProcess | undefined> {
    const command = this.#isDisposed ? null : await this.#command().catch(() => null);
    // Disposed meanwhile, perhaps.
    if (!command || this.#isDisposed) return undefined;
    try {
      const child = this.#spawn(command.program, command.words);
      const forget = () => {
        if (this.#child !== child) return;
        this.#child = undefined;
        this.#giveUp?.();
      };
      child.on('exit', forget).on('error', forget);
      child.stdin?.on('error', () => {});
      this.#child = child;
      return child;
    } catch {
      return undefined;
    }
  }

  #answerOf({ stdin, stdout }: ChildProcess): Promise<readonly ScriptLine[] | null> {
    if (!stdin || !stdout) return Promise.resolve(null);
    return new Promise(resolve => {
      const decoder = new TextDecoder();
      const lines: ScriptLine[] = [];
      let bytes = 0;
      let rest = '';
      const settle = (answer: readonly ScriptLine[] | null) => {
        clearTimeout(timer);
        stdout.off('data', read);
        this.#giveUp = undefined;
        resolve(answer);
      };
      const read = (chunk: Buffer) => {
        bytes += chunk.length;
        if (bytes > MAX_ANSWER_BYTES) return settle(null);
        rest += decoder.decode(chunk, { stream: true });
        const end = rest.lastIndexOf('\n') + 1;
        lines.push(...parseJsonLines(rest.slice(0, end)));
        rest = rest.slice(end);
        const last = lines.at(-1);
        if (typeof last?.ok !== 'boolean') return;
        // A listing that lost a line could show a window that has to stay hidden.
        settle(last.ok && last.count === lines.length - 1 ? lines : null);
      };
      const timer = setTimeout(() => settle(null), this.#timeoutMs).unref();
      this.#giveUp = () => settle(null);
      stdout.on('data', read);
      stdin.write('list\n', error => error && settle(null));
    });
  }
}
