/** No sandbox: agents work as ordinary processes of the user, with the user's files and network. */
import { mkdir } from 'node:fs/promises';
import type { SandboxState } from '../../../domain/sandbox/sandbox-state.ts';
import { isInsideAny } from '../files/paths.ts';
import { execCollect, launch } from './child-process.ts';
import { applyPathPrepend, cleanEnv, type Environment, proxyEnv } from './driver-env.ts';
import { inheritedEnv } from './host-env.ts';
import { assertLoopbackPortFree, isServer, pickFreePort, rewritePortArg } from './ports.ts';
import type {
  ChildHandle,
  ExecResult,
  HostServiceName,
  Mount,
  NetworkSetup,
  PreflightResult,
  PrepareProgress,
  ProcessSpec,
  SandboxDriver,
  SandboxLimits,
  ServerHandle,
  ServerSpec,
  TerminalLaunch,
} from './sandbox-driver.ts';
import { hostServiceUrl } from './service-urls.ts';
import { windowsCommandLine, windowsSystem32 } from './windows-command-line.ts';

export interface HostDriverOptions {
  /** The system to behave as. */
  readonly platform?: NodeJS.Platform;
  readonly assertPortFree?: (port: number) => Promise<void>;
}

export class HostDriver implements SandboxDriver {
  readonly capabilities = {
    level: 'none',
    id: 'host',
    isolatedFilesystem: false,
    enforcedEgress: false,
    limits: false,
    hostLoopback: 'direct',
  } as const;
  readonly workdir: string;
  mounts: readonly Mount[] = [];
  network: NetworkSetup | null = null;

  readonly #platform: NodeJS.Platform;
  readonly #assertPortFree: (port: number) => Promise<void>;
  #startedAt: number | null = null;

  constructor(workdir: string, options: HostDriverOptions = {}) {
    this.workdir = workdir;
    this.#platform = options.platform ?? process.platform;
    this.#assertPortFree = options.assertPortFree ?? assertLoopbackPortFree;
  }

  async preflight(): Promise<PreflightResult> {
    return { ok: true, reason: null, detail: 'host process' };
  }

  async prepare(_limits: SandboxLimits, onProgress: PrepareProgress): Promise<void> {
    await this.#makeWorkdir();
    onProgress('start', 1);
  }

  async start(mounts: readonly Mount[], network: NetworkSetup): Promise<void> {
    this.mounts = mounts;
    this.network = network;
    this.#startedAt = Date.now();
    await this.#makeWorkdir();
  }

  /** Ends no process: each belongs to whoever has started it. */
  async stop(): Promise<void> {
    this.#startedAt = null;
  }

  async recreate(): Promise<void> {
    await this.#makeWorkdir();
  }

  exec({ command, cwd, env, timeoutMs }: ProcessSpec): Promise<ExecResult> {
    return execCollect(command, { cwd: cwd ?? this.workdir, env: this.#envOf(env), timeoutMs });
  }

  /** The engine picks its port by itself; other servers get one. */
  async spawn({ command, purpose, cwd, env, stdin }: ProcessSpec): Promise<ChildHandle> {
    const needsPort = purpose !== 'engine' && isServer(command);
    return launch(needsPort ? rewritePortArg(command, await pickFreePort()) : command, {
      cwd: cwd ?? this.workdir,
      env: this.#envOf(env),
      stdin,
    });
  }

  async spawnServer({ command, cwd, env, port }: ServerSpec): Promise<ServerHandle> {
    await this.#assertPortFree(port);
    const isWindows = this.#platform === 'win32';
    const process = await launch(isWindows ? throughCommandInterpreter(command) : command, {
      cwd: cwd ?? this.workdir,
      env: this.#envOf(env),
      stdin: 'ignore',
      windowsVerbatimArguments: isWindows,
    });
    return { process, url: `http://localhost:${port}`, reachableFromAgent: true };
  }

  async terminal(cwd?: string): Promise<TerminalLaunch> {
    const env = this.#envOf();
    if (this.#platform === 'win32') return { file: 'powershell.exe', args: ['-NoLogo'], cwd, env };
    return {
      file: process.env.SHELL || '/bin/bash',
      args: ['-l'],
      cwd,
      env: { ...env, TERM: 'xterm-256color', COLORTERM: 'truecolor' },
    };
  }

  guestPath(hostPath: string): string | null {
    const visible = [this.workdir, ...this.mounts.map(mount => mount.hostPath)];
    return isInsideAny(hostPath, visible, this.#platform) ? hostPath : null;
  }

  hostPath(guestPath: string): string | null {
    return this.guestPath(guestPath);
  }

  reachGuestPort(port: number): string {
    return `http://127.0.0.1:${port}`;
  }

  hostAddressForGuest(): string {
    return '127.0.0.1';
  }

  guestUrl(service: HostServiceName): string | null {
    return hostServiceUrl(this.network, service);
  }

  async health(): Promise<SandboxState> {
    if (this.#startedAt === null) return { kind: 'idle' };
    const uptimeSec = Math.trunc((Date.now() - this.#startedAt) / 1000);
    return { kind: 'ready', uptimeSec, cpu: 0, memoryMb: 0, diskMb: 0 };
  }

  async #makeWorkdir(): Promise<void> {
    await mkdir(this.workdir, { recursive: true });
  }

  /** The proxy's variables are only advice: a program that ignores them reaches the network directly. */
  #envOf(asked?: ProcessSpec['env']): Environment {
    const env = { ...inheritedEnv(process.env, this.#platform), ...cleanEnv(asked) };
    applyPathPrepend(env, this.#platform === 'win32' ? ';' : ':');
    const { proxy, relay, hostBridge } = this.network ?? {};
    if (!proxy) return env;
    const own = ['127.0.0.1', 'localhost', relay?.host, hostBridge?.host];
    const direct = [...new Set(own.filter(host => host !== undefined))];
    return { ...env, ...proxyEnv(proxy, proxy.host, { direct }) };
  }
}

/** Servers are often started by scripts, which Windows runs only through its interpreter. */
function throughCommandInterpreter(command: readonly string[]): readonly string[] {
  const interpreter = process.env.ComSpec || windowsSystem32('cmd.exe');
  return [interpreter, '/d', '/v:off', '/s', '/c', `"${windowsCommandLine(command)}"`];
}
