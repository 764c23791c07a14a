/**
 * What runs in the virtual machine. Each program is a run of the guest program "tarn-sandbox": it has
 * namespaces of its own, and reaches the services of this computer by bridges on its loopback.
 */
import { randomBytes } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import { GUEST_SERVICE_PORTS } from '../../../../domain/sandbox/guest-service-ports.ts';
import { cutText } from '../../../../shared/plain-text.ts';
import { singleFlight } from '../../../../shared/single-flight.ts';
import { proxyEnv } from '../driver-env.ts';
import {
  bindCommandToLoopback,
  isGuestEnvironmentName,
  linuxPreviewCommand,
} from '../guest-commands.ts';
import { GUEST_RUN_DIR, GUEST_WORK_DIR, guestImageProgram } from '../guest-paths.ts';
import { isServer, PortOwners, rewritePortArg } from '../ports.ts';
import type {
  ChildHandle,
  ExecResult,
  NetworkSetup,
  ProcessSpec,
  ServerHandle,
  ServerSpec,
  TerminalLaunch,
} from '../sandbox-driver.ts';
import { teeHead } from './tee-head.ts';
import {
  complaintOf,
  runWsl,
  startWsl,
  succeeded,
  WSL,
  type WslDistribution,
} from './wsl-distribution.ts';

export const HELPER = guestImageProgram('tarn-sandbox');

/** On which the engine listens inside its run. */
const INNER_SERVER_PORT = 4096;
const SERVER_START_ATTEMPTS = 3;
/** Enough to see that a server's port can't be had after all; also the pause between two offers. */
const SERVER_START_PROBE_MS = 500;
const SERVER_LAST_WORDS_MS = 1000;
const OFFER_ATTEMPTS = 10;
const DEFAULT_EXEC_TIMEOUT_MS = 120_000;
const CALL_TIMEOUT_MS = 30_000;
const LOGGED_COMPLAINT_MAX = 160;

const TERMINAL = `cd "$1" 2>/dev/null || cd ${GUEST_WORK_DIR}; exec bash -l`;

interface GuestRun {
  readonly id: string;
  /** The arguments with which wsl.exe starts it. */
  readonly args: readonly string[];
  /** Ends it in the guest, with all that it has started. */
  readonly dispose: () => Promise<void>;
}

/** A server listens on `inner`; this computer reaches it at `outer`. */
interface ServedPort {
  readonly inner: number;
  readonly outer: number;
}

export class GuestRuns {
  readonly #distribution: WslDistribution;
  readonly #log: (line: string) => void;
  readonly #pickPort: () => Promise<number>;
  readonly #previewPorts = new PortOwners();
  /** Short calls into the guest. One that came after the machine's end would start it again. */
  readonly #calls = new Set<Promise<unknown>>();
  #network: NetworkSetup | null = null;
  /** Where this computer reaches the engine that was started last. */
  #enginePort: number | null = null;
  #engineRun: string | null = null;

  constructor(
    distribution: WslDistribution,
    log: (line: string) => void,
    pickPort: () => Promise<number>,
  ) {
    this.#distribution = distribution;
    this.#log = log;
    this.#pickPort = pickPort;
  }

  start(network: NetworkSetup): void {
    this.#network = network;
  }

  /** Lets nothing new begin. What still runs ends with the machine. */
  async stop(): Promise<void> {
    this.#network = null;
    this.#enginePort = null;
    this.#engineRun = null;
    await Promise.allSettled(this.#calls);
  }

  async exec(spec: ProcessSpec): Promise<ExecResult> {
    const run = await this.#prepare(spec);
    try {
      this.#assertRunning();
      return await runWsl(run.args, spec.timeoutMs ?? DEFAULT_EXEC_TIMEOUT_MS);
    } finally {
      await run.dispose();
    }
  }

  async spawn(spec: ProcessSpec): Promise<ChildHandle> {
    if (!isServer(spec.command)) return this.#start(await this.#prepare(spec), spec.stdin);
    const command = bindCommandToLoopback(rewritePortArg(spec.command, INNER_SERVER_PORT));
    for (let attempt = 1; ; attempt++) {
      const outer = await this.#pickPort();
      const run = await this.#prepare({ ...spec, command }, { inner: INNER_SERVER_PORT, outer });
      this.#enginePort = outer;
      const child = await this.#start(run, spec.stdin);
      if (!(await diedAtOnce(child))) {
        this.#engineRun = run.id;
        child.exited.then(() => {
          if (this.#engineRun === run.id) this.#engineRun = null;
        });
        return child;
      }
      if (attempt === SERVER_START_ATTEMPTS) return child;
      await child.kill().catch(() => {});
    }
  }

  async spawnServer({ command, cwd, env, port }: ServerSpec): Promise<ServerHandle> {
    const spec = { command: linuxPreviewCommand(command), cwd, env };
    const releasePort = this.#previewPorts.claim(port);
    try {
      for (let attempt = 1; ; attempt++) {
        const outer = await this.#pickPort();
        const run = await this.#prepare(spec, { inner: port, outer });
        const child = await this.#start(run, 'ignore');
        const complaints = teeHead(child.stderr);
        const died = await diedAtOnce(child);
        if (died && attempt < SERVER_START_ATTEMPTS) {
          await Promise.race([complaints.ended, pause(SERVER_LAST_WORDS_MS)]);
          if (complaints.head().includes('bridge listener exited')) {
            await child.kill().catch(() => {});
            continue;
          }
        }
        const server = { ...child, stderr: complaints.stream };
        const url = `http://127.0.0.1:${outer}`;
        return await this.#offered(server, url, run.id, port, releasePort);
      }
    } catch (error) {
      releasePort();
      throw error;
    }
  }

  async terminal(cwd: string = GUEST_WORK_DIR): Promise<TerminalLaunch> {
    const { args, dispose } = await this.#prepare({
      command: ['/bin/bash', '-c', TERMINAL, 'tarn-terminal', cwd],
      env: { TERM: 'xterm-256color', COLORTERM: 'truecolor' },
    });
    return { file: WSL, args, dispose: () => void dispose() };
  }

