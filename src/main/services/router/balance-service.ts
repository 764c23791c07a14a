import { setTimeout as pause } from 'node:timers/promises';
import { NETWORK_RETRY_DELAYS_MS } from '../../../domain/account/router-errors.ts';
import type { BalanceSnapshot } from '../../../domain/account/router-records.ts';
import { InFlight } from '../../../shared/single-flight.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { log } from '../log/log.ts';
import { ServiceEmitter } from '../log/service-emitter.ts';
import type { RouterClient } from './router-client.ts';
import { RouterError } from './router-error.ts';

const INTERVAL = 45_000;
/** A longer timer would fire at once. */
const MAX_TIMEOUT_MS = 2 ** 31 - 1;
const NOTHING_KNOWN: BalanceSnapshot = {
  balance: null,
  router: { kind: 'online' },
  fetchedAt: null,
};

export interface BalanceServiceOptions {
  /** Of the router to ask now. */
  readonly client: () => RouterClient;
  readonly key: () => string | undefined;
  /** Ends the sign-in whose key the router refused. */
  readonly onUnauthenticated: () => Promise<void>;
  readonly log?: (line: string) => void;
  readonly intervalMs?: number;
  readonly retryDelaysMs?: readonly number[];
}

type Outcome = 'done' | 'offline';

/**
 * Keeps the credits of the signed-in user current. A router that can't be reached is tried again
 * quietly before anybody hears of it, and one that asks for patience gets it.
 */
export class BalanceService {
  readonly #options: BalanceServiceOptions;
  readonly #changes = new ServiceEmitter<BalanceSnapshot>();
  /** By router key: an answer for one key says nothing about another. */
  readonly #checks = new InFlight<Outcome>();
  #snapshot = NOTHING_KNOWN;
  #poll: NodeJS.Timeout | undefined;
  #rateLimitTimer: NodeJS.Timeout | undefined;
  #rateLimitedKey: string | undefined;
  #retrying = false;
  /** Moves when the answers and waits under way no longer count. */
  #generation = 0;

  constructor(options: BalanceServiceOptions) {
    this.#options = options;
  }

  current(): BalanceSnapshot {
    return this.#snapshot;
  }

  subscribe(listener: (snapshot: BalanceSnapshot) => void): () => void {
    return this.#changes.subscribe(listener);
  }

  start(): void {
    this.stop();
    const refresh = () => void this.#refreshUnasked();
    this.#poll = setInterval(refresh, this.#options.intervalMs ?? INTERVAL).unref();
    refresh();
  }

  stop(): void {
    clearInterval(this.#poll);
    this.#overtake();
  }

  /** Forgets what is known of the account. */
  reset(): void {
    this.#overtake();
    this.#rateLimitedKey = undefined;
    this.#publish(NOTHING_KNOWN);
  }

  /** Whatever the router does, there is a snapshot. */
  async refresh(): Promise<BalanceSnapshot> {
    const key = this.#options.key();
    if (!key || this.#retrying || this.#isRateLimited(key)) return this.#snapshot;
    this.#clearRateLimitTimer();
    const generation = this.#generation;
    const outcome = await this.#check(key);
    // Of several who waited for the same check only the first begins to retry.
    if (outcome === 'offline' && generation === this.#generation && !this.#retrying) {
      void this.#retryQuietly();
    }
    return this.#snapshot;
  }

  async #refreshUnasked(): Promise<void> {
    const generation = this.#generation;
    try {
      await this.refresh();
    } catch (error) {
      if (generation === this.#generation) this.#report('credits refresh failed', error);
    }
  }

  #check(key: string): Promise<Outcome> {
    return this.#checks.run(key, () => this.#askForCredits(key));
  }

  async #askForCredits(key: string): Promise<Outcome> {
    const generation = this.#generation;
    const overtaken = () => generation !== this.#generation || this.#options.key() !== key;
    try {
      const balance = await this.#options.client().credits(key);
      if (!overtaken()) {
        this.#publish({ balance, router: { kind: 'online' }, fetchedAt: Date.now() });
      }
      return 'done';
    } catch (error) {
      return overtaken() ? 'done' : this.#handle(error, key);
    }
  }

  async #handle(error: unknown, key: string): Promise<Outcome> {
    const failure = error instanceof RouterError ? error : null;
    switch (failure?.kind) {
      case 'offline':
        return 'offline';
      case 'unauthenticated':
        await this.#options.onUnauthenticated();
        break;
      case 'rate-limited':
        this.#beginRateLimit(key, Math.max(1, failure.retryAfterSec));
        break;
      default:
        this.#report('credits failed', error);
    }
    return 'done';
  }

  /** Only when the last try has failed too do listeners hear that the router is away. */
  async #retryQuietly(): Promise<void> {
    const generation = this.#generation;
    const overtaken = () => generation !== this.#generation;
    this.#retrying = true;
    try {
      for (const delay of this.#options.retryDelaysMs ?? NETWORK_RETRY_DELAYS_MS) {
        await pause(delay, undefined, { ref: false });
        const key = this.#options.key();
        if (overtaken() || !key) return;
        const outcome = await this.#check(key);
        if (overtaken() || outcome === 'done') return;
      }
      this.#publish({ ...this.#snapshot, router: { kind: 'offline' } });
    } catch (error) {
      if (!overtaken()) this.#report('credits refresh failed', error);
    } finally {
      if (!overtaken()) this.#retrying = false;
    }
  }

  #beginRateLimit(key: string, retryAfterSec: number): void {
    const retryAt = Date.now() + retryAfterSec * 1000;
    this.#rateLimitedKey = key;
    this.#awaitRateLimit(retryAt);
    this.#publish({ ...this.#snapshot, router: { kind: 'rate-limited', retryAfterSec, retryAt } });
  }

  /** True while the router wants no question; the next one is then on its way by itself. */
  #isRateLimited(key: string): boolean {
    const { router } = this.#snapshot;
    if (router.kind !== 'rate-limited' || key !== this.#rateLimitedKey) return false;
    if (router.retryAt <= Date.now()) return false;
    this.#awaitRateLimit(router.retryAt);
    return true;
  }

  #awaitRateLimit(retryAt: number): void {
    if (this.#rateLimitTimer) return;
    const wait = Math.min(MAX_TIMEOUT_MS, Math.max(1, retryAt - Date.now()));
    this.#rateLimitTimer = setTimeout(() => {
      this.#clearRateLimitTimer();
      void this.#refreshUnasked();
    }, wait).unref();
  }

  #clearRateLimitTimer(): void {
    clearTimeout(this.#rateLimitTimer);
    this.#rateLimitTimer = undefined;
  }

  #overtake(): void {
    this.#generation += 1;
    this.#checks.forget();
    this.#retrying = false;
    this.#clearRateLimitTimer();
  }

  #publish(snapshot: BalanceSnapshot): void {
    this.#snapshot = snapshot;
    this.#changes.emit(snapshot);
  }

  #report(what: string, error: unknown): void {
    (this.#options.log ?? log)(`${what}: ${messageOf(error)}`);
  }
}
