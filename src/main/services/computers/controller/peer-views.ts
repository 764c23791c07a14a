/**
 * What is known of each driven computer. One of its chats can be followed: its messages come unasked,
 * and after every break its view, its subscription and its feed are made anew.
 */
import {
  type HostEvent,
  hostEventSchema,
  hostInfoSchema,
  type PeerChat,
  type PeerView,
  peerChatsSchema,
  peerDecisionsSchema,
} from '../../../../domain/computers/peer-views.ts';
import { log } from '../../log/log.ts';
import type { ControllerOptions } from './controller-options.ts';
import { claimWhile, type PeerClaim, type PeerClaims } from './peer-claims.ts';
import type { PeerFeeds } from './peer-feeds.ts';
import type { PeerOutcomes } from './peer-outcomes.ts';
import { failureCode, type PeerSession } from './peer-session.ts';
import type { PeerSessions } from './peer-sessions.ts';

/** An earlier version refuses a field that it doesn't know. */
const CHAT_LIST_REQUESTS = [
  { include_servers: true, title_labels: true },
  { include_servers: true },
  {},
];

interface Opening {
  /** Null: only the lists are wanted. */
  readonly chatId: string | null;
  isReading: boolean;
}

export interface PeerViewsOptions {
  readonly sessions: PeerSessions;
  readonly claims: PeerClaims;
  readonly outcomes: PeerOutcomes;
  readonly feeds: PeerFeeds;
  readonly emit: ControllerOptions['emit'];
  /** A computer that could only be watched may be driven again. */
  readonly drivableAgain: (deviceId: string) => void;
}

export class PeerViews {
  readonly #options: PeerViewsOptions;
  readonly #views = new Map<string, PeerView>();
  /** The newest of each computer: one computer's doesn't end that of another. */
  readonly #openings = new Map<string, Opening>();

  constructor(options: PeerViewsOptions) {
    this.#options = options;
  }

  view(deviceId: string): PeerView | null {
    return this.#views.get(deviceId) ?? null;
  }

  isWatched(deviceId: string, chatId: string): boolean {
    return this.#openings.get(deviceId)?.chatId === chatId;
  }

  /** Reads the computer's lists and follows the chat. A failure stands in the view. */
  async open(deviceId: string, chatId: string | null): Promise<PeerView> {
    const opening: Opening = { chatId, isReading: true };
    const owner = this.#options.claims.claim(deviceId);
    if (owner.isCurrent()) this.#openings.set(deviceId, opening);
    const claim = claimWhile(() => owner.isCurrent() && this.#openings.get(deviceId) === opening);
    try {
      return await this.#readTwice(deviceId, chatId, claim);
    } catch (error) {
      const view = { ...(this.view(deviceId) ?? unread(deviceId)), error: failureCode(error) };
      if (claim.isCurrent()) this.#set(view);
      return view;
    } finally {
      opening.isReading = false;
    }
  }

  /** Reads the lists again and goes on following what is followed. */
  refresh(deviceId: string): void {
    void this.open(deviceId, this.#openings.get(deviceId)?.chatId ?? null);
  }

  /** Opens again what was open on that computer; no device: on all of them. */
  reopen(deviceId?: string): void {
    for (const [id, { chatId }] of [...this.#openings]) {
      if (deviceId === undefined || deviceId === id) void this.open(id, chatId);
    }
  }

  /** Another request has made a new channel, over which nothing is followed yet. */
  resume(deviceId: string): void {
    if (!this.#openings.get(deviceId)?.isReading) this.reopen(deviceId);
  }

  take(deviceId: string, value: unknown): void {
    const event = hostEventSchema.safeParse(value);
    if (event.success) this.#apply(deviceId, event.data);
    else log('remote-control: peer event ignored');
  }

  forget(deviceId: string): void {
    this.#openings.delete(deviceId);
    this.#views.delete(deviceId);
  }

  close(): void {
    this.#openings.clear();
  }

  /** A channel may turn out to be closed only when it is used: then a new one is tried. */
  async #readTwice(deviceId: string, chatId: string | null, claim: PeerClaim): Promise<PeerView> {
    try {
      return await this.#read(deviceId, chatId, claim);
    } catch (error) {
      if (failureCode(error) !== 'remote-control-channel-closed' || !claim.isCurrent()) throw error;
      return this.#read(deviceId, chatId, claim);
    }
  }

  async #read(deviceId: string, chatId: string | null, claim: PeerClaim): Promise<PeerView> {
    const { sessions, feeds, outcomes, drivableAgain } = this.#options;
    claim.assert();
    const session = await sessions.session(deviceId);
    claim.assert();
    const [info, chats, { open }] = await Promise.all([
      session.ask('host.info', {}, hostInfoSchema),
      listChats(session),
      session.ask('decisions.list', {}, peerDecisionsSchema),
    ]);
    claim.assert();
    await session.request('subscribe', { chat_id: chatId });
    claim.assert();
    const view: PeerView = {
      deviceId,
      chats,
      decisions: open,
      snapshotAt: Date.now(),
      level: info.level,
      desktopActions: info.desktop_actions,
      ...(info.approval_code && { approvalCode: true }),
      error: null,
    };
    const wasWatched = this.view(deviceId)?.level === 'view';
    this.#set(view);
    if (wasWatched && view.level === 'drive') drivableAgain(deviceId);
    if (chatId !== null) void feeds.load(deviceId, chatId);
    void outcomes.reconcile(deviceId, session);
    return view;
  }

  #apply(deviceId: string, event: HostEvent): void {
    const { emit, feeds } = this.#options;
    const view = this.view(deviceId);
    switch (event.type) {
      case 'chats':
        if (view) this.#set({ ...view, chats: event.chats, snapshotAt: Date.now(), error: null });
        break;
      case 'decisions':
        if (view) this.#set({ ...view, decisions: event.open, snapshotAt: Date.now() });
        break;
      case 'message':
        emit({ type: 'message', deviceId, chatId: event.chat_id, message: event.message });
        break;
      case 'stale':
        if (this.isWatched(deviceId, event.chat_id)) void feeds.load(deviceId, event.chat_id);
    }
  }

  #set(view: PeerView): void {
    this.#views.set(view.deviceId, view);
    this.#options.emit({ type: 'view', view });
  }
}

function unread(deviceId: string): PeerView {
  return {
    deviceId,
    chats: [],
    decisions: [],
    snapshotAt: null,
    level: null,
    desktopActions: false,
    error: null,
  };
}

async function listChats(
  session: PeerSession,
  requests: readonly object[] = CHAT_LIST_REQUESTS,
): Promise<readonly PeerChat[]> {
  const [request, ...plainer] = requests;
  try {
    return (await session.ask('chats.list', request, peerChatsSchema)).chats;
  } catch (error) {
    if (plainer.length === 0 || failureCode(error) !== 'invalid') throw error;
    return listChats(session, plainer);
  }
}
