/**
 * The process sandbox of Windows: agents see the files where they lie, and programs of low integrity may
 * write only to folders that are labelled for them. They read what the user may read, and nothing keeps
 * them from the network.
 */
import { win32 } from 'node:path';
import { MEMORY_DIR } from '../../../../domain/memory/memory-files.ts';
import type { SandboxState } from '../../../../domain/sandbox/sandbox-state.ts';
import { InFlight } from '../../../../shared/single-flight.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { isInsideAny } from '../../files/paths.ts';
import { toExecSpec } from '../child-process.ts';
import { defaultExec, defaultSpawn } from '../default-launch.ts';
import type { Environment } from '../driver-env.ts';
import { GUEST_WORK_DIR } from '../guest-paths.ts';
import { assertLoopbackPortFree, isServer, pickFreePort, rewritePortArg } from '../ports.ts';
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
import { processSandboxLayout } from '../sandbox-layout.ts';
import { SandboxProcesses } from '../sandbox-processes.ts';
import { hostServiceUrl } from '../service-urls.ts';
import { lowIntegrityCommandArgs, windowsSystem32 } from '../windows-command-line.ts';
import { assertWindowsPath, grantScopeFromEnv, windowsPathOf } from '../windows-grants.ts';
import { checkedGrants } from './checked-grants.ts';
import { complaintOf, HelperProgram } from './helper-program.ts';
import { applyLabels, type LabelEntry, type LabelKeeper } from './integrity-labels.ts';
import { sandboxEnv } from './sandbox-env.ts';
import { nodeFiles, type WindowsFiles } from './windows-files.ts';

const RIPGREP = 'rg.exe';
const COPY_TIMEOUT_MS = 60_000;
const COPY_COMPLAINT_MAX = 200;
/** robocopy tells by smaller numbers what it has copied. */
const COPY_FAILED = 8;

export interface LowIntegrityDriverOptions {
  /** The profile's folder. */
  readonly userDataDir: string;
  /** Shared by the profiles of this computer. */
  readonly machineDir: string;
  readonly workRoot: string;
  /** The folder of the program that searches in files; null when there is none. */
  readonly ripgrepDir: string | null;
  readonly log: (line: string) => void;
  readonly exec?: typeof defaultExec;
  readonly spawn?: typeof defaultSpawn;
  readonly files?: WindowsFiles;
  readonly env?: NodeJS.ProcessEnv;
  /** The system to behave as. */
  readonly platform?: NodeJS.Platform;
  readonly assertPortFree?: (port: number) => Promise<void>;
}

interface SandboxedCommand {
  readonly command: readonly string[];
  readonly cwd: string;
  readonly env: Environment;
}

export class LowIntegrityDriver implements SandboxDriver {
  readonly capabilities = {
    level: 'process',
    id: 'process',
    isolatedFilesystem: false,
    enforcedEgress: false,
    limits: false,
    hostLoopback: 'direct',
  } as const;
  readonly workdir: string;
  readonly privateHome: string;
  readonly memoryDir: string;
  mounts: readonly Mount[] = [];
  network: NetworkSetup | null = null;

  readonly #options: Required<LowIntegrityDriverOptions>;
  readonly #cache: string;
  readonly #tmp: string;
  readonly #bin: string;
  readonly #helper: HelperProgram;
  readonly #keeper: LabelKeeper;
  readonly #processes = new SandboxProcesses();
  readonly #stops = new InFlight<void>();
  #labels: readonly LabelEntry[] = [];
  /** Grows with every stop: what was only being prepared then must not start any more. */
  #launchGeneration = 0;

