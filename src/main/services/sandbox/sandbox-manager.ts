/**
 * Owns the one environment in which agents work: picks its driver, starts and stops it, and tells
 * how it is. Whatever touches the driver runs one after another.
 */
import type {
  HostPermissions,
  SandboxImageState,
  SandboxState,
} from '../../../domain/sandbox/sandbox-state.ts';
import type { Isolation, TaskFolder, TaskNetwork } from '../../../domain/tasks/task-settings.ts';
import { SerialQueue } from '../../../shared/serial-queue.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { ServiceEmitter } from '../log/service-emitter.ts';
import type { DriverFactory } from './driver-factories.ts';
import {
  type FallbackWarning,
  fallbackLevel,
  fallbackWarning,
  IsolationLevelError,
} from './isolation-levels.ts';
import {
  type DriverCapabilities,
  type HostServiceRoute,
  type NetworkSetup,
  type PreflightResult,
  type ProxyRoute,
  type SandboxDriver,
  SandboxError,
  type SandboxLimits,
  type ServiceRoute,
} from './sandbox-driver.ts';

const MESSAGE_MAX = 300;

export interface SandboxManagerOptions {
  readonly os: NodeJS.Platform;
  /** The first that serves a level on this system is the one that counts. */
  readonly factories: readonly DriverFactory[];
  /** Asks the user whether the process sandbox may stand in for the virtual machine. */
  readonly confirmFallback: (detail: string, warning?: FallbackWarning) => Promise<boolean>;
  /** Read at every use, like the router's address. */
  readonly limits: () => SandboxLimits;
  readonly routerOrigin: () => string;
  readonly log: (line: string) => void;
}

/** The services of this computer that an environment may use; what doesn't run stays out. */
export interface EnvironmentServices {
  readonly proxy?: (ProxyRoute & HostServiceRoute) | null;
  readonly relay?: HostServiceRoute | null;
  readonly hostBridge?: HostServiceRoute | null;
}

export interface StartedEnvironment {
  readonly driver: SandboxDriver;
  readonly network: NetworkSetup;
}

interface HeldDriver {
  readonly driver: SandboxDriver;
  /** The one that was asked for, also when another one stands in. */
  readonly level: Isolation;
  /** Tells the user that another level stands in. */
  readonly fallback: SandboxState | null;
}

export class SandboxManager {
  readonly #options: SandboxManagerOptions;
  readonly #changes = new ServiceEmitter<SandboxState>();
  readonly #lifecycle = new SerialQueue<'environment'>();
  #state: SandboxState = { kind: 'idle' };
  #shownAt = 0;
  #image: SandboxImageState | null = null;
  #held: HeldDriver | null = null;
  /** A stop of the held driver runs or has failed: nothing else may be done with it before. */
  #stopPending = false;

  constructor(options: SandboxManagerOptions) {
    this.#options = options;
  }

  current(): SandboxState {
    const state = runningOn(this.#state, this.#shownAt);
    return this.#image ? { ...state, image: this.#image } : state;
  }

  setImageState(image: SandboxImageState): void {
    this.#image = image;
    this.#changes.emit(this.current());
  }

  /** Gives the function that ends the subscription. */
  subscribe(listener: (state: SandboxState) => void): () => void {
    return this.#changes.subscribe(listener);
  }

  active(): HeldDriver | null {
    return this.#held;
  }

  /** Whether the level, or one that may stand in for it, exists on this system. */
  supports(level: Isolation): boolean {
    const fallback = fallbackLevel(level, this.#options.os);
    return Boolean(this.#factoryOf(level) ?? (fallback && this.#factoryOf(fallback)));
  }

  /** Fails when this computer can have neither the level nor one that may stand in for it. */
  async assertAvailable(level: Isolation): Promise<void> {
    this.#assertSupported(level);
    await this.#choose(level);
  }

  async availableLevels(): Promise<Readonly<Record<Isolation, PreflightResult>>> {
    const [vm, process, none] = await Promise.all([
      this.#probe('vm'),
      this.#probe('process'),
      this.#probe('none'),
    ]);
    return { vm: vm.preflight, process: process.preflight, none: none.preflight };
  }

  /** Brings the environment of the level up, or gives the running one new folders and services. */
  async ensure(
    level: Isolation,
    folders: readonly TaskFolder[],
    policy: TaskNetwork,
    services: EnvironmentServices,
  ): Promise<StartedEnvironment> {
    this.#assertSupported(level);
    return this.#inTurn(async () => {
      try {
        if (this.#stopPending || this.#held?.level !== level) await this.#release();
        const { driver } = this.#held ?? (await this.#prepare(level, policy));
        const network = {
          policy,
          routerOrigin: this.#options.routerOrigin(),
          ...(await routes(services, driver.capabilities)),
        };
        await this.#start(driver, folders, network);
        return { driver, network };
      } catch (error) {
        await this.#fail(error);
        throw error;
      }
    });
  }

  /** Ends the environment; the next task starts it again. */
  stop(): Promise<void> {
    return this.#inTurn(async () => {
      await this.#release();
      this.#show({ kind: 'idle' });
    });
  }

