/**
 * The virtual machine of Windows. It is a Linux distribution of our own under WSL, made from an image
 * and without any data of the user: their folders are mounted into it at each start, so that it can be
 * removed and made again at any time.
 */
import { mkdir } from 'node:fs/promises';
import { posix } from 'node:path';
import type { SandboxState } from '../../../../domain/sandbox/sandbox-state.ts';
import { sha256File } from '../../../../shared/node/digest.ts';
import { cutText } from '../../../../shared/plain-text.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { isInside } from '../../files/paths.ts';
import { HEALTH_SCRIPT, parseHealth } from '../guest-health.ts';
import { GUEST_IMAGE_DIR, GUEST_MOUNT_ROOT, GUEST_WORK_DIR, isUnderPosix } from '../guest-paths.ts';
import type { ResolvedRootfs } from '../image/resolve-rootfs.ts';
import { pickFreePort } from '../ports.ts';
import {
  type ChildHandle,
  type ExecResult,
  type HostServiceName,
  type Mount,
  type NetworkSetup,
  type PreflightResult,
  type PrepareProgress,
  type ProcessSpec,
  type SandboxDriver,
  SandboxError,
  type SandboxLimits,
  type ServerHandle,
  type ServerSpec,
  type ServiceRoute,
  type TerminalLaunch,
} from '../sandbox-driver.ts';
import { bridgedServiceUrl } from '../service-urls.ts';
import { freeSpaceMb } from '../tool-probes.ts';
import { relativeBelow, slugFor, underHost } from './guest-folders.ts';
import { GuestRuns, HELPER } from './guest-runs.ts';
import { GUEST_SHELLS_DIR, type GuestScriptPlaces, installGuestScripts } from './guest-scripts.ts';
import type { WindowsFolders } from './windows-folders.ts';
import { complaintOf, succeeded, WslDistribution } from './wsl-distribution.ts';
import { wslStartupError, wslStatusFailure } from './wsl-status.ts';

const GUEST_USER = 'agent';
const MIN_FREE_SPACE_MB = 6144;
const BOOT_TIMEOUT_MS = 120_000;
const MOUNT_TIMEOUT_MS = 60_000;
const HEALTH_TIMEOUT_MS = 20_000;
const PROBE_TIMEOUT_MS = 20_000;
const DETAIL_MAX = 200;
const COMPLAINT_MAX = 400;

const OPEN_CONNECTION = 'exec 3<>"/dev/tcp/$1/$2"';

export interface WslDriverOptions {
  readonly distro: string;
  /** Holds the distribution's virtual disk. */
  readonly installDir: string;
  readonly workdir: string;
  readonly scripts: GuestScriptPlaces;
  readonly rootfs: (onProgress: (fraction: number) => void) => Promise<ResolvedRootfs>;
  /** Of the image that belongs to this application; null when it brings none. */
  readonly imageVersion: () => Promise<string | null>;
  /** Checks the granted folders. Without it they are taken as they are. */
  readonly folders?: WindowsFolders;
  readonly platform?: NodeJS.Platform;
  /** Of this computer, for a server in the machine. */
  readonly pickPort?: () => Promise<number>;
  readonly log: (line: string) => void;
}

interface GuestFolder {
  readonly hostPath: string;
  readonly guestPath: string;
}

export class WslDriver implements SandboxDriver {
  readonly capabilities = {
    level: 'vm',
    id: 'wsl',
    isolatedFilesystem: true,
    enforcedEgress: true,
    limits: false,
    hostLoopback: 'gateway',
  } as const;
  readonly workdir: string;
  mounts: readonly Mount[] = [];
  network: NetworkSetup | null = null;

  readonly #options: WslDriverOptions;
  readonly #distribution: WslDistribution;
  readonly #runs: GuestRuns;
  /** Null while the machine is stopped. */
  #startedAt: number | null = null;
  #hasScripts = false;
  /** What an application that was killed has left in the machine is gone. */
  #isClear = false;

  constructor(options: WslDriverOptions) {
    this.#options = options;
    this.workdir = options.workdir;
    this.#distribution = new WslDistribution(options);
    this.#runs = new GuestRuns(this.#distribution, options.log, options.pickPort ?? pickFreePort);
  }

