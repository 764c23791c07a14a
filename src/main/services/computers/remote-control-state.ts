/** What the windows show of remote control, as it is now. */
import type { DeferredMessage } from '../../../domain/computers/deferred-message.ts';
import type { PeerDevice } from '../../../domain/computers/devices.ts';
import {
  OFF_REMOTE_CONTROL,
  type RemoteControlState,
  type RemoteDevice,
} from '../../../domain/computers/remote-control.ts';
import type { AccountDevices } from './account-devices.ts';
import type { ComputerInfo } from './host/host-methods.ts';

export interface StateParts
  extends Pick<
    RemoteControlState,
    'status' | 'error' | 'hosting' | 'policy' | 'connected' | 'controllers'
  > {
  readonly devices: AccountDevices;
  readonly info: ComputerInfo;
  /** Whether a chat works here. */
  readonly busy: boolean;
  /** Undefined when signed out. */
  readonly routerUrl: string | undefined;
  readonly deferred: readonly DeferredMessage[];
  readonly deferredSending: readonly string[];
  readonly deferredChecking: readonly string[];
  readonly now: number;
}

export function remoteControlState(parts: StateParts): RemoteControlState {
  const { status, error, hosting, policy, devices, info, connected, controllers } = parts;
  if (status === 'off') return { ...OFF_REMOTE_CONTROL, hosting, policy, error };
  const { self } = devices;
  const own = self === null ? undefined : devices.get(self);
  return {
    status,
    hosting,
    device: self === null ? null : ownDevice(self, own, info),
    policy,
    devices: devices.all.map(device => shownDevice(device, parts)),
    connected,
    controllers,
    error,
    manageUrl: parts.routerUrl === undefined ? null : `${parts.routerUrl}/#settings`,
    deferred: parts.deferred,
    deferredSending: parts.deferredSending,
    deferredChecking: parts.deferredChecking,
  };
}

function ownDevice(
  id: string,
  listed: PeerDevice | undefined,
  { name, platform }: ComputerInfo,
): RemoteControlState['device'] {
  return { id, name: listed?.name ?? name, platform: listed?.platform ?? platform };
}

function shownDevice(device: PeerDevice, parts: StateParts): RemoteDevice {
  const { id, name, platform, createdAt, hosting } = device;
  const self = id === parts.devices.self;
  const presence = self ? ownPresence(parts) : heardPresence(device, parts.devices);
  return {
    id,
    name,
    platform,
    presence: presence.state,
    presenceAt: presence.at || null,
    addedAt: createdAt,
    hosting: hosting && platform !== 'web',
    self,
  };
}

function ownPresence({ connected, busy, now }: StateParts): PeerDevice['presence'] {
  return { state: connected ? (busy ? 'busy' : 'online') : 'offline', at: now };
}

function heardPresence({ id, presence }: PeerDevice, devices: AccountDevices) {
  return (
    devices.presence(id) ?? (presence.at > 0 ? presence : { state: 'offline' as const, at: 0 })
  );
}
