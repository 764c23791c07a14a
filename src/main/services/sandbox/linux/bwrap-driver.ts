/**
 * The process sandbox of Linux. Each program runs in a bubblewrap of its own, which shows it nothing
 * but the system, the granted folders and the chats' work folders, and no network but ours.
 */
import { hash, randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { lstat, readdir, readlink } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, isAbsolute, join, normalize } from 'node:path/posix';
import { GUEST_SERVICE_PORTS } from '../../../../domain/sandbox/guest-service-ports.ts';
import type { SandboxState } from '../../../../domain/sandbox/sandbox-state.ts';
import { singleFlight } from '../../../../shared/single-flight.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { realPlace } from '../../files/paths.ts';
import { defaultExec, defaultSpawn } from '../default-launch.ts';
import { applyPathPrepend, cleanEnv, type Environment, proxyEnv } from '../driver-env.ts';
import { bindCommandToLoopback, linuxPreviewCommand } from '../guest-commands.ts';
import { GUEST_WORK_DIR, identityHostPath, isUnderPosix } from '../guest-paths.ts';
import { isServer, PortOwners, rewritePortArg } from '../ports.ts';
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
} from '../sandbox-driver.ts';
import { nodeFs } from '../sandbox-files.ts';
import { processSandboxLayout } from '../sandbox-layout.ts';
import { SandboxProcesses } from '../sandbox-processes.ts';
import { bridgedServiceUrl } from '../service-urls.ts';
import { bwrapArgs, hasWorkAlias, SYSTEM_ROOTS, type SystemEntry } from './bwrap-args.ts';
import { acceptedGrant, presentGrants } from './checked-grants.ts';
import {
  envFileScript,
  NO_PORTS_ENV,
  PORTS_DIR,
  SECCOMP_FILTER_ENV,
  SECCOMP_LAUNCHER,
  SERVE_PORT_ENV,
  SERVER_SOCKET,
} from './guest-wrapper.ts';
import type { LinuxGrantScope } from './linux-grants.ts';
import { type BridgeFolder, privateBridgeDirectory } from './private-folder.ts';
import { SandboxLayers } from './sandbox-layers.ts';
import { seccompFilter } from './seccomp-filter.ts';
import { bridgeUnixToPort, forwardPortToUnix, type SocketBridge } from './socket-bridges.ts';

const GUEST_PATH = '/usr/local/bin:/usr/bin:/bin';

type Release = () => Promise<void>;

export interface BwrapDriverOptions {
  /** The profile's folder. */
  readonly userDataDir: string;
  readonly log: (line: string) => void;
  /** Parts of the application that guests run. Those that don't exist yet are left out. */
  readonly toolDirs?: readonly string[];
  readonly exec?: typeof defaultExec;
  readonly env?: NodeJS.ProcessEnv;
  readonly homeDir?: string;
  readonly platform?: NodeJS.Platform;
}

interface Launch {
  readonly command: readonly string[];
  /** Of the launcher; the program's own come in a file. */
  readonly env: Environment;
  readonly dispose: Release;
}

/** A server's way to this computer, before the server is there. */
interface PublishedServer {
  readonly dir: string;
  readonly port: number;
  readonly close: Release;
}

export class BwrapDriver implements SandboxDriver {
  readonly capabilities = {
    level: 'process',
    id: 'process',
    isolatedFilesystem: true,
    enforcedEgress: true,
    limits: false,
    hostLoopback: 'gateway',
  } as const;
  readonly workdir: string;
  mounts: readonly Mount[] = [];
  network: NetworkSetup | null = null;

  readonly #options: BwrapDriverOptions;
  readonly #exec: typeof defaultExec;
  readonly #scope: LinuxGrantScope;
  readonly #stateDir: string;
  readonly #layers: SandboxLayers;
  readonly #processes = new SandboxProcesses();
  readonly #offeredPorts = new PortOwners();
  readonly #envFiles = new Set<Release>();
  #bridgeFolder: Promise<BridgeFolder> | null = null;
  #bridges: readonly SocketBridge[] = [];

