/** Other computers of an account, as the main process tells of them. */
import type { PeerView } from '../../domain/computers/peer-views.ts';
import {
  OFF_REMOTE_CONTROL,
  type RemoteControlState,
  type RemoteDevice,
} from '../../domain/computers/remote-control.ts';

export function device(id: string, change: Partial<RemoteDevice> = {}): RemoteDevice {
  const known = { presence: 'online', presenceAt: 1, addedAt: 1, hosting: true } as const;
  return { id, name: `The ${id}`, platform: 'linux', self: id === 'here', ...known, ...change };
}

export function activeState(...others: readonly RemoteDevice[]): RemoteControlState {
  const here = device('here');
  const devices = [here, ...others];
  return { ...OFF_REMOTE_CONTROL, status: 'active', connected: true, device: here, devices };
}

export function peerView(deviceId: string, change: Partial<PeerView> = {}): PeerView {
  const lists = { chats: [], decisions: [], snapshotAt: 1 };
  return { deviceId, ...lists, level: 'drive', desktopActions: false, error: null, ...change };
}
