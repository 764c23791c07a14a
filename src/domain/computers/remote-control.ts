/** What the windows know of remote control: this computer as a host, and the account's others. */
import type { DeferredMessage } from './deferred-message.ts';
import type { DevicePlatform, Presence } from './devices.ts';
import type { PeerEvent } from './peer-views.ts';
import { DEFAULT_REMOTE_CONTROL_POLICY, type RemoteControlPolicy } from './policy.ts';

/** One device of the account. */
export interface RemoteDevice {
  readonly id: string;
  readonly name: string;
  readonly platform: DevicePlatform;
  readonly presence: Presence;
  /** When it was last heard of, in milliseconds since the epoch; null: never. */
  readonly presenceAt: number | null;
  readonly addedAt: number;
  /** Whether it lets others drive it. */
  readonly hosting: boolean;
  /** This very device. */
  readonly self: boolean;
}

export interface RemoteControlState {
  readonly status: 'off' | 'connecting' | 'active' | 'error';
  /** The account's other devices may drive this computer. */
  readonly hosting: boolean;
  /** This computer on the account's list; null until it is registered. */
  readonly device: Pick<RemoteDevice, 'id' | 'name' | 'platform'> | null;
  readonly policy: RemoteControlPolicy;
  readonly devices: readonly RemoteDevice[];
  /** Whether others can be reached right now. */
  readonly connected: boolean;
  /** The devices that watch or drive this computer now. */
  readonly controllers: readonly string[];
  /** The code of what put remote control into "error". */
  readonly error: string | null;
  /** Where the account's devices are managed. Absent, as what follows, while it is off. */
  readonly manageUrl?: string | null;
  /** Messages for computers that are away, the oldest first. */
  readonly deferred?: readonly DeferredMessage[];
  /** The ids of those that are on their way now. */
  readonly deferredSending?: readonly string[];
  /** The ids of those that may have arrived: only the other computer can tell. */
  readonly deferredChecking?: readonly string[];
}

export const OFF_REMOTE_CONTROL: RemoteControlState = Object.freeze({
  status: 'off',
  hosting: false,
  device: null,
  policy: DEFAULT_REMOTE_CONTROL_POLICY,
  devices: Object.freeze([]),
  connected: false,
  controllers: Object.freeze([]),
  error: null,
});

/** The first version that starts a chat in one step. */
export const CHAT_START_MIN_HOST = 'v0.1.075';

/** Files or folders of a driven computer, which the user chooses here for its application. */
export interface PeerPick {
  readonly id: string;
  readonly deviceId: string;
  /** The name of that computer. */
  readonly computer: string;
  readonly kind: 'folder' | 'file' | 'files';
}

/** What windows are told of the other devices. */
export type RemoteControlEvent =
  | { readonly type: 'state'; readonly state: RemoteControlState }
  | PeerEvent
  | { readonly type: 'pick'; readonly pick: PeerPick }
  | { readonly type: 'pick-closed'; readonly id: string };

/** What a controlling computer did here, or was refused. */
export interface RemoteControlAuditEntry {
  readonly at: number;
  readonly deviceId: string;
  readonly deviceName: string;
  /** The name of the request; "app:" precedes that of a port method. */
  readonly method: string;
  readonly chatId: string | null;
  readonly result: 'ok' | 'rejected' | 'error';
  readonly code: string | null;
}
