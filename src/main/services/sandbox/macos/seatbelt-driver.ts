/**
 * The process sandbox of macOS: agents see the files where they lie, and a profile made for each
 * launch says which of them they may use. Nothing leaves but through the services of this computer.
 */
import { homedir } from 'node:os';
import { dirname, join, posix, relative } from 'node:path/posix';
import { isMemoryDirectory } from '../../../../domain/memory/memory-files.ts';
import type { SandboxState } from '../../../../domain/sandbox/sandbox-state.ts';
import { isThere } from '../../../../shared/node/file-kinds.ts';
import { canonicalPath, isInsideAny } from '../../files/paths.ts';
import { toExecSpec } from '../child-process.ts';
import { defaultExec, defaultSpawn } from '../default-launch.ts';
import { applyPathPrepend, cleanEnv, type Environment, proxyEnv } from '../driver-env.ts';
import { bindCommandToLoopback } from '../guest-commands.ts';
import { assertHostPath, GUEST_WORK_DIR, identityHostPath, isUnderPosix } from '../guest-paths.ts';
import { assertLoopbackPortFree, isServer, pickFreePort, rewritePortArg } from '../ports.ts';
import type {
  ChildHandle,
  ExecResult,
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
import { nodeFs, type SandboxFiles } from '../sandbox-files.ts';
import { processSandboxLayout } from '../sandbox-layout.ts';
import { SandboxProcesses } from '../sandbox-processes.ts';
import { isMissingTool, trimDetail } from '../tool-probes.ts';
import { assertGrantableMac } from './seatbelt-grants.ts';
import { SYSTEM_READ_SUBPATHS, seatbeltProfile } from './seatbelt-profile.ts';

const PREFLIGHT_PROBE_TIMEOUT_MS = 15_000;
const SEARCHED_DIRS = [
  '/usr/bin',
  '/bin',
  '/usr/sbin',
  '/sbin',
  '/opt/homebrew/bin',
  '/usr/local/bin',
];

export interface SeatbeltDriverOptions {
  /** The profile's folder. */
  readonly userDataDir: string;
  readonly workRoot: string;
  /** What agents may read and run besides the system's own programs. */
  readonly toolPaths?: readonly string[];
  readonly exec?: typeof defaultExec;
  readonly spawn?: typeof defaultSpawn;
  readonly fs?: Pick<SandboxFiles, 'makeFolder' | 'remove'>;
  /** Spelled as the system spells it; the path itself when nothing is there. */
  readonly realpath?: (path: string) => string;
  readonly pickPort?: () => Promise<number>;
  readonly homeDir?: string;
  /** The system to behave as. */
  readonly platform?: NodeJS.Platform;
  readonly exists?: (path: string) => Promise<boolean>;
  readonly assertPortFree?: (port: number) => Promise<void>;
}

interface OpenPorts {
  readonly bindPort?: number;
  readonly bindPorts?: readonly number[];
}

interface SandboxedCommand {
  readonly command: readonly string[];
  readonly cwd: string;
  readonly env: Environment;
}

export class SeatbeltDriver implements SandboxDriver {
  readonly capabilities = {
    level: 'process',
    id: 'process',
    isolatedFilesystem: false,
    enforcedEgress: true,
    limits: false,
    hostLoopback: 'direct',
  } as const;
  readonly workdir: string;
  mounts: readonly Mount[] = [];
  network: NetworkSetup | null = null;

  readonly #options: Required<SeatbeltDriverOptions>;
  readonly #stateHome: string;
  readonly #temporaryDir: string;
  readonly #processes = new SandboxProcesses();
  #toolPaths: readonly string[];

  constructor(options: SeatbeltDriverOptions) {
    this.#options = {
      toolPaths: [],
      exec: defaultExec,
      spawn: defaultSpawn,
      fs: nodeFs,
      realpath: canonicalPath,
      pickPort: pickFreePort,
      homeDir: homedir(),
      platform: process.platform,
      exists: isThere,
      assertPortFree: assertLoopbackPortFree,
      ...options,
    };
    this.workdir = options.workRoot;
    this.#toolPaths = this.#options.toolPaths;
    this.#stateHome = processSandboxLayout(options.userDataDir, 'seatbelt', posix).storage;
    this.#temporaryDir = join(this.#stateHome, 'tmp');
  }

  async preflight(): Promise<PreflightResult> {
    if (this.#options.platform !== 'darwin') {
      return { ok: false, reason: 'tool-missing', detail: 'Seatbelt driver is macOS only' };
    }
    const allowed = await this.#probe('/usr/bin/true');
    if (isMissingTool(allowed)) {
      const detail = 'sandbox-exec not found (deprecated by Apple)';
      return { ok: false, reason: 'tool-missing', detail };
    }
    if (allowed.code !== 0) {
      const complaint = trimDetail(allowed.stderr) || trimDetail(allowed.stdout);
      return { ok: false, reason: 'unknown', detail: complaint || 'sandbox-exec probe failed' };
    }
    const forbidden = await this.#probe('/bin/ls', '/Users');
    if (forbidden.code === 0) {
      const detail = 'sandbox-exec does not enforce the profile';
      return { ok: false, reason: 'unknown', detail };
    }
    const detail = 'sandbox-exec (Seatbelt, deprecated but functional)';
    return { ok: true, reason: null, detail };
  }

  async prepare(_limits: SandboxLimits, onProgress: PrepareProgress): Promise<void> {
    await this.#makeFolders();
    onProgress('start', 1);
  }

  async start(mounts: readonly Mount[], network: NetworkSetup): Promise<void> {
    const { realpath, toolPaths } = this.#options;
    const granted = mounts.map(mount => {
      assertHostPath(mount.hostPath, 'mount');
      return { ...mount, hostPath: realpath(mount.hostPath) };
    });
    for (const { hostPath, mode } of granted) this.#assertGrantable(hostPath, mode);
    this.mounts = granted;
    this.network = network;
    this.#toolPaths = toolPaths.map(realpath);
    await this.#makeFolders();
    this.#processes.start();
  }

  stop(): Promise<void> {
    return this.#processes.stop();
  }

  async recreate(): Promise<void> {
    await this.stop();
    await this.#options.fs.remove(this.#stateHome);
    await this.#makeFolders();
  }

  async exec(spec: ProcessSpec): Promise<ExecResult> {
    const { command, ...place } = this.#commandFor(spec);
    const { timeoutMs } = spec;
    return this.#options.exec(command, { ...place, replaceEnv: true, timeoutMs });
  }

  /** The profile opens no port but one that is known before: the engine gets one too. */
  spawn(spec: ProcessSpec): Promise<ChildHandle> {
    return this.#processes.launch(async () => {
      if (!isServer(spec.command)) return this.#launch(spec);
      const bindPort = await this.#options.pickPort();
      const command = bindCommandToLoopback(rewritePortArg(spec.command, bindPort));
      return this.#launch({ ...spec, command }, { bindPort });
    });
  }

  spawnServer({ port, extraPorts = [], command, ...place }: ServerSpec): Promise<ServerHandle> {
    return this.#processes.launch(async () => {
      const bindPorts = [port, ...extraPorts];
      for (const each of bindPorts) await this.#options.assertPortFree(each);
      const [name = '', ...args] = command;
      const program = name === '' || name.includes('/') ? name : await this.#which(name);
      const spec = { ...place, command: [program, ...args], stdin: 'ignore' } as const;
      const process = await this.#launch(spec, { bindPorts });
      // The engine runs under a profile of its own, which doesn't know these ports.
      return { process, url: `http://localhost:${port}`, reachableFromAgent: false };
    });
  }

  async terminal(cwd?: string): Promise<TerminalLaunch> {
    const shell = { command: ['/bin/zsh', '-l'], cwd, env: { COLORTERM: 'truecolor' } };
    const { command, ...place } = this.#commandFor(shell);
    const { program: file, args } = toExecSpec({ command });
    return { file, args, ...place };
  }

  guestPath(hostPath: string): string | null {
    const visible = [this.workdir, ...this.mounts.map(mount => mount.hostPath)];
    const isVisible = hostPath === GUEST_WORK_DIR || isInsideAny(hostPath, visible, 'darwin');
    return isVisible ? hostPath : null;
  }

  hostPath(guestPath: string): string | null {
    return identityHostPath(guestPath, this.workdir, this.mounts);
  }

  reachGuestPort(port: number): string {
    return `http://127.0.0.1:${port}`;
  }

  hostAddressForGuest(): string {
    return '127.0.0.1';
  }

  async health(): Promise<SandboxState> {
    return this.#processes.health();
  }

  #probe(program: string, ...args: readonly string[]): Promise<ExecResult> {
    const command = ['sandbox-exec', '-p', this.#profileFor(program), program, ...args];
    return this.#options.exec(command, { timeoutMs: PREFLIGHT_PROBE_TIMEOUT_MS });
  }

  async #makeFolders(): Promise<void> {
    for (const folder of [this.workdir, this.#temporaryDir]) {
      await this.#options.fs.makeFolder(folder);
    }
  }

  /** The application itself grants the agent's memory, which lies in its own data. */
  #assertGrantable(folder: string, mode: Mount['mode']): void {
    const { realpath, userDataDir, homeDir } = this.#options;
    const dataDir = realpath(userDataDir);
    if (isMemoryDirectory(relative(dataDir, folder))) return;
    assertGrantableMac(folder, mode, realpath(homeDir), dataDir);
  }

  #launch(spec: ProcessSpec, open?: OpenPorts): Promise<ChildHandle> {
    const { command, ...place } = this.#commandFor(spec, open);
    const { stdin } = spec;
    return this.#options
      .spawn(command, { ...place, replaceEnv: true, stdin })
      .then(child => this.#processes.track(child));
  }

  #commandFor(spec: ProcessSpec, open: OpenPorts = {}): SandboxedCommand {
    const { program, args } = toExecSpec(spec);
    assertHostPath(program, 'binary');
    const binary = this.#options.realpath(program);
    return {
      command: ['sandbox-exec', '-p', this.#profileFor(binary, open), binary, ...args],
      cwd: this.#placeOf(spec.cwd),
      env: this.#envOf(spec.env),
    };
  }

  /** Made anew each time: it holds what is granted now. */
  #profileFor(binary: string, open: OpenPorts = {}): string {
    const { realpath } = this.#options;
    const { proxy, relay, hostBridge } = this.network ?? {};
    this.#assertProgramFolder(dirname(binary));
    return seatbeltProfile({
      binary,
      workDir: realpath(this.workdir),
      stateHome: realpath(this.#stateHome),
      mounts: this.mounts,
      toolPaths: this.#toolPaths,
      ports: [proxy, relay, hostBridge].flatMap(service => service?.port ?? []),
      ...open,
    });
  }

  /**
   * A program may read all that lies beside it. Agents say what a preview server runs: a program in
   * the home folder would open the whole of it.
   */
  #assertProgramFolder(folder: string): void {
    const granted = this.mounts.map(({ hostPath }) => hostPath);
    const own = [this.workdir, this.#stateHome].map(this.#options.realpath);
    const readable = [...SYSTEM_READ_SUBPATHS, ...own, ...this.#toolPaths, ...granted];
    if (!isInsideAny(folder, readable, 'darwin')) this.#assertGrantable(folder, 'ro');
  }

  /** A path as guests may name it. */
  #placeOf(cwd: string = GUEST_WORK_DIR): string {
    return isUnderPosix(cwd, GUEST_WORK_DIR)
      ? join(this.workdir, relative(GUEST_WORK_DIR, cwd))
      : cwd;
  }

  /** All that a sandboxed process gets: it inherits nothing from the application. */
  #envOf(asked?: ProcessSpec['env']): Environment {
    const env = {
      PATH: SEARCHED_DIRS.join(':'),
      HOME: this.#stateHome,
      TMPDIR: this.#temporaryDir,
      // Here-documents of the shell, which the profile would not let it write elsewhere.
      TMPPREFIX: join(this.#temporaryDir, 'zsh'),
      LANG: 'en_US.UTF-8',
      TERM: 'xterm-256color',
      ...proxyEnv(this.network?.proxy, '127.0.0.1'),
      ...cleanEnv(asked),
    };
    return applyPathPrepend(env, ':');
  }

  async #which(name: string): Promise<string> {
    if (!/^[\w.+-]+$/.test(name)) throw new Error(`sandbox-command-not-found: ${name}`);
    for (const folder of SEARCHED_DIRS) {
      const candidate = join(folder, name);
      if (await this.#options.exists(candidate)) return this.#options.realpath(candidate);
    }
    throw new Error(`sandbox-command-not-in-path: ${name}`);
  }
}
