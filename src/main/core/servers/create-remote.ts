/** Builds what works with the user's servers, and ties it together. */
import { RemoteConnections } from '../../services/servers/connections/remote-connections.ts';
import { removeRemoteConnection } from '../../services/servers/connections/remove-connection.ts';
import type { Profile } from '../open-profile.ts';
import {
  type AccountServerActions,
  accountServerActions,
  fenceOff,
} from './account-server-actions.ts';
import {
  type AccountServers,
  type AccountServersOptions,
  createAccountServers,
} from './create-account-servers.ts';

export interface RemoteOptions extends AccountServersOptions, Pick<Profile, 'send'> {}

export interface RemoteServices {
  readonly remoteConnections: RemoteConnections;
  readonly accountServers: AccountServers;
  readonly accountServerActions: AccountServerActions;
  /** Forgets the server with all that this computer keeps of it. */
  readonly removeConnection: (connectionId: string) => Promise<void>;
  readonly close: () => Promise<void>;
}

export function createRemote(options: RemoteOptions): RemoteServices {
  const { store, send, account } = options;
  const remoteConnections = new RemoteConnections(store, account.vault);
  remoteConnections.subscribe(connections => send({ port: 'remote', connections }));
  const accountServers = createAccountServers(options, remoteConnections);
  const { link, sync } = accountServers;
  return {
    remoteConnections,
    accountServers,
    accountServerActions: accountServerActions({
      ...options,
      connections: remoteConnections,
      accountServers,
      removeConnection,
    }),
    removeConnection,
    async close() {
      sync.stop();
      remoteConnections.close();
      await link.close();
    },
  };

  async function removeConnection(id: string): Promise<void> {
    const { kind } = remoteConnections.get(id);
    await removeRemoteConnection({
      fence: () => fenceOff(id, accountServers),
      detach: async () => {
        if (kind === 'opencode') await link.detachConnection(id);
      },
      cleanups: [],
      remove: () => remoteConnections.remove(id),
    });
  }
}
