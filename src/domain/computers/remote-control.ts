/** The other devices of the account, as far as this one may see and drive them. */
export interface RemoteDevice {
  readonly id: string;
  readonly name: string;
  readonly platform: 'darwin' | 'linux' | 'win32' | 'web';
  readonly presence: 'online' | 'busy' | 'sleeping' | 'offline';
  /** Whether it lets others drive it. */
  readonly hosting: boolean;
  /** This very device. */
  readonly self: boolean;
}

export interface RemoteControlState {
  readonly status: 'off' | 'connecting' | 'active' | 'error';
  readonly devices: readonly RemoteDevice[];
  readonly error: string | null;
}

export const OFF_REMOTE_CONTROL: RemoteControlState = { status: 'off', devices: [], error: null };

/** The first version that starts a chat in one step. */
export const CHAT_START_MIN_HOST = 'v0.1.075';

/** What windows are told of the other devices. */
export type RemoteControlEvent =
  | { readonly type: 'state'; readonly state: RemoteControlState }
  /** Events of that device were lost: whoever shows it reads its state anew. */
  | { readonly type: 'port-resync'; readonly deviceId: string };