  async preflight(): Promise<PreflightResult> {
    if ((this.#options.platform ?? process.platform) !== 'win32') {
      return { ok: false, reason: 'tool-missing', detail: 'WSL is Windows only' };
    }
    const status = await this.#distribution.status();
    if (!succeeded(status)) return wslStatusFailure(status);
    const free = await freeSpaceMb(this.#options.installDir);
    if (free !== null && free < MIN_FREE_SPACE_MB) {
      try {
        if (!(await this.#distribution.isInstalled())) {
          return { ok: false, reason: 'no-space', detail: `${free} MB free` };
        }
      } catch (error) {
        const told = error instanceof SandboxError ? error.reason : 'unknown';
        const reason = told === 'firewall' ? 'unknown' : told;
        return { ok: false, reason, detail: messageOf(error) };
      }
    }
    const detail = cutText(`${status.stdout}\n${status.stderr}`.trim(), DETAIL_MAX);
    return { ok: true, reason: null, detail };
  }

  async prepare(_limits: SandboxLimits, onProgress: PrepareProgress): Promise<void> {
    const isInstalled = await this.#distribution.isInstalled();
    if (!isInstalled || (await this.#isOutdated())) {
      await this.#install(onProgress, isInstalled);
    }
    onProgress('start', 0.5);
    await this.#boot();
    await this.#installScripts();
    onProgress('start', 1);
  }

  async start(mounts: readonly Mount[], network: NetworkSetup): Promise<void> {
    const { folders, log } = this.#options;
    // All of them, before anything is taken from those who work there now.
    const granted = folders ? await Promise.all(mounts.map(mount => folders.check(mount))) : mounts;
    if (!(await this.#distribution.isInstalled())) throw new Error('sandbox not prepared');
    await this.#installScripts();
    if (!this.#isClear) {
      const cleared = await this.#guestProgram('stop-all');
      if (!succeeded(cleared)) log(`wsl: stop-all failed: ${complaintOf(cleared)}`);
      this.#isClear = true;
    }
    assertDone(await this.#guestProgram('umount-all'), 'umount');
    this.mounts = [];
    for (const mount of granted) await this.#mount(mount);
    await this.#protectInside();
    await mkdir(this.workdir, { recursive: true });
    assertDone(await this.#guestProgram('mount-work', this.workdir), 'mount of the work folder');
    for (const route of [network.relay, network.proxy, network.hostBridge]) {
      if (route) await this.#assertReachable(route);
    }
    this.network = network;
    this.#runs.start(network);
    this.#startedAt = Date.now();
  }

  async stop(): Promise<void> {
    await this.#runs.stop();
    if (this.#startedAt !== null) await this.#guestProgram('umount-all');
    await this.#distribution.terminate();
    this.#startedAt = null;
    this.#hasScripts = false;
  }

  async recreate(limits: SandboxLimits): Promise<void> {
    await this.#runs.stop();
    await this.#distribution.unregister();
    this.#startedAt = null;
    this.#hasScripts = false;
    await this.prepare(limits, () => {});
  }

  exec(spec: ProcessSpec): Promise<ExecResult> {
    return this.#runs.exec(spec);
  }

  spawn(spec: ProcessSpec): Promise<ChildHandle> {
    return this.#runs.spawn(spec);
  }

  spawnServer(spec: ServerSpec): Promise<ServerHandle> {
    return this.#runs.spawnServer(spec);
  }

  terminal(cwd?: string): Promise<TerminalLaunch> {
    return this.#runs.terminal(cwd);
  }

  guestPath(hostPath: string): string | null {
    const holding = this.#guestFolders().filter(each => isInside(hostPath, each.hostPath));
    // A folder in another one may have rights of its own.
    const [folder] = holding.toSorted((one, other) => other.hostPath.length - one.hostPath.length);
    return folder ? posix.join(folder.guestPath, relativeBelow(hostPath, folder.hostPath)) : null;
  }

  hostPath(guestPath: string): string | null {
    const folder = this.#guestFolders().find(each => isUnderPosix(guestPath, each.guestPath));
    return folder ? underHost(folder.hostPath, guestPath.slice(folder.guestPath.length)) : null;
  }

  reachGuestPort(port: number): string {
    return this.#runs.reachPort(port);
  }

  hostAddressForGuest(): string {
    return '127.0.0.1';
  }

  guestUrl(service: HostServiceName): string | null {
    return bridgedServiceUrl(this.network, service);
  }

  async health(): Promise<SandboxState> {
    if (this.#startedAt === null) return { kind: 'idle' };
    const command = ['/bin/sh', '-c', HEALTH_SCRIPT];
    return parseHealth(await this.#distribution.admin(command, HEALTH_TIMEOUT_MS), this.#startedAt);
  }

  #guestFolders(): readonly GuestFolder[] {
    return [
      { hostPath: this.workdir, guestPath: GUEST_WORK_DIR },
      ...this.mounts,
      { hostPath: this.#options.scripts.shells, guestPath: GUEST_SHELLS_DIR },
    ];
  }

  async #isOutdated(): Promise<boolean> {
    const wanted = await this.#options.imageVersion().catch(() => null);
    if (!wanted) return false;
    const installed = await this.#installedVersion();
    if (installed === wanted) return false;
    const { distro } = this.#options;
    this.#options.log(
      `sandbox: image ${installed ?? 'unknown'} is not ${wanted}, re-importing ${distro}`,
    );
    return true;
  }

  /** Null when the distribution doesn't tell, which none of ours does. */
  async #installedVersion(): Promise<string | null> {
    const command = ['cat', `${GUEST_IMAGE_DIR}/manifest.json`];
    const result = await this.#distribution.adminRetried(command, BOOT_TIMEOUT_MS);
    const output = `${result.stdout}\n${result.stderr}`;
    // What can't be asked must not be taken for outdated: that would remove it.
    if (result.timedOut || /wsl\/service|0x8007274c|hcs_/i.test(output)) {
      const complaint = cutText(complaintOf(result), COMPLAINT_MAX);
      const { distro } = this.#options;
      throw new Error(`sandbox-wsl-image-probe-failed: ${distro} ${complaint}`.trim());
    }
    if (result.code !== 0) return null;
    try {
      const { version } = JSON.parse(result.stdout);
      return typeof version === 'string' ? version : null;
    } catch {
      return null;
    }
  }

  async #install(onProgress: PrepareProgress, isInstalled: boolean): Promise<void> {
    const image = await this.#options.rootfs(fraction => onProgress('download', fraction));
    onProgress('import', 0.02);
    const sha256 = await sha256File(image.path);
    if (sha256 !== image.sha256) {
      throw new Error(`rootfs checksum mismatch: ${sha256} ≠ ${image.sha256}`);
    }
    if (isInstalled) await this.#distribution.unregister();
    this.#hasScripts = false;
    onProgress('import', 0.1);
    await this.#distribution.import(image.path);
    onProgress('import', 1);
    // It starts afresh, with the settings that the image brings.
    await this.#distribution.terminate();
  }

  async #boot(): Promise<void> {
    const probe = await this.#distribution.adminRetried(['id', '-u', GUEST_USER], BOOT_TIMEOUT_MS);
    if (succeeded(probe)) return;
    const code = probe.timedOut ? 'sandbox-wsl-start-timeout' : 'sandbox-wsl-start-failed';
    const { distro } = this.#options;
    throw wslStartupError(probe, `${code}: ${distro} ${complaintOf(probe)}`.trim());
  }

  async #installScripts(): Promise<void> {
    if (this.#hasScripts) return;
    const { scripts, log } = this.#options;
    await installGuestScripts(this.#distribution, scripts, log);
    this.#hasScripts = true;
  }

  /** The first grant of a folder decides whether agents may write there. */
  async #mount(mount: Mount): Promise<void> {
    const { hostPath, mode } = mount;
    if (this.mounts.some(mounted => mounted.hostPath === hostPath)) return;
    await this.#options.folders?.assertUnchanged(mount);
    const guestPath = `${GUEST_MOUNT_ROOT}/${slugFor(hostPath)}`;
    assertDone(await this.#guestProgram('mount', hostPath, guestPath, mode), `mount ${hostPath}`);
    this.mounts = [...this.mounts, { hostPath, guestPath, mode }];
  }

  /** What agents may only read stays so where it lies in a folder that they may write to. */
  async #protectInside(): Promise<void> {
    const [readable, writable] = ['ro', 'rw'].map(mode =>
      this.mounts.filter(mount => mount.mode === mode),
    );
    for (const { hostPath } of readable ?? []) {
      for (const outer of writable ?? []) {
        if (!isInside(hostPath, outer.hostPath)) continue;
        const place = posix.join(outer.guestPath, relativeBelow(hostPath, outer.hostPath));
        assertDone(await this.#guestProgram('mount', hostPath, place, 'ro'), `mount ${hostPath}`);
      }
    }
  }

  async #assertReachable({ host, port }: ServiceRoute): Promise<void> {
    const command = ['/usr/bin/timeout', '4', '/bin/bash', '-c', OPEN_CONNECTION, 'probe', host];
    const probe = await this.#distribution.admin([...command, String(port)], PROBE_TIMEOUT_MS);
    if (succeeded(probe)) return;
    throw new SandboxError(
      'firewall',
      `the sandbox cannot reach ${host}:${port} on the host (Windows Firewall blocks inbound connections from WSL to Tarn Verdal)`,
    );
  }

  #guestProgram(...args: readonly string[]): Promise<ExecResult> {
    return this.#distribution.adminRetried([HELPER, ...args], MOUNT_TIMEOUT_MS);
  }
}

function assertDone(result: ExecResult, step: string): void {
  if (!succeeded(result)) throw new Error(`${step} failed: ${complaintOf(result)}`);
}
