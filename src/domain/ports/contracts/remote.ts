import type { RemoteConnectionInfo } from '../../servers/remote-connections.ts';

export interface RemoteContract {
  list(): readonly RemoteConnectionInfo[];
}
