import { isDeviceReachable, isHostingDevice } from '../../domain/computers/peers.ts';
import type { RemoteDevice } from '../../domain/computers/remote-control.ts';
import type { PeersState } from './peers-state.ts';

/** The selected computer, while its whole application can be shown here. */
export function drivenDevice({ state, selected, views }: PeersState): RemoteDevice | undefined {
  if (state.status !== 'active' || selected === null) return undefined;
  const device = state.devices.find(({ id }) => id === selected);
  const isDriven =
    device &&
    !device.self &&
    isHostingDevice(device) &&
    isDeviceReachable(device) &&
    // Until it has told what is allowed there, asking is the way to find out.
    views[selected]?.level !== 'view';
  return isDriven ? device : undefined;
}
