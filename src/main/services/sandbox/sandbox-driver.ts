/**
 * The one contract of all environments in which agents work: on the host itself, in a process
 * sandbox, or in a virtual machine. "Guest" is whatever runs in the environment.
 */
import type { Readable, Writable } from 'node:stream';
import type { SandboxState } from '../../../domain/sandbox/sandbox-state.ts';
import {
  DEFAULT_SANDBOX_LIMITS,
  type SandboxLimits,
} from '../../../domain/settings/settings-document.ts';
import type { Isolation, TaskNetwork } from '../../../domain/tasks/task-settings.ts';

export { DEFAULT_SANDBOX_LIMITS, type SandboxLimits };

export interface DriverCapabilities {
  readonly level: Isolation;
  readonly id: 'host' | 'wsl' | 'process';
  /** The guest sees only its mounts, not the whole file system of the host. */
  readonly isolatedFilesystem: boolean;
  /** Nothing leaves but through the egress proxy. */
  readonly enforcedEgress: boolean;
  readonly limits: boolean;
  /** "direct": a port on which a guest listens is the host's own; "gateway": it needs a forwarder. */
  readonly hostLoopback: 'direct' | 'gateway';
}

export type UnsupportedReason =
  'tool-missing' | 'wsl-missing' | 'virtualization-off' | 'no-space' | 'unknown';

export type PreflightResult =
  | { readonly ok: true; readonly reason: null; readonly detail: string }
  | { readonly ok: false; readonly reason: UnsupportedReason; readonly detail: string };

export interface Mount {
  readonly hostPath: string;
  /** Empty: the driver chooses where the folder appears. */
  readonly guestPath: string;
  readonly mode: 'ro' | 'rw';
}

export interface ServiceRoute {
  readonly host: string;
  readonly port: number;
}

export interface HostServiceRoute extends ServiceRoute {
  /** Where guests of the virtual machine reach the service. Only a running one has a network. */
  readonly gateway?: () => Promise<ServiceRoute>;
}

export interface ProxyRoute extends ServiceRoute {
  readonly token: string;
}

/** How the guests of one environment reach the services of this computer and the network. */
export interface NetworkSetup {
  readonly policy?: TaskNetwork | undefined;
  readonly routerOrigin: string;
  readonly proxy?: ProxyRoute | undefined;
  readonly relay?: ServiceRoute | undefined;
  readonly hostBridge?: ServiceRoute | undefined;
}

export type HostServiceName = 'proxy' | 'relay' | 'bridge';

export interface ProcessSpec {
  /** The program first. */
  readonly command: readonly string[];
  /** The engine picks and tells its own port. */
  readonly purpose?: 'engine' | undefined;
  /** A path as guests see it. */
  readonly cwd?: string | undefined;
  readonly env?: Readonly<Record<string, string>> | undefined;
  readonly stdin?: 'pipe' | 'ignore' | undefined;
  /** For what runs to completion. */
  readonly timeoutMs?: number | undefined;
}

export interface ServerSpec {
  readonly command: readonly string[];
  readonly cwd?: string | undefined;
  readonly env?: Readonly<Record<string, string>> | undefined;
  /** On which the server is told to listen. */
  readonly port: number;
  readonly extraPorts?: readonly number[] | undefined;
}

export interface ExecResult {
  /** Null when the program did not start or a signal ended it. */
  readonly code: number | null;
  readonly stdout: string;
  readonly stderr: string;
  readonly timedOut: boolean;
  /** Some of the output was cut or left unread. */
  readonly truncated?: true;
}

export interface ChildHandle {
  /** Null when the program never started. */
  readonly pid: number | null;
  readonly stdout: Readable;
  readonly stderr: Readable;
  readonly stdin: Writable | null;
  /** Never fails; null when a signal ended the child or it never started. */
  readonly exited: Promise<number | null>;
  /** Settles when the child is gone; fails with "process-stop-timeout" when it doesn't go. */
  kill(signal?: NodeJS.Signals): Promise<void>;
}

export interface ServerHandle {
  readonly process: ChildHandle;
  /** At which the host opens the server. */
  readonly url: string;
  readonly reachableFromAgent: boolean;
}

export interface TerminalLaunch {
  readonly file: string;
  readonly args: readonly string[];
  readonly cwd?: string | undefined;
  readonly env?: Readonly<Record<string, string>> | undefined;
  /** Called when the terminal ends. */
  dispose?(): void;
}

/** `fraction` goes from 0 to 1. */
export type PrepareProgress = (
  stage: Extract<SandboxState, { kind: 'preparing' }>['stage'],
  fraction: number,
) => void;

export interface SandboxDriver {
  readonly capabilities: DriverCapabilities;
  /** The host's folder that holds the work folders of the chats. */
  readonly workdir: string;
  /** Of the last start. */
  readonly mounts: readonly Mount[];
  readonly network: NetworkSetup | null;

  /** Whether the driver can run on this computer. Expected troubles are answered, not thrown. */
  preflight(): Promise<PreflightResult>;
  prepare(limits: SandboxLimits, onProgress: PrepareProgress): Promise<void>;
  /** Also on a started driver: the new mounts take the place of the earlier ones. */
  start(mounts: readonly Mount[], network: NetworkSetup, limits: SandboxLimits): Promise<void>;
  stop(): Promise<void>;
  /** Builds the environment anew; the work folder stays. */
  recreate(limits: SandboxLimits): Promise<void>;
  exec(spec: ProcessSpec): Promise<ExecResult>;
  spawn(spec: ProcessSpec): Promise<ChildHandle>;
  spawnServer?(spec: ServerSpec): Promise<ServerHandle>;
  terminal?(cwd?: string): Promise<TerminalLaunch>;
  /** Null when guests don't see the path. */
  guestPath(hostPath: string): string | null;
  hostPath(guestPath: string): string | null;
  /** The address at which the host reaches a port on which a guest listens. */
  reachGuestPort(port: number): string;
  hostAddressForGuest(): string;
  /** Null when the network has no such route. */
  guestUrl?(service: HostServiceName): string | null;
  health(): Promise<SandboxState>;
}

/** The level can't run on this computer at all: shown as "unsupported", never as a crash. */
export class SandboxError extends Error {
  override readonly name = 'SandboxError';
  readonly reason: UnsupportedReason | 'firewall';

  constructor(reason: UnsupportedReason | 'firewall', detail: string) {
    super(detail);
    this.reason = reason;
  }
}