  /** Builds the environment anew, or for the first time. Never fails: the state tells. */
  recreate(): Promise<void> {
    return this.#inTurn(async () => {
      try {
        if (this.#stopPending) await this.#stopDriver();
        if (this.#held) {
          this.#show({ kind: 'preparing', stage: 'import', progress: 0 });
          await this.#held.driver.recreate(this.#options.limits());
        } else {
          await this.#prepare(this.#options.os === 'win32' ? 'vm' : 'process');
        }
        this.#show(this.#held?.fallback ?? { kind: 'idle' });
      } catch (error) {
        this.#options.log(`sandbox: recreate failed: ${messageOf(error)}`);
        if (!this.#stopPending) await this.#fail(error);
      }
    });
  }

  /** The user has seen to what failed: the next task tries again. */
  reset(): void {
    if (!this.#held) this.#show({ kind: 'idle' });
  }

  refreshHealth(): Promise<SandboxState> {
    return this.#inTurn(async () => {
      if (this.#held && !this.#stopPending) this.#show(await this.#held.driver.health());
      return this.current();
    });
  }

  /** What is known of the desktop's permissions when the desktop itself can't tell. */
  hostPermissions(): HostPermissions {
    const permission = this.#options.os === 'win32' ? 'not-applicable' : 'missing';
    return { screenRecording: permission, accessibility: permission };
  }

