import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { boundToUs } from './run-program.ts';

const NEWEST_WORDS = 2000;

/** A Linux program that works for this process and never outlives it. */
export class CompanionProcess {
  readonly #program: string;
  readonly #child: ChildProcess;
  readonly #ended: Promise<unknown>;
  #complaints = '';

  constructor(program: string, options: readonly string[], env = process.env) {
    const call = boundToUs({ program, args: options });
    this.#program = program;
    this.#child = spawn(call.program, call.args, {
      env,
      stdio: ['ignore', 'ignore', 'pipe', 'pipe'],
    });
    this.#ended = once(this.#child, 'exit').catch(error => {
      this.#complaints += error.message;
    });
    this.#child.stderr?.on('data', words => {
      this.#complaints = (this.#complaints + words).slice(-NEWEST_WORDS);
    });
  }

  /** What the program writes to its descriptor 3. */
  async firstWords(): Promise<string> {
    const output = this.#child.stdio[3];
    if (!output) throw new Error(`${this.#program} has no descriptor 3`);
    const [words] = await this.whileItRuns(once(output, 'data'));
    return String(words);
  }

  /** Fails when the program ends first. */
  async whileItRuns<T>(promise: Promise<T>): Promise<T> {
    return Promise.race([
      promise,
      this.#ended.then(() => {
        throw new Error(`${this.#program} ended: ${this.#complaints.trim()}`);
      }),
    ]);
  }

  async stop(): Promise<void> {
    this.#child.kill();
    await this.#ended;
  }
}
