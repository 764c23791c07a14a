/** The processes of the real application: from its start, whatever comes of it, to their end. */
import { type ChildProcess, spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { RealDesktop } from '../desktop/real-desktop.ts';
import { PATIENCE_MS } from '../patience.ts';
import {
  killMarked,
  ProcessMark,
  processesWith,
  type RunningProcess,
  stillRunning,
} from '../processes.ts';
import type { FromApp, ToApp } from './app-driver.ts';

export interface AppOptions {
  /** Stays when the application has ended; without it there is a new one that goes. */
  readonly dataDir?: string;
  readonly env?: Readonly<Record<string, string>>;
  readonly args?: readonly string[];
  /** The X11 display for its windows; without one the application runs unseen. */
  readonly display?: string;
  /** An ordinary user's, in place of `display`; without one the application runs as the tests do. */
  readonly desktop?: RealDesktop | undefined;
}

const root = join(import.meta.dirname, '../../..');

/** Without LC_ALL: it would reach the agents' shells, which complain of a locale they lack. */
export function systemSpeaks(language: string) {
  return { LC_ALL: '', LC_MESSAGES: 'en_US.UTF-8', LANGUAGE: language };
}

export class AppProcess implements AsyncDisposable {
  readonly dataDir: string;
  /** The port events that the page has received until now; none with TARN_VERDAL_TEST_EVENTS=unheard. */
  readonly events: unknown[] = [];
  /** What the page and its bridge have written to the console until now. */
  readonly console: string[] = [];
  /** Settles when the first page stands; fails, with what the application said, when none comes. */
  readonly loaded: Promise<void>;
  /** The exit code; null when a signal ended the application. */
  readonly ended: Promise<number | null>;
  readonly #child: ChildProcess;
  readonly #ownsData: boolean;
  readonly #mark = new ProcessMark('application');
  readonly #firstPage = Promise.withResolvers<void>();
  readonly #answers = new Map<number, PromiseWithResolvers<unknown>>();
  #lastCommand = 0;
  #output = '';

  constructor({ dataDir, env, args = [], desktop, display }: AppOptions) {
    const user = desktop?.user;
    this.#ownsData = dataDir === undefined;
    this.dataDir = dataDir ?? mkdtempSync(join(tmpdir(), 'tarn-verdal-'));
    const checkout = user?.checkout ?? root;
    const driver = join(checkout, 'test/support/application/app-driver.ts');
    const main = join(checkout, 'src/main/start.js');
    const command = ['--import', driver, main, `--user-data-dir=${this.dataDir}`, ...args];
    this.#child = spawn(...this.#mark.on(user?.node ?? process.execPath, command), {
      ...user?.ids,
      env: {
        ...process.env,
        // The driver would otherwise load the application's modules without their cache.
        NODE_COMPILE_CACHE: join(root, 'dist/code-cache'),
        TARN_VERDAL_NO_BROWSER: '1',
        // Tests read the window in English, whatever the machine speaks.
        LANGUAGE: 'en',
        // Whoever tests the introduction takes this away.
        TARN_VERDAL_ONBOARDING: 'done',
        // The user's own keyring is not for tests; those that need one bring it in their `env`.
        DBUS_SESSION_BUS_ADDRESS: 'unix:path=/nowhere',
        ...(desktop?.env ?? (display ? { DISPLAY: display } : { TARN_VERDAL_BACKGROUND: '1' })),
        ...env,
      },
      stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    });
    for (const stream of [this.#child.stdout, this.#child.stderr]) {
      stream?.on('data', words => {
        this.#output += words;
      });
    }
    this.#child.on('message', (message: FromApp) => this.#hear(message));
    this.ended = new Promise(resolve => this.#child.once('close', resolve));
    this.ended.then(code => this.#fail(`ended with code ${code}`));
    this.loaded = this.#within(PATIENCE_MS, this.#firstPage.promise, 'shows no page');
    // Some runs are meant to fail, and nobody waits for their page.
    this.loaded.catch(() => {});
  }

  get pid(): number {
    return this.#child.pid ?? 0;
  }

  /** All that the application has written until now. */
  get output(): string {
    return this.#output;
  }

  /** A command of the browser's debugging protocol, for the page of the first window. */
  async devtools(method: string, params: object = {}): Promise<unknown> {
    this.#lastCommand += 1;
    const answer = Promise.withResolvers<unknown>();
    this.#answers.set(this.#lastCommand, answer);
    const command: ToApp = { id: this.#lastCommand, method, params };
    this.#child.send(command, error => {
      if (error) answer.reject(error);
    });
    return answer.promise;
  }

  /** An orderly quit, as the system asks for it; fails when it is none. */
  async stop(): Promise<void> {
    this.#child.kill('SIGTERM');
    const code = await this.#within(PATIENCE_MS, this.ended, 'does not end');
    if (code !== 0) throw this.#failure(`ended with code ${code}`);
    await this.allEnded();
  }

  /** The end that no program can prepare for, of all its processes at once. */
  async kill(): Promise<void> {
    killMarked(this.#mark);
    this.#child.kill('SIGKILL');
    await this.ended;
    await this.allEnded();
  }

  /** The application and all that it has led to. */
  processes(): readonly RunningProcess[] {
    return processesWith(this.#mark);
  }

  /** Fails when something that the application has started outlives it. */
  async allEnded(limit = PATIENCE_MS): Promise<void> {
    const left = await stillRunning(this.#mark, limit);
    killMarked(this.#mark);
    if (left.length > 0) throw this.#failure(`left behind: ${left.map(({ command }) => command)}`);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    try {
      if (this.#child.exitCode === null && this.#child.signalCode === null) await this.stop();
    } finally {
      await this.kill();
      if (this.#ownsData) rmSync(this.dataDir, { recursive: true, force: true });
    }
  }

  #hear(message: FromApp): void {
    switch (message.type) {
      case 'loaded':
        this.#firstPage.resolve();
        break;
      case 'port-event':
        this.events.push(JSON.parse(message.event));
        break;
      case 'console':
        this.console.push(message.text);
        break;
      case 'answer':
        this.#answers.get(message.id)?.resolve(message.result);
        this.#answers.delete(message.id);
        break;
      case 'failure':
        this.#answers.get(message.id)?.reject(new Error(message.message));
        this.#answers.delete(message.id);
    }
  }

  #fail(reason: string): void {
    const failure = this.#failure(reason);
    this.#firstPage.reject(failure);
    for (const answer of this.#answers.values()) answer.reject(failure);
  }

  #failure(reason: string): Error {
    return new Error(`the application ${reason}; it said:\n${this.#output}`);
  }

  async #within<T>(limit: number, promise: Promise<T>, complaint: string): Promise<T> {
    const late = Promise.withResolvers<never>();
    const timer = setTimeout(() => late.reject(this.#failure(complaint)), limit);
    return Promise.race([promise, late.promise]).finally(() => clearTimeout(timer));
  }
}
