/** What every method of the host is given, and the forms of the methods. */
import type { DevicePlatform } from '../../../../domain/computers/devices.ts';
import type { PeerMethod } from '../../../../domain/computers/peer-methods.ts';
import type { HostReceipts } from './host-receipts.ts';
import type { HostRequest } from './host-requests.ts';
import type { HostRights } from './host-rights.ts';
import type { HostSession } from './host-session.ts';
import type { PeerHost } from './peer-host.ts';

export interface ComputerInfo {
  readonly name: string;
  readonly platform: DevicePlatform;
  readonly version: string;
}

export interface HostContext {
  readonly host: PeerHost;
  readonly rights: HostRights;
  readonly receipts: HostReceipts;
  readonly info: () => ComputerInfo;
  readonly deviceName: (deviceId: string) => string;
  /** Somebody approved an action outside the sandbox from a browser. */
  readonly approvedFromWeb: (computer: string, summary: string) => void;
  /** The list of chats may look different now. */
  readonly chatsChanged: () => void;
  readonly now: () => number;
}

export type HostMethods<Method extends PeerMethod = PeerMethod> = {
  readonly [Name in Method]: (session: HostSession, request: HostRequest<Name>) => unknown;
};
