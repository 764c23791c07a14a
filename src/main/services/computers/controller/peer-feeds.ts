/** Reads the messages of chats on other computers, anew whenever what was pushed may have holes. */
import { peerFeedSchema } from '../../../../domain/computers/peer-message-schema.ts';
import type { PeerFeed } from '../../../../domain/computers/peer-views.ts';
import { log } from '../../log/log.ts';
import type { ControllerOptions } from './controller-options.ts';
import type { PeerClaims } from './peer-claims.ts';
import { failureCode } from './peer-session.ts';
import type { PeerSessions } from './peer-sessions.ts';

const FEED_TIMEOUT_MS = 120_000;

interface FeedLoad {
  readonly deviceId: string;
  readonly done: Promise<void>;
  /** Somebody asked while it ran: what it reads may be out of date by now. */
  isWantedAgain: boolean;
}

export interface PeerFeedsOptions {
  readonly sessions: PeerSessions;
  readonly claims: PeerClaims;
  readonly emit: ControllerOptions['emit'];
  /** Whether the chat is the one that is followed on that computer. */
  readonly isWatched: (deviceId: string, chatId: string) => boolean;
}

export class PeerFeeds {
  readonly #options: PeerFeedsOptions;
  readonly #loads = new Map<string, FeedLoad>();

  constructor(options: PeerFeedsOptions) {
    this.#options = options;
  }

  async read(deviceId: string, chatId: string): Promise<PeerFeed> {
    const session = await this.#options.sessions.session(deviceId);
    const parameters = { chat_id: chatId };
    const feed = await session.ask('chat.messages', parameters, peerFeedSchema, FEED_TIMEOUT_MS);
    return { deviceId, chatId, ...feed };
  }

  /** Tells the windows the feed. However many ask while it is read, it is read once more. */
  load(deviceId: string, chatId: string): Promise<void> {
    const key = `${deviceId}:${chatId}`;
    const running = this.#loads.get(key);
    if (running) {
      running.isWantedAgain = true;
      return running.done;
    }
    const { promise, resolve } = Promise.withResolvers<void>();
    const load: FeedLoad = { deviceId, done: promise, isWantedAgain: false };
    this.#loads.set(key, load);
    const claim = this.#options.claims.claim(deviceId);
    const isCurrent = () => claim.isCurrent() && this.#loads.get(key) === load;
    void this.#run(load, chatId, isCurrent).finally(() => {
      if (this.#loads.get(key) === load) this.#loads.delete(key);
      resolve();
    });
    return promise;
  }

  /** What is still read for the computer counts no longer. */
  drop(deviceId: string): void {
    for (const [key, load] of this.#loads) if (load.deviceId === deviceId) this.#loads.delete(key);
  }

  async #run(load: FeedLoad, chatId: string, isCurrent: () => boolean): Promise<void> {
    const { emit, isWatched } = this.#options;
    const { deviceId } = load;
    const isQueued = () => isCurrent() && load.isWantedAgain && isWatched(deviceId, chatId);
    do {
      load.isWantedAgain = false;
      try {
        const feed = await this.read(deviceId, chatId);
        if (isCurrent()) emit({ type: 'feed', feed });
      } catch (cause) {
        if (!isCurrent()) return;
        const error = failureCode(cause);
        log(`remote-control: feed of ${chatId} unavailable: ${error}`);
        if (!isQueued()) emit({ type: 'feed-error', deviceId, chatId, error });
      }
    } while (isQueued());
  }
}