  constructor(options: LowIntegrityDriverOptions) {
    this.#options = {
      exec: defaultExec,
      spawn: defaultSpawn,
      files: nodeFiles,
      env: process.env,
      platform: process.platform,
      assertPortFree: assertLoopbackPortFree,
      ...options,
    };
    const userDataDir = assertWindowsPath(options.userDataDir, 'user data dir');
    const { root, storage, cache } = processSandboxLayout(userDataDir, 'process', win32);
    this.workdir = assertWindowsPath(options.workRoot, 'work root');
    this.privateHome = storage;
    this.memoryDir = win32.join(userDataDir, MEMORY_DIR);
    this.#cache = cache;
    this.#tmp = win32.join(root, 'tmp');
    this.#bin = win32.join(root, 'bin');
    const { exec, files, env, log } = this.#options;
    this.#helper = new HelperProgram({ folder: this.#bin, exec, files, env, log });
    this.#keeper = {
      file: win32.join(root, 'labels.json'),
      // The device key and the first account's data lie in the folder of the computer.
      dataDirs: [userDataDir, assertWindowsPath(options.machineDir, 'machine data dir')],
      helper: this.#helper.path,
      exec,
      files,
      log,
    };
  }

  async preflight(): Promise<PreflightResult> {
    if (this.#options.platform === 'win32') return this.#helper.preflight();
    const detail = 'low-integrity driver is Windows only';
    return { ok: false, reason: 'tool-missing', detail };
  }

  /** Also takes off the labels that a crash has left. */
  async prepare(_limits: SandboxLimits, onProgress: PrepareProgress): Promise<void> {
    await this.#makeFolders();
    onProgress('start', 0.2);
    await this.#helper.path();
    onProgress('start', 0.7);
    await this.#applyLabels();
    onProgress('start', 1);
  }

  async start(mounts: readonly Mount[], network: NetworkSetup): Promise<void> {
    const { env, files, userDataDir } = this.#options;
    const granted = await checkedGrants(mounts, grantScopeFromEnv(env, userDataDir), files);
    this.mounts = granted.mounts;
    this.#labels = granted.labels;
    this.network = network;
    await this.#makeFolders();
    await this.#applyLabels();
    this.#processes.start();
  }

  stop(): Promise<void> {
    this.#launchGeneration += 1;
    return this.#stops.run('stop', async () => {
      try {
        await this.#processes.stop(() => this.#takeBackGrants());
      } catch (error) {
        const failures = error instanceof AggregateError ? error.errors : [error];
        throw new AggregateError(failures, 'process sandbox: helper jobs did not stop');
      }
    });
  }

  async recreate(): Promise<void> {
    const own = [this.privateHome, this.#tmp];
    for (const folder of own) await this.#options.files.remove(folder);
    await this.#makeFolders();
    await this.#applyLabels(own);
  }

  async exec(spec: ProcessSpec): Promise<ExecResult> {
    const { command, ...place } = await this.#commandFor(spec);
    const { timeoutMs } = spec;
    return this.#options.exec(command, { ...place, replaceEnv: true, timeoutMs });
  }

  /** The engine picks its port by itself; other servers get one. */
  spawn(spec: ProcessSpec): Promise<ChildHandle> {
    return this.#launch(async () => {
      if (spec.purpose === 'engine') {
        await this.#stageRipgrep();
        return spec;
      }
      if (!isServer(spec.command)) return spec;
      return { ...spec, command: rewritePortArg(spec.command, await pickFreePort()) };
    });
  }

  async spawnServer({ command, cwd, env, port }: ServerSpec): Promise<ServerHandle> {
    const process = await this.#launch(async () => {
      await this.#options.assertPortFree(port);
      const interpreter = [this.#system32('cmd.exe'), '/d', '/v:off', '/s', '/c'];
      const throughIt = [...interpreter, ...lowIntegrityCommandArgs(command)];
      return { command: throughIt, cwd, env, stdin: 'ignore' };
    });
    return { process, url: `http://localhost:${port}`, reachableFromAgent: true };
  }

  async terminal(cwd?: string): Promise<TerminalLaunch> {
    const shell = { command: [this.#system32('cmd.exe')], cwd, env: { PROMPT: '$P$G' } };
    const { command, ...place } = await this.#commandFor(shell);
    const { program: file, args } = toExecSpec({ command });
    return { file, args, ...place };
  }

  guestPath(hostPath: string): string | null {
    return this.#isVisible(hostPath) ? hostPath : null;
  }

  hostPath(guestPath: string): string | null {
    if (guestPath.split(/[\\/]/).includes('..')) return null;
    const [root, work, ...names] = guestPath.split('/');
    if (root === '' && `/${work}` === GUEST_WORK_DIR) return win32.join(this.workdir, ...names);
    const path = windowsPathOf(guestPath);
    return path !== null && this.#isVisible(path) ? path : null;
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
    return this.#processes.health();
  }

  /** `prepare` may take its time: a stop doesn't wait for it, and then nothing is started. */
  async #launch(prepare: () => Promise<ProcessSpec>): Promise<ChildHandle> {
    const generation = this.#launchGeneration;
    const spec = await prepare();
    const { command, ...place } = await this.#commandFor(spec);
    if (this.#stops.pending('stop') || generation !== this.#launchGeneration) {
      throw new Error('process sandbox is stopping');
    }
    const { stdin } = spec;
    return this.#processes.launch(async () =>
      this.#processes.track(
        await this.#options.spawn(command, { ...place, replaceEnv: true, stdin }),
      ),
    );
  }

  async #commandFor(spec: ProcessSpec): Promise<SandboxedCommand> {
    const { program, args } = toExecSpec(spec);
    const helper = await this.#helper.path();
    const cwd = this.#placeOf(spec.cwd);
    return {
      command: [helper, 'run', '--cwd', cwd, '--', program, ...args],
      cwd,
      env: sandboxEnv({
        host: this.#options.env,
        home: this.privateHome,
        tmp: this.#tmp,
        network: this.network,
        extra: spec.env,
      }),
    };
  }

  /** A path as guests may name it. */
  #placeOf(cwd: string = GUEST_WORK_DIR): string {
    const isInWork = cwd === GUEST_WORK_DIR || cwd.startsWith(`${GUEST_WORK_DIR}/`);
    return isInWork ? (this.hostPath(cwd) ?? this.workdir) : assertWindowsPath(cwd, 'cwd');
  }

  #isVisible(path: string): boolean {
    const visible = [this.workdir, ...this.mounts.map(({ hostPath }) => hostPath)];
    return isInsideAny(path, visible, 'win32');
  }

  async #makeFolders(): Promise<void> {
    const appData = win32.join(this.privateHome, 'AppData');
    for (const folder of [
      this.workdir,
      win32.join(appData, 'Roaming'),
      win32.join(appData, 'Local'),
      this.#tmp,
      this.#bin,
      this.memoryDir,
    ]) {
      await this.#options.files.makeFolder(folder);
    }
  }

  #applyLabels(renewed?: readonly string[]): Promise<void> {
    const own = [this.workdir, this.privateHome, this.#tmp];
    const entries = [...own.map(path => ({ path, mode: 'rw' }) as const), ...this.#labels];
    return applyLabels(this.#keeper, entries, renewed);
  }

  /** A label that stays is on record: the next start takes it off. */
  async #takeBackGrants(): Promise<void> {
    this.mounts = [];
    this.#labels = [];
    try {
      await this.#applyLabels();
    } catch (error) {
      this.#options.log(`process sandbox: unlabel on stop failed: ${messageOf(error)}`);
    }
  }

  /**
   * Puts our search program where the engine keeps its own: it would fetch one, which fails with few
   * rights. The copy is made with those rights, too. We would follow a link that was planted there.
   */
  async #stageRipgrep(): Promise<void> {
    const { ripgrepDir, exec, files, log } = this.#options;
    const target = win32.join(this.#cache, 'bin');
    if (ripgrepDir === null || (await files.exists(win32.join(target, RIPGREP)))) return;
    if (await this.#isOnPath(RIPGREP)) return;
    const robocopy = [this.#system32('robocopy.exe'), ripgrepDir, target, RIPGREP];
    const quietly = ['/R:0', '/W:0', '/NP', '/NJH', '/NJS'];
    const { command, ...place } = await this.#commandFor({ command: [...robocopy, ...quietly] });
    const result = await exec(command, { ...place, replaceEnv: true, timeoutMs: COPY_TIMEOUT_MS });
    if (result.code !== null && result.code < COPY_FAILED) {
      log('process sandbox: ripgrep prepared outside the token');
      return;
    }
    const complaint = complaintOf(result, COPY_COMPLAINT_MAX);
    log(`process sandbox: ripgrep not copied (exit ${result.code}): ${complaint}`);
  }

  async #isOnPath(program: string): Promise<boolean> {
    const { env, files } = this.#options;
    const folders = (env.PATH || env.Path || '').split(';').filter(Boolean);
    for (const folder of folders) {
      if (await files.exists(win32.join(folder, program))) return true;
    }
    return false;
  }

  #system32(program: string): string {
    return windowsSystem32(program, this.#options.env);
  }
}
