import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { boundToUs, type ProgramCall } from './run-program.ts';

const NEWEST_WORDS = 2000;

/** A Linux program that works for this process and never outlives it. */
export class CompanionProcess {
  readonly #program: string;
  readonly #child: ChildProcess;
  readonly #ended: Promise<unknown>;
  #complaints = '';

  constructor(call: ProgramCall) {
    const { program, args, env, folder, input } = boundToUs(call);
    this.#program = call.program;
    this.#child = spawn(program, args, {
      cwd: folder,
      env: { ...process.env, ...env },
      stdio: ['pipe', 'ignore', 'pipe', 'pipe'],
    });
    // A program that has no use for its input may close it early.
    this.#child.stdin?.on('error', () => {}).end(input);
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
