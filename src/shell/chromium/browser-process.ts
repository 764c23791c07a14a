import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import { withUnicode } from '../system/locale.ts';
import { endProcessTree } from '../system/process-tree.ts';
import { ProtocolConnection } from './protocol-connection.ts';

const LAST_WORDS_MAX = 500;

/** A browser that does what we tell it over two pipes, and ends when these do. */
export class BrowserProcess {
  readonly connection: ProtocolConnection;
  /** Settles with the reason when the browser is gone, or never came. */
  readonly ended: Promise<Error>;
  readonly #process: ChildProcess;
  /** Why it could not go on, if it did say so. */
  #lastWords = '';

  constructor(program: string, args: readonly string[]) {
    this.#process = spawn(program, args, {
      env: withUnicode(process.env),
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    });
    const [, , complaints, input, output] = this.#process.stdio;
    complaints?.on('data', words => {
      this.#lastWords = (this.#lastWords + words).slice(-LAST_WORDS_MAX);
    });
    this.connection = new ProtocolConnection(input as Writable, output as Readable);
    this.ended = once(this.#process, 'exit').then(
      () => new Error(`the browser has ended: ${this.#lastWords.trim()}`),
      error => error,
    );
  }

  async end(): Promise<void> {
    const { pid } = this.#process;
    if (pid !== undefined) await endProcessTree(pid);
  }
}
