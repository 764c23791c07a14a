import type { RemoteControlState } from '../../computers/remote-control.ts';

export interface RemoteControlContract {
  state(): RemoteControlState | null;
  /** Has this window told what another computer tells its own windows. */
  portEvents(deviceId: string, on: boolean): void;
}
