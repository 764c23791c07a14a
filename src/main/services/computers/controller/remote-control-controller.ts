/**
 * This computer as the one that drives others: it keeps what is known of them, and sends them what the
 * user wants done there.
 */
import type { DeferredMessage } from '../../../../domain/computers/deferred-message.ts';
import {
  type PeerSessionInfo,
  parseSessionInfo,
} from '../../../../domain/computers/peer-session-info.ts';
import type { PeerOutcome, PeerView } from '../../../../domain/computers/peer-views.ts';
import type { ControllerOptions } from './controller-options.ts';
import { PeerChanges } from './peer-changes.ts';
import { PeerClaims } from './peer-claims.ts';
import { PeerFeeds } from './peer-feeds.ts';
import { PeerFiles } from './peer-files.ts';
import { PeerOutcomes } from './peer-outcomes.ts';
import { PeerSessions } from './peer-sessions.ts';
import { PeerViews } from './peer-views.ts';
import { PortCalls } from './port-calls.ts';
import { PortLinks } from './port-links.ts';

export class RemoteControlController {
  readonly changes: PeerChanges;
  readonly feeds: PeerFeeds;
  readonly files: PeerFiles;
  readonly outcomes: PeerOutcomes;
  readonly portCalls: PortCalls;
  readonly portLinks: PortLinks;
  readonly views: PeerViews;
  readonly #claims = new PeerClaims();
  readonly #options: ControllerOptions;
  readonly #sessions: PeerSessions;

  constructor(options: ControllerOptions) {
    this.#options = options;
    const { emit, connected, shell } = options;
    const claims = this.#claims;
    const sessions = new PeerSessions(options, {
      opened: deviceId => this.views.resume(deviceId),
      event: (deviceId, value) => {
        if (!this.portLinks.take(deviceId, value)) this.views.take(deviceId, value);
      },
      request: (...request) => this.portCalls.serve(...request),
      closed: (deviceId, reason) => {
        this.feeds.drop(deviceId);
        this.portLinks.broken(deviceId, reason);
      },
    });
    const outcomes = new PeerOutcomes(claims, emit);
    const isWatched = (deviceId: string, chatId: string) => this.views.isWatched(deviceId, chatId);
    this.#sessions = sessions;
    this.outcomes = outcomes;
    this.feeds = new PeerFeeds({ sessions, claims, emit, isWatched });
    this.views = new PeerViews({
      sessions,
      claims,
      outcomes,
      feeds: this.feeds,
      emit,
      // It stopped telling its events when the right was taken.
      drivableAgain: deviceId => this.portLinks.reconnect(deviceId),
    });
    this.changes = new PeerChanges(sessions, claims, outcomes);
    this.files = new PeerFiles(sessions);
    this.portCalls = new PortCalls({ sessions, claims, outcomes, shell });
    this.portLinks = new PortLinks({ sessions, outcomes, emit, connected });
  }

  /** `refreshCatalog`: the other computer first asks for its models anew. */
  async sessionInfo(
    deviceId: string,
    chatId: string,
    refreshCatalog: boolean,
  ): Promise<PeerSessionInfo> {
    const session = await this.#sessions.session(deviceId);
    const fields = { chat_id: chatId, ...(refreshCatalog && { refresh_catalog: true }) };
    return parseSessionInfo(
      await session.request('session.read', fields),
      this.#options.readSettings,
    );
  }

  view(deviceId: string): PeerView | null {
    return this.views.view(deviceId);
  }

  sendDeferred(message: DeferredMessage, beforeDispatch: () => boolean): Promise<PeerOutcome> {
    return this.changes.sendDeferred(message, beforeDispatch);
  }

  recoverDeferred(message: DeferredMessage): Promise<void> {
    return this.changes.recoverDeferred(message);
  }

  /** False for a frame of a channel that was not opened from here. */
  frame(deviceId: string, channelId: string, frame: Uint8Array): boolean {
    return this.#sessions.frame(deviceId, channelId, frame);
  }

  undeliverable(deviceId: string, channelId: string): void {
    this.#sessions.undeliverable(deviceId, channelId);
  }

  /** The computer can't be reached any more; no device: none can. What is known of it stays. */
  closePeer(deviceId?: string): void {
    this.#sessions.closePeer(deviceId);
  }

  /** The relay can be reached again. */
  reconnect(): void {
    this.views.reopen();
    this.portLinks.reconnect();
  }

  reconnectPeer(deviceId: string): void {
    this.views.reopen(deviceId);
    this.portLinks.reconnect(deviceId);
  }

  /** The computer is none that may be driven any more: what runs for it ends, without a word. */
  forget(deviceId: string): void {
    this.#claims.forget(deviceId);
    this.portLinks.forget(deviceId);
    this.views.forget(deviceId);
    this.outcomes.forget(deviceId);
    this.#sessions.closePeer(deviceId);
  }

  close(): void {
    this.#claims.close();
    this.portLinks.close();
    this.views.close();
    this.#sessions.close();
  }
}
