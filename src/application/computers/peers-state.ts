/** What a window knows of the account's other computers. */
import type { PeerFeed, PeerOutcome, PeerView } from '../../domain/computers/peer-views.ts';
import {
  OFF_REMOTE_CONTROL,
  type PeerPick,
  type RemoteControlEvent,
  type RemoteControlState,
} from '../../domain/computers/remote-control.ts';
import { applyRecordChanges, withEntry } from '../app/record-changes.ts';

export interface PeerChat {
  readonly deviceId: string;
  readonly chatId: string;
}

interface PeerLink {
  readonly connected: boolean;
  /** The code of what has broken it. */
  readonly error?: string;
}

/** What is kept by device or request stands under its id; what is kept by chat, under `peerFeedKey`. */
export interface PeersState {
  readonly state: RemoteControlState;
  /** The device whose screens are shown in place of this computer's. */
  readonly selected: string | null;
  /** The chat shown in the view "peer". */
  readonly active: PeerChat | null;
  readonly views: Readonly<Record<string, PeerView>>;
  readonly feeds: Readonly<Record<string, PeerFeed>>;
  /** The code of what the last reading of a feed failed with. */
  readonly feedErrors: Readonly<Record<string, string>>;
  /** Changes that were sent and are not known to be done. */
  readonly outcomes: Readonly<Record<string, PeerOutcome>>;
  /** What driven computers ask to have chosen; the first is shown. */
  readonly picks: readonly PeerPick[];
  /** Of the applications that are driven from here. */
  readonly links: Readonly<Record<string, PeerLink>>;
}

export const INITIAL_PEERS = Object.freeze<PeersState>({
  state: OFF_REMOTE_CONTROL,
  selected: null,
  active: null,
  views: {},
  feeds: {},
  feedErrors: {},
  outcomes: {},
  picks: [],
  links: {},
});

export function peerFeedKey(deviceId: string, chatId: string): string {
  return `${deviceId}:${chatId}`;
}

export function afterPeerEvent(event: RemoteControlEvent, peers: PeersState): PeersState {
  switch (event.type) {
    case 'state':
      return withState(peers, event.state);
    case 'view':
      return { ...peers, views: withEntry(peers.views, event.view.deviceId, event.view) };
    case 'feed': {
      const key = peerFeedKey(event.feed.deviceId, event.feed.chatId);
      return {
        ...peers,
        feeds: withEntry(peers.feeds, key, event.feed),
        feedErrors: withEntry(peers.feedErrors, key, null),
      };
    }
    case 'feed-error': {
      const key = peerFeedKey(event.deviceId, event.chatId);
      return { ...peers, feedErrors: withEntry(peers.feedErrors, key, event.error) };
    }
    case 'message':
      return withMessage(peers, event);
    case 'outcome':
      return { ...peers, outcomes: withOutcome(peers.outcomes, event.outcome) };
    case 'pick':
      return { ...peers, picks: [...withoutPick(peers, event.pick.id), event.pick] };
    case 'pick-closed':
      return { ...peers, picks: withoutPick(peers, event.id) };
    case 'port-link': {
      const { deviceId, connected, error } = event;
      const link = { connected, ...(error !== undefined && { error }) };
      return { ...peers, links: withEntry(peers.links, deviceId, link) };
    }
    case 'port':
    case 'port-resync':
      return peers;
  }
}

export function withOutcome(
  outcomes: PeersState['outcomes'],
  outcome: PeerOutcome,
): PeersState['outcomes'] {
  return withEntry(outcomes, outcome.requestId, outcome.state === 'done' ? null : outcome);
}

export function withoutPick({ picks }: PeersState, id: string): PeersState['picks'] {
  return picks.filter(pick => pick.id !== id);
}

/** A computer that is gone, or can't be reached any more, is left. */
function withState(peers: PeersState, state: RemoteControlState): PeersState {
  const isShown =
    state.status === 'active' && state.devices.some(device => device.id === peers.selected);
  return isShown ? { ...peers, state } : { ...peers, state, selected: null, active: null };
}

/** One of a feed that was never read says too little to be kept. */
function withMessage(
  peers: PeersState,
  { deviceId, chatId, message }: Extract<RemoteControlEvent, { readonly type: 'message' }>,
): PeersState {
  const key = peerFeedKey(deviceId, chatId);
  const feed = peers.feeds[key];
  if (!feed) return peers;
  const messages = applyRecordChanges(feed.messages, [[message.id, message]]);
  return { ...peers, feeds: withEntry(peers.feeds, key, { ...feed, messages }) };
}
