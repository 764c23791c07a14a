/** Builds what works with the user's servers, and ties it together. */
import { RemoteConnections } from '../../services/servers/connections/remote-connections.ts';
import { removeRemoteConnection } from '../../services/servers/connections/remove-connection.ts';
import type { Account } from '../account/account.ts';
import type { Profile } from '../open-profile.ts';

export interface RemoteOptions extends Pick<Profile, 'store' | 'send'> {
  readonly account: Pick<Account, 'vault'>;
}

export interface RemoteServices {
  readonly remoteConnections: RemoteConnections;
  /** Forgets the server with all that this computer keeps of it. */
  readonly removeConnection: (connectionId: string) => Promise<void>;
  readonly close: () => void;
}

export function createRemote({ store, send, account }: RemoteOptions): RemoteServices {
  const remoteConnections = new RemoteConnections(store, account.vault);
  remoteConnections.subscribe(connections => send({ port: 'remote', connections }));
  return {
    remoteConnections,
    async removeConnection(id) {
      remoteConnections.get(id);
      await removeRemoteConnection({
        fence: () => () => {},
        detach: async () => {},
        cleanups: [],
        remove: () => remoteConnections.remove(id),
      });
    },
    close: () => remoteConnections.close(),
  };
}
