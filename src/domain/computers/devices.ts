/** The devices of one account, as the router lists them. */

export const PEER_DEVICE_ID_PATTERN = /^[a-z2-7]{26}$/;

/** A computer can be driven; a browser with the web edition only drives. */
export const DEVICE_PLATFORMS = ['win32', 'darwin', 'linux', 'web'] as const;
export type DevicePlatform = (typeof DEVICE_PLATFORMS)[number];

/** What a device tells of itself; that it is gone only the relay can tell. */
export const OWN_PRESENCES = ['online', 'busy', 'sleeping'] as const;
export type OwnPresence = (typeof OWN_PRESENCES)[number];

export const PRESENCES = [...OWN_PRESENCES, 'offline'] as const;
export type Presence = (typeof PRESENCES)[number];

export interface DevicePresence {
  readonly state: Presence;
  /** When it was reported, in milliseconds since the epoch; 0: never. */
  readonly at: number;
}

export interface PeerDevice {
  readonly id: string;
  /** Any device of the account may rename any other. */
  readonly name: string;
  readonly platform: DevicePlatform;
  /** The public key that its channels must prove, in base64url. */
  readonly staticKey: string;
  /** Whether the other devices of the account may drive it. */
  readonly hosting: boolean;
  readonly createdAt: number;
  readonly presence: DevicePresence;
}

export const COMPUTER_NAME_MAX = 80;

// biome-ignore lint/suspicious/noControlCharactersInRegex: they are what a name may not hold
const CONTROL_CHARACTER = /[\u0000-\u001f\u007f]/;

export function isValidComputerName(name: string): boolean {
  const { length } = name.trim();
  return length >= 1 && length <= COMPUTER_NAME_MAX && !CONTROL_CHARACTER.test(name);
}