  reachPort(port: number): string {
    const reached = port === INNER_SERVER_PORT ? (this.#enginePort ?? port) : port;
    return `http://127.0.0.1:${reached}`;
  }

  /** Writes down what the run is to know. Its variables never stand on a command line. */
  async #prepare(
    { command, cwd, env }: ProcessSpec,
    { inner, outer }: ServedPort = { inner: 0, outer: 0 },
  ): Promise<GuestRun> {
    const id = `run_${randomBytes(9).toString('base64url')}`;
    const network = this.#network;
    const { proxy, relay, hostBridge } = network ?? {};
    const gateway = (proxy ?? relay ?? hostBridge)?.host ?? '0.0.0.0';
    const ports = [proxy, relay, hostBridge].map(route => route?.port ?? 0);
    const dispose = singleFlight(async () => {
      if (this.#enginePort === outer) this.#enginePort = null;
      // It went with its machine.
      if (this.#network === null) return;
      await this.#guestProgram(['stop', id]).catch(() => {});
    });
    const variables = {
      ...env,
      ...proxyEnv(proxy, '127.0.0.1', { port: GUEST_SERVICE_PORTS.proxy }),
      // There the program begins.
      ...(cwd !== undefined && { PWD: cwd }),
    };
    try {
      await this.#call(() =>
        this.#distribution.writeFile(`${GUEST_RUN_DIR}/${id}/env`, envFile(variables)),
      );
    } catch (error) {
      await dispose();
      throw error;
    }
    const run = ['run', id, outer, inner, gateway, ...ports, '--'].map(String);
    const args = this.#distribution.rootCommand([HELPER, ...run, ...command]);
    return { id, args, dispose };
  }

  async #start({ args, dispose }: GuestRun, stdin: ProcessSpec['stdin']): Promise<ChildHandle> {
    try {
      const child = await this.#call(() => startWsl(args, stdin));
      child.exited.then(dispose);
      return {
        ...child,
        async kill(signal) {
          // Ending wsl.exe alone leaves the guest's side running.
          await dispose();
          await child.kill(signal);
        },
      };
    } catch (error) {
      await dispose();
      throw error;
    }
  }

  /** Lets the engine's own programs reach a preview server, for as long as it runs. */
  async #offered(
    server: ChildHandle,
    url: string,
    run: string,
    port: number,
    releasePort: () => void,
  ): Promise<ServerHandle> {
    const end = new AbortController();
    const engine = this.#engineRun;
    let isOffered = false;
    const withdraw = async () => {
      if (isOffered) await this.#guestProgram(['unexpose', engine, port]).catch(() => {});
      isOffered = false;
    };
    const finish = singleFlight(async () => {
      end.abort();
      await withdraw();
      releasePort();
    });
    server.exited.then(finish);
    if (engine !== null) isOffered = await this.#offer(engine, port, run, end.signal);
    if (end.signal.aborted) await withdraw();
    return {
      process: {
        ...server,
        async kill(signal) {
          await server.kill(signal);
          await finish();
        },
      },
      url,
      reachableFromAgent: isOffered,
    };
  }

  async #offer(engine: string, port: number, run: string, end: AbortSignal): Promise<boolean> {
    for (let attempt = 0; attempt < OFFER_ATTEMPTS; attempt++) {
      if (end.aborted || this.#engineRun !== engine) return false;
      const result = await this.#guestProgram(['expose', engine, port, run]).catch(() => null);
      if (result && succeeded(result)) return true;
      if (result && !result.stderr.includes('server not ready')) {
        const complaint = cutText(complaintOf(result), LOGGED_COMPLAINT_MAX);
        this.#log(`wsl: expose of port ${port} failed: ${complaint}`);
        return false;
      }
      await pause(SERVER_START_PROBE_MS, undefined, { signal: end }).catch(() => {});
    }
    return false;
  }

  #guestProgram(args: readonly unknown[]): Promise<ExecResult> {
    const command = [HELPER, ...args.map(String)];
    return this.#call(() => this.#distribution.admin(command, CALL_TIMEOUT_MS));
  }

  #assertRunning(): void {
    if (this.#network === null) throw new Error('sandbox-stopping');
  }

  async #call<T>(work: () => Promise<T>): Promise<T> {
    this.#assertRunning();
    const call = work();
    this.#calls.add(call);
    try {
      return await call;
    } finally {
      this.#calls.delete(call);
    }
  }
}

/** Leaves out what would break the file. */
function envFile(env: Readonly<Record<string, string>>): string {
  return Object.entries(env)
    .filter(([name, value]) => isGuestEnvironmentName(name) && !value.includes('\0'))
    .map(([name, value]) => `${name}=${value}\0`)
    .join('');
}

function diedAtOnce({ exited }: ChildHandle): Promise<boolean> {
  return Promise.race([exited.then(() => true), pause(SERVER_START_PROBE_MS, false)]);
}
