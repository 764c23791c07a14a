/**
 * Follows what the applications of other computers tell their own windows. A link lasts as long as
 * somebody here follows it, and is made anew whenever it breaks.
 */
import { hostPortEventSchema } from '../../../../domain/computers/peer-views.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { backoffMs } from '../../../../shared/backoff.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { ControllerOptions } from './controller-options.ts';
import type { PeerOutcomes } from './peer-outcomes.ts';
import { failureCode } from './peer-session.ts';
import type { PeerSessions } from './peer-sessions.ts';

/** A channel without traffic closes after ten minutes. */
const KEEPALIVE_MS = 4 * 60_000;
const RETRY_MS = 1500;
const RETRY_MAX_MS = 30_000;

/** These wait for the computer or the relay to come back. */
const ABSENCES: ReadonlySet<string> = new Set(['offline', 'closed']);

interface Link {
  /** By name, so that one who asks again after a break counts once. */
  readonly followers: Set<string>;
  readonly keepalive: NodeJS.Timeout;
  retry: NodeJS.Timeout | undefined;
  /** Since the link last worked. */
  failures: number;
}

export interface PortLinksOptions extends Pick<ControllerOptions, 'emit' | 'connected'> {
  readonly sessions: PeerSessions;
  readonly outcomes: PeerOutcomes;
}

export class PortLinks {
  readonly #options: PortLinksOptions;
  readonly #links = new Map<string, Link>();
  #isClosed = false;

  constructor(options: PortLinksOptions) {
    this.#options = options;
  }

  /** Fails when the first attempt does; others follow all the same. */
  follow(deviceId: string, follower: string): Promise<void> {
    if (this.#isClosed) return Promise.reject(new RemoteError('remote-control-channel-closed'));
    const link = this.#links.get(deviceId) ?? this.#newLink(deviceId);
    link.followers.add(follower);
    return this.#connect(deviceId, link);
  }

  unfollow(deviceId: string, follower: string): void {
    const link = this.#links.get(deviceId);
    if (!link?.followers.delete(follower) || link.followers.size > 0) return;
    this.forget(deviceId);
    this.#ask(deviceId, 'port.events', { on: false });
  }

  /** The follower is gone without a word. */
  dropFollower(follower: string): void {
    for (const deviceId of [...this.#links.keys()]) this.unfollow(deviceId, follower);
  }

  /** The computer can be reached again; no device: all of them may be. */
  reconnect(deviceId?: string): void {
    for (const [id, link] of this.#links) {
      if (deviceId !== undefined && deviceId !== id) continue;
      clearTimeout(link.retry);
      link.retry = undefined;
      this.#retry(id, link, 0);
    }
  }

  /** The channel to the computer has closed. */
  broken(deviceId: string, reason: string): void {
    const link = this.#links.get(deviceId);
    if (!link) return;
    this.#tellBroken(deviceId, new RemoteError(`remote-control-channel-${reason}`));
    if (!ABSENCES.has(reason)) this.#retryLater(deviceId, link);
  }

  /** Takes an event if it is one of ports, and passes it on to those who follow. */
  take(deviceId: string, value: unknown): boolean {
    if (!isRecord(value) || (value.type !== 'port' && value.type !== 'port-resync')) return false;
    if (!this.#links.has(deviceId)) return true;
    const { emit } = this.#options;
    if (value.type === 'port-resync') {
      emit({ type: 'port-resync', deviceId });
      return true;
    }
    const told = hostPortEventSchema.safeParse(value).data;
    if (told) emit({ type: 'port', deviceId, event: told.event });
    return true;
  }

  forget(deviceId: string): void {
    const link = this.#links.get(deviceId);
    clearInterval(link?.keepalive);
    clearTimeout(link?.retry);
    this.#links.delete(deviceId);
  }

  close(): void {
    this.#isClosed = true;
    for (const deviceId of [...this.#links.keys()]) this.forget(deviceId);
  }

  #newLink(deviceId: string): Link {
    const keepalive = setInterval(() => this.#ask(deviceId, 'host.info', {}), KEEPALIVE_MS).unref();
    const link: Link = { followers: new Set(), keepalive, retry: undefined, failures: 0 };
    this.#links.set(deviceId, link);
    return link;
  }

  async #connect(deviceId: string, link: Link): Promise<void> {
    const isCurrent = () => this.#links.get(deviceId) === link;
    const { sessions, outcomes, emit } = this.#options;
    try {
      const session = await sessions.session(deviceId);
      if (!isCurrent()) return;
      await session.request('port.events', { on: true });
      if (!isCurrent()) return;
      link.failures = 0;
      void outcomes.reconcile(deviceId, session);
      emit({ type: 'port-link', deviceId, connected: true });
    } catch (error) {
      if (!isCurrent()) return;
      this.#tellBroken(deviceId, error);
      this.#retryLater(deviceId, link);
      throw error;
    }
  }

  #tellBroken(deviceId: string, error: unknown): void {
    const { emit } = this.#options;
    emit({ type: 'port-link', deviceId, connected: false, error: failureCode(error) });
  }

  #retryLater(deviceId: string, link: Link): void {
    if (link.retry || !this.#options.connected()) return;
    const delay = backoffMs(link.failures, RETRY_MS, RETRY_MAX_MS);
    link.failures += 1;
    this.#retry(deviceId, link, delay);
  }

  #retry(deviceId: string, link: Link, delay: number): void {
    if (!this.#options.connected()) return;
    link.retry = setTimeout(() => {
      link.retry = undefined;
      this.#connect(deviceId, link).then(
        () => {
          const isCurrent = this.#links.get(deviceId) === link;
          // What was told while the link was broken is lost.
          if (isCurrent) this.#options.emit({ type: 'port-resync', deviceId });
        },
        () => {
          // Told already, and tried again later.
        },
      );
    }, delay).unref();
  }

  /** Over an open channel only; nobody waits for the answer. */
  #ask(deviceId: string, method: 'port.events' | 'host.info', parameters: object): void {
    const session = this.#options.sessions.current(deviceId);
    session?.request(method, parameters).catch(() => {});
  }
}
