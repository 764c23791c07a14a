/** A real engine of a server. */
import { once } from 'node:events';
import { existsSync, mkdirSync, writeFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import { dirname, join } from 'node:path';
import { createInterface } from 'node:readline';
import type { Readable } from 'node:stream';
import { type BoxedProgram, GUEST_HOME, GUEST_PATH, startInBox } from './box.ts';

export interface EngineOptions {
  /** Keeps the engine's own files. */
  readonly home: string;
  /** Folders of this computer by the paths under which the engine finds them; it starts in the first. */
  readonly folders: Readonly<Record<string, string>>;
  readonly password: string;
  /** Holds whatever others write into its home. */
  readonly config?: object | undefined;
  /** Its agents, until somebody changes them. */
  readonly agents?: object | undefined;
  /** Authorities that it trusts beside those of the system. */
  readonly trusted?: string | undefined;
}

const LISTENING = /listening on https?:\/\/[^\s:]+:(\d+)/;
const GUEST_PROGRAM = '/opt/engine';
const TRUSTED = 'trusted.pem';
export const GUEST_NODE = '/opt/node';
const GUEST_TOOLS = '/opt/tools';
const GUEST_SEARCH = '/opt/search';
const TOOLS = join(import.meta.dirname, 'tools');
const CONFIG = '.config/opencode/opencode.json';
/** The models of all other providers, which it would read for seconds before its first answer. */
const OTHER_MODELS = '.config/models.json';
/** It looks like one with the packages for plugins: it would ask the registry at every start. */
const PACKAGES = '.config/opencode/node_modules';
const INSTALLED = { packages: { '': { dependencies: { '@opencode-ai/plugin': '*' } } } };
/** What its agents find there before anybody configures it. */
const FIRST_CONFIG = {
  mcp: { browser: { type: 'local', command: [GUEST_NODE, `${GUEST_TOOLS}/browser.ts`] } },
};

export class Engine implements AsyncDisposable {
  readonly #options: EngineOptions;
  #running: Promise<{ readonly program: BoxedProgram; readonly port: number }> | undefined;

  constructor(options: EngineOptions) {
    this.#options = options;
  }

  /** Starts it when it doesn't run: it takes seconds and much memory. */
  async port(): Promise<number> {
    this.#running ??= this.#start();
    try {
      return (await this.#running).port;
    } catch (error) {
      this.#running = undefined;
      throw error;
    }
  }

  async [Symbol.asyncDispose](): Promise<void> {
    const running = await this.#running?.catch(() => undefined);
    await running?.program.end();
  }

  async #start() {
    const { home, folders } = this.#options;
    const program = startInBox({ home, folders }, this.#arguments(), this.#environment());
    const { child } = program;
    child.once('exit', () => {
      this.#running = undefined;
    });
    const words: string[] = [];
    child.stderr.on('data', chunk => words.push(String(chunk)));
    const failed = once(child, 'error').then(([error]) => {
      throw new Error(`The engines of a stand-in server need bubblewrap: ${error.message}`);
    });
    const port = await Promise.race([failed, toldPort(child.stdout)]);
    if (port === null) throw new Error(`The server's engine ended at once: ${words.join('')}`);
    return { program, port };
  }

  #arguments(): readonly string[] {
    const { home, folders, trusted, agents: agent } = this.#options;
    const [first = '/'] = Object.keys(folders);
    const config = join(home, CONFIG);
    mkdirSync(join(home, PACKAGES), { recursive: true });
    writeFileSync(join(home, PACKAGES, '../package-lock.json'), JSON.stringify(INSTALLED));
    writeFileSync(join(home, OTHER_MODELS), '{}');
    if (!existsSync(config)) {
      writeFileSync(config, JSON.stringify({ ...FIRST_CONFIG, agent }));
    }
    if (trusted) writeFileSync(join(home, TRUSTED), trusted);
    const program = engineProgram();
    return [
      ...['--ro-bind', dirname(program), GUEST_PROGRAM],
      ...['--ro-bind', process.execPath, GUEST_NODE, '--ro-bind', TOOLS, GUEST_TOOLS],
      ...['--ro-bind-try', searchProgramFolder(), GUEST_SEARCH],
      ...['--chdir', first, '--', `${GUEST_PROGRAM}/opencode`],
      ...['serve', '--hostname', '127.0.0.1', '--port', '0'],
    ];
  }

  #environment(): Readonly<Record<string, string>> {
    const { password, trusted, config } = this.#options;
    return {
      PATH: `${GUEST_PATH}:${GUEST_SEARCH}`,
      HOME: GUEST_HOME,
      LANG: 'C.UTF-8',
      OPENCODE_SERVER_PASSWORD: password,
      OPENCODE_DISABLE_AUTOUPDATE: '1',
      OPENCODE_DISABLE_MODELS_FETCH: '1',
      OPENCODE_MODELS_PATH: `${GUEST_HOME}/${OTHER_MODELS}`,
      ...(config && { OPENCODE_CONFIG_CONTENT: JSON.stringify(config) }),
      ...(trusted && { NODE_EXTRA_CA_CERTS: `${GUEST_HOME}/${TRUSTED}` }),
    };
  }
}

/** Null when it ends before it listens. */
async function toldPort(stdout: Readable): Promise<number | null> {
  for await (const line of createInterface(stdout)) {
    const port = LISTENING.exec(line)?.[1];
    if (port === undefined) continue;
    stdout.resume();
    return Number(port);
  }
  return null;
}

/** The older build runs on every processor. */
function engineProgram(): string {
  const { resolve } = createRequire(import.meta.url);
  const build = `opencode-${process.platform}-${process.arch}`;
  for (const name of [`${build}-baseline`, build]) {
    try {
      const program = join(dirname(resolve(`${name}/package.json`)), 'bin/opencode');
      if (existsSync(program)) return program;
    } catch {}
  }
  throw new Error('The engine is not installed');
}

/** Without the program in it, an engine tries for seconds to fetch one before its first turn. */
function searchProgramFolder(): string {
  const build = `@vscode/ripgrep-${process.platform}-${process.arch}`;
  const { resolve } = createRequire(import.meta.url);
  return join(dirname(resolve(`${build}/package.json`)), 'bin');
}