  #inTurn<T>(work: () => Promise<T>): Promise<T> {
    return this.#lifecycle.run('environment', work);
  }

  #show(state: SandboxState): void {
    this.#state = state;
    this.#shownAt = Date.now();
    this.#changes.emit(this.current());
  }

  /** Without a `policy` nobody is asked: no task waits for the environment. */
  async #prepare(level: Isolation, policy?: TaskNetwork): Promise<HeldDriver> {
    const { log, limits } = this.#options;
    log(`sandbox: resolving driver for ${level}`);
    const held = await this.#resolve(level, policy);
    this.#held = held;
    const { driver, fallback } = held;
    log(`sandbox: driver ${driver.capabilities.id}${fallback ? ' (fallback)' : ''}, preparing`);
    await driver.prepare(limits(), (stage, fraction) =>
      this.#show({ kind: 'preparing', stage, progress: Math.round(fraction * 100) }),
    );
    return held;
  }

  async #resolve(level: Isolation, policy?: TaskNetwork): Promise<HeldDriver> {
    const { driver, missing } = await this.#choose(level);
    if (!missing) return { driver, level, fallback: null };
    const { reason, message } = missing;
    const warning = fallbackWarning(driver.capabilities, policy);
    if (policy && !(await this.#options.confirmFallback(message, warning))) {
      throw new SandboxError(reason, 'sandbox-start-unconfirmed');
    }
    const fallback: SandboxState = {
      kind: 'unsupported',
      reason,
      fallback: true,
      ...(warning && { warning }),
    };
    this.#show(fallback);
    return { driver, level, fallback };
  }

  /** `missing` tells why the level itself can't be had, when the driver serves another one. */
  async #choose(
    level: Isolation,
  ): Promise<{ readonly driver: SandboxDriver; readonly missing: SandboxError | null }> {
    const { driver, preflight } = await this.#probe(level);
    if (driver) return { driver, missing: null };
    const missing = new SandboxError(preflight.reason ?? 'unknown', preflight.detail);
    const standIn = fallbackLevel(level, this.#options.os);
    const other = standIn && (await this.#probe(standIn)).driver;
    if (!other) throw missing;
    return { driver: other, missing };
  }

  #assertSupported(level: Isolation): void {
    if (!this.supports(level)) throw new IsolationLevelError(level, this.#options.os);
  }

  /** A new driver for the level when it can run on this computer, and why not otherwise. */
  async #probe(
    level: Isolation,
  ): Promise<{ readonly driver?: SandboxDriver; readonly preflight: PreflightResult }> {
    const { os } = this.#options;
    const driver = this.#factoryOf(level)?.create();
    if (!driver) {
      const detail = `isolation level ${level} is unavailable on ${os}`;
      return { preflight: { ok: false, reason: 'tool-missing', detail } };
    }
    const preflight = await driver.preflight();
    return preflight.ok ? { driver, preflight } : { preflight };
  }

  #factoryOf(level: Isolation): DriverFactory | undefined {
    const { factories, os } = this.#options;
    return factories.find(factory => factory.level === level && factory.platform.includes(os));
  }

  async #start(
    driver: SandboxDriver,
    folders: readonly TaskFolder[],
    network: NetworkSetup,
  ): Promise<void> {
    const { log, limits } = this.#options;
    this.#show({ kind: 'preparing', stage: 'start', progress: 90 });
    log(`sandbox: starting with ${folders.length} mount(s)`);
    const mounts = folders.map(({ path, mode }) => ({ hostPath: path, guestPath: '', mode }));
    await driver.start(mounts, network, limits());
    log('sandbox: started');
    this.#show(await driver.health());
  }

  async #fail(error: unknown): Promise<void> {
    if (error instanceof SandboxError) {
      this.#show({ kind: 'unsupported', reason: error.reason, fallback: false });
    } else {
      this.#showCrash(error);
    }
    try {
      await this.#release();
    } catch (failure) {
      this.#options.log(`sandbox: cleanup after failure: ${messageOf(failure)}`);
    }
  }

  #showCrash(error: unknown): void {
    this.#show({ kind: 'crashed', message: messageOf(error).slice(0, MESSAGE_MAX) });
  }

  async #release(): Promise<void> {
    await this.#stopDriver();
    this.#held = null;
  }

  async #stopDriver(): Promise<void> {
    if (!this.#held) return;
    this.#stopPending = true;
    try {
      await this.#held.driver.stop();
    } catch (error) {
      this.#showCrash(error);
      throw error;
    }
    this.#stopPending = false;
  }
}

/** Nobody tells each second how long it has run. */
function runningOn(state: SandboxState, shownAt: number): SandboxState {
  if (state.kind !== 'ready') return state;
  const since = Math.trunc((Date.now() - shownAt) / 1000);
  return since > 0 ? { ...state, uptimeSec: state.uptimeSec + since } : state;
}

/** Nothing but the way to each service: what else its endpoint holds is not the driver's. */
async function routes(
  { proxy, relay, hostBridge }: EnvironmentServices,
  { id }: DriverCapabilities,
): Promise<Partial<NetworkSetup>> {
  const routeTo = async (service: HostServiceRoute): Promise<ServiceRoute> => {
    const { host, port } = (id === 'wsl' && (await service.gateway?.())) || service;
    return { host, port };
  };
  return {
    ...(proxy && { proxy: { ...(await routeTo(proxy)), token: proxy.token } }),
    ...(relay && { relay: await routeTo(relay) }),
    ...(hostBridge && { hostBridge: await routeTo(hostBridge) }),
  };
}