  constructor(options: BwrapDriverOptions) {
    const { userDataDir, exec = defaultExec, env = process.env } = options;
    const { root, storage } = processSandboxLayout(userDataDir, 'bwrap');
    const runtimeDir = env.XDG_RUNTIME_DIR;
    this.#options = options;
    this.#exec = exec;
    this.#stateDir = storage;
    this.workdir = join(userDataDir, 'work');
    this.#scope = {
      homeDir: options.homeDir ?? homedir(),
      runtimeDir: runtimeDir && isAbsolute(runtimeDir) ? runtimeDir : null,
      dataDir: userDataDir,
      sandboxDir: root,
    };
    this.#layers = new SandboxLayers({
      exec,
      log: options.log,
      platform: options.platform ?? process.platform,
      writeFilter: () => this.#writeFilter(),
    });
  }

  async preflight(): Promise<PreflightResult> {
    return this.#layers.preflight();
  }

  async prepare(_limits: SandboxLimits, onProgress: PrepareProgress): Promise<void> {
    await this.#makeFolders();
    await this.#clearLeftovers();
    await this.#assertSeccomp();
    onProgress('start', 1);
  }

  async start(mounts: readonly Mount[], network: NetworkSetup): Promise<void> {
    this.mounts = mounts.map(mount => acceptedGrant(mount, this.#scope));
    this.network = network;
    await this.#makeFolders();
    await this.#assertSeccomp();
    await this.#closeBridges();
    await this.#openBridges(network);
    this.#processes.start();
  }

  stop(): Promise<void> {
    return this.#processes.stop(() => this.#release());
  }

  recreate(): Promise<void> {
    return this.#processes.stop(async () => {
      await this.#release();
      await nodeFs.remove(this.#stateDir);
      this.#layers.forgetSeccomp();
      await this.#makeFolders();
      await this.#layers.seccompRefusal();
    });
  }

  async exec(spec: ProcessSpec): Promise<ExecResult> {
    const { command, env, dispose } = await this.#launchOf(spec);
    try {
      return await this.#exec(command, { env, replaceEnv: true, timeoutMs: spec.timeoutMs });
    } finally {
      await dispose();
    }
  }

  spawn(spec: ProcessSpec): Promise<ChildHandle> {
    return this.#processes.launch(async () => {
      if (!isServer(spec.command)) return this.#run(spec);
      const server = await this.#publish();
      // Inside, the server listens at the number of our own port: what it tells holds here, too.
      const command = bindCommandToLoopback(rewritePortArg(spec.command, server.port));
      const env = { ...spec.env, [SERVE_PORT_ENV]: String(server.port) };
      return this.#run({ ...spec, command, env }, server.dir, server.close);
    });
  }

  spawnServer({ command, cwd, env, port }: ServerSpec): Promise<ServerHandle> {
    return this.#processes.launch(async () => {
      const [name = '', ...args] = command;
      const program = this.#visibleProgram(name);
      const releasePort = this.#offeredPorts.claim(port);
      const server = await this.#publish().catch(error => {
        releasePort();
        throw error;
      });
      let offer: SocketBridge | null = null;
      let hasEnded = false;
      const close = async () => {
        hasEnded = true;
        await offer?.close();
        await server.close();
        releasePort();
      };
      const child = await this.#run(
        {
          command: linuxPreviewCommand([program, ...args]),
          cwd,
          env: { ...env, [SERVE_PORT_ENV]: String(port), [NO_PORTS_ENV]: '1' },
          stdin: 'ignore',
        },
        server.dir,
        close,
      );
      offer = await this.#offer(port, server.port);
      if (hasEnded) await offer?.close();
      return {
        process: child,
        url: `http://127.0.0.1:${server.port}`,
        reachableFromAgent: offer !== null,
      };
    });
  }

  async terminal(cwd?: string): Promise<TerminalLaunch> {
    const { command, env, dispose } = await this.#launchOf({
      command: ['/bin/bash', '-l'],
      cwd,
      env: { COLORTERM: 'truecolor' },
    });
    const [file = '', ...args] = command;
    return { file, args, env, dispose: () => void dispose() };
  }

  /** A folder that was granted by the name of a link is there under its real path. */
  guestPath(hostPath: string): string | null {
    if (hostPath === GUEST_WORK_DIR && this.#hasWorkAlias()) return hostPath;
    const shown = [this.workdir, ...this.mounts.map(mount => mount.hostPath), ...this.#tools()];
    const isShown = (path: string) => shown.some(folder => isUnderPosix(path, folder));
    const named = normalize(hostPath);
    if (isShown(named)) return named;
    const place = realPlace(hostPath);
    return isShown(place) ? place : null;
  }

  hostPath(guestPath: string): string | null {
    if (!this.#hasWorkAlias() && isUnderPosix(guestPath, GUEST_WORK_DIR)) {
      return this.guestPath(guestPath);
    }
    const shown = [{ hostPath: this.workdir }, ...this.mounts];
    return identityHostPath(guestPath, this.workdir, shown);
  }

  reachGuestPort(port: number): string {
    return `http://127.0.0.1:${port}`;
  }

  hostAddressForGuest(): string {
    return '127.0.0.1';
  }

  guestUrl(service: HostServiceName): string | null {
    return bridgedServiceUrl(this.network, service);
  }

  async health(): Promise<SandboxState> {
    return this.#processes.health();
  }

  /** `release` runs once the program has ended, or has not started. */
  async #run(
    spec: ProcessSpec,
    serveDir: string | null = null,
    release: Release = async () => {},
  ): Promise<ChildHandle> {
    let dispose = release;
    try {
      const launch = await this.#launchOf(spec, serveDir);
      dispose = async () => {
        await launch.dispose();
        await release();
      };
      const { stdin } = spec;
      const child = await defaultSpawn(launch.command, {
        env: launch.env,
        replaceEnv: true,
        stdin,
      });
      return this.#processes.track(child, dispose);
    } catch (error) {
      await dispose();
      throw error;
    }
  }

  async #launchOf(
    { command, cwd = GUEST_WORK_DIR, env }: ProcessSpec,
    serveDir: string | null = null,
  ): Promise<Launch> {
    const [binary, ...args] = command;
    if (!binary) throw new Error('empty command');
    await this.#assertSeccomp();
    const [system, mounts, bridges, landlock, filter] = await Promise.all([
      presentSystem(),
      presentGrants(this.mounts, this.#scope, this.#options.log),
      this.#bridgeFolder,
      this.#layers.hasLandlock(),
      this.#writeFilter(),
    ]);
    const envFile = await this.#writeEnvironment(env);
    try {
      const [, ...bwrap] = bwrapArgs({
        binary,
        workDir: this.workdir,
        homeDir: this.#scope.homeDir,
        stateDir: this.#stateDir,
        cwd,
        system,
        toolDirs: this.#tools(),
        mounts,
        bridgeDir: bridges?.dir ?? null,
        envFile: envFile.path,
        serveDir,
        landlock,
      });
      return {
        command: ['bash', '--norc', '-c', SECCOMP_LAUNCHER, 'tarn-bwrap', ...bwrap, ...args],
        env: { PATH: GUEST_PATH, [SECCOMP_FILTER_ENV]: filter },
        dispose: envFile.dispose,
      };
    } catch (error) {
      await envFile.dispose();
      throw error;
    }
  }

  /** Of its own for each launch: bubblewrap opens the file only some time after it was started. */
  async #writeEnvironment(asked: ProcessSpec['env']) {
    const path = join(this.#stateDir, `env-${randomBytes(12).toString('hex')}`);
    const { homeDir } = this.#scope;
    const env: Environment = {
      PATH: GUEST_PATH,
      HOME: homeDir,
      USER: basename(homeDir) || 'agent',
      LANG: 'C.UTF-8',
      TERM: 'xterm-256color',
      TMPDIR: '/tmp',
      ...proxyEnv(this.network?.proxy, '127.0.0.1', { port: GUEST_SERVICE_PORTS.proxy }),
      ...cleanEnv(asked),
    };
    const dispose = singleFlight(async () => {
      this.#envFiles.delete(dispose);
      try {
        await nodeFs.remove(path);
      } catch (error) {
        this.#options.log(`bwrap: environment cleanup failed: ${messageOf(error)}`);
      }
    });
    this.#envFiles.add(dispose);
    await nodeFs.writePrivate(path, envFileScript(applyPathPrepend(env, ':')));
    return { path, dispose };
  }

  async #publish(): Promise<PublishedServer> {
    const { dir: bridges } = await this.#bridgeDir();
    const dir = join(bridges, `serve-${randomBytes(6).toString('hex')}`);
    await nodeFs.makeFolder(dir);
    const removeFolder = () => nodeFs.remove(dir).catch(() => {});
    try {
      const forward = await forwardPortToUnix(join(dir, SERVER_SOCKET));
      const close = async () => {
        await forward.close().catch(() => {});
        await removeFolder();
      };
      return { dir, port: forward.port, close };
    } catch (error) {
      await removeFolder();
      throw error;
    }
  }

  /** Lets the agent's own programs reach a preview server at its port. */
  async #offer(port: number, hostPort: number): Promise<SocketBridge | null> {
    try {
      const dir = join((await this.#bridgeDir()).dir, PORTS_DIR);
      await nodeFs.makeFolder(dir);
      return await bridgeUnixToPort(dir, String(port), hostPort);
    } catch (error) {
      const reason = messageOf(error);
      this.#options.log(`bwrap: preview server port ${port} not offered to the sandbox: ${reason}`);
      return null;
    }
  }

  async #openBridges({ proxy, relay, hostBridge }: NetworkSetup): Promise<void> {
    const { dir } = await this.#bridgeDir();
    const opened: SocketBridge[] = [];
    this.#bridges = opened;
    for (const [name, route] of Object.entries({ proxy, relay, bridge: hostBridge })) {
      if (route) opened.push(await bridgeUnixToPort(dir, name, route.port));
    }
  }

  async #closeBridges(): Promise<void> {
    const bridges = this.#bridges;
    this.#bridges = [];
    await Promise.allSettled(bridges.map(bridge => bridge.close()));
  }

  #bridgeDir(): Promise<BridgeFolder> {
    this.#bridgeFolder ??= privateBridgeDirectory(this.#bridgeName(), this.#options.env).catch(
      error => {
        this.#bridgeFolder = null;
        throw error;
      },
    );
    return this.#bridgeFolder;
  }

  /** Two instances with profiles of their own must not take each other's sockets away. */
  #bridgeName(): string {
    const profile = hash('sha256', this.#scope.dataDir);
    return `bwrap-${profile.slice(0, 8)}`;
  }

  async #release(): Promise<void> {
    await this.#closeBridges();
    await Promise.all([...this.#envFiles].map(dispose => dispose()));
    const folder = await this.#bridgeFolder;
    this.#bridgeFolder = null;
    if (folder?.temporary) await nodeFs.remove(folder.dir).catch(() => {});
  }

  async #makeFolders(): Promise<void> {
    const own = ['share', 'cache'].map(name => join(this.#stateDir, name));
    await Promise.all([this.workdir, ...own].map(nodeFs.makeFolder));
  }

  /** Of an application that was killed: the secrets of its programs, and sockets without an end. */
  async #clearLeftovers(): Promise<void> {
    const state = await readdir(this.#stateDir);
    const { dir } = await this.#bridgeDir();
    const stale = [
      ...state.filter(name => name.startsWith('env-')).map(name => join(this.#stateDir, name)),
      ...(await readdir(dir)).map(name => join(dir, name)),
    ];
    await Promise.all(stale.map(nodeFs.remove));
  }

  async #writeFilter(): Promise<string> {
    const path = join(this.#stateDir, 'seccomp.bpf');
    await nodeFs.writePrivate(path, seccompFilter());
    return path;
  }

  async #assertSeccomp(): Promise<void> {
    const refusal = await this.#layers.seccompRefusal();
    if (refusal === null) return;
    throw new Error(
      `the Linux process sandbox needs its seccomp filter, which the kernel refused: ${refusal}`,
    );
  }

  #tools(): readonly string[] {
    return (this.#options.toolDirs ?? []).filter(folder => existsSync(folder));
  }

  /** A program is shown with all that lies beside it, and agents say what a preview server runs. */
  #visibleProgram(name: string): string {
    if (!isAbsolute(name)) return name;
    const program = normalize(name);
    const isOfSystem = SYSTEM_ROOTS.some(root => isUnderPosix(program, root));
    if (isOfSystem || this.guestPath(program) !== null) return program;
    throw new Error(`sandbox-command-not-found: ${name}`);
  }

  #hasWorkAlias(): boolean {
    const { homeDir } = this.#scope;
    const granted = this.mounts.map(({ hostPath }) => hostPath);
    return hasWorkAlias([this.workdir, homeDir, ...granted, ...this.#tools()]);
  }
}

async function presentSystem(): Promise<readonly SystemEntry[]> {
  const entries = await Promise.all(
    SYSTEM_ROOTS.map(async (path): Promise<SystemEntry | null> => {
      const status = await lstat(path).catch(() => null);
      if (status?.isSymbolicLink()) return { path, kind: 'symlink', target: await readlink(path) };
      return status && { path, kind: status.isDirectory() ? 'dir' : 'file' };
    }),
  );
  return entries.filter(entry => entry !== null);
}
