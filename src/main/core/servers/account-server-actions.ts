/** What the user does with the servers of the account, and with the models and projects of a server. */
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { CloudWorkspace } from '../../../domain/servers/account-servers.ts';
import type {
  RemoteConnectionInfo,
  RemoteRouterState,
} from '../../../domain/servers/remote-connections.ts';
import { sameServerAddress } from '../../../domain/servers/server-address.ts';
import { type NamedServer, serverNameIn } from '../../../domain/servers/server-names.ts';
import { type ServerAction, serverActionConsent } from '../../consents/server-action-consent.ts';
import type { RemoteConnections } from '../../services/servers/connections/remote-connections.ts';
import type { RemoteBrowserService } from '../../services/servers/previews/remote-browser-service.ts';
import type { Profile } from '../open-profile.ts';
import type { AccountServers } from './create-account-servers.ts';

export interface AccountServerActionsOptions extends Pick<Profile, 'platform' | 'settings'> {
  readonly connections: RemoteConnections;
  readonly browser: Pick<RemoteBrowserService, 'clear'>;
  readonly accountServers: AccountServers;
  readonly removeConnection: (connectionId: string) => Promise<void>;
  readonly forgetProject: (connectionId: string, projectId: string) => Promise<void>;
}

export type AccountServerActions = ReturnType<typeof accountServerActions>;

export function accountServerActions({
  platform,
  settings,
  connections,
  browser,
  accountServers,
  removeConnection,
  forgetProject,
}: AccountServerActionsOptions) {
  const { link, bindings, identity, enrollment, recovery, sync } = accountServers;
  const { markWorkspace, connectionOf } = accountServers;

  return {
    async linkRouter(id: string): Promise<RemoteRouterState> {
      return platform.localExecution ? link.linkRouter(id) : linkFromAccount(id);
    },

    async unlinkRouter(id: string): Promise<RemoteRouterState> {
      const isWanted = await confirm('router', nameOf(connections.get(id)));
      return isWanted ? link.unlinkRouter(id) : link.routerState(id);
    },

    /** False when the user doesn't want it after all. */
    async removeProject(id: string, projectId: string): Promise<boolean> {
      if (!(await confirm('project', nameOf(connections.get(id))))) return false;
      await connections.directControl(id, '/', 'projects.remove', { projectId });
      await forgetProject(id, projectId);
      return true;
    },

    /** False when the user doesn't want it after all. */
    async removeBrowserProfile(connectionId: string, directory: string): Promise<boolean> {
      if (!(await confirm('browser', nameOf(connections.get(connectionId))))) return false;
      await browser.clear({ connectionId, directory });
      return true;
    },

    async importServer(serverId: string): Promise<RemoteConnectionInfo> {
      const account = identity();
      const reference = account !== null && { identity: account, serverId };
      const binding = reference && bindings.get(reference);
      if (binding) {
        const connection = connectionOf(binding);
        if (binding.ready && !binding.ignored && connection) return connection;
        if (binding.ignored) {
          bindings.set(reference, { ...binding, ignored: false, ready: false });
          bindings.save();
        }
      }
      return enrollment.importServer(serverId);
    },

    /** False when the user doesn't want it after all. */
    async removeServer(serverId: string): Promise<boolean> {
      const server = (await enrollment.list()).find(({ id }) => id === serverId);
      if (!server) throw new VerdalError('remote-account-server-not-found');
      if (!(await confirm('account', nameOf(server)))) return false;
      recovery.forget(serverId);
      await enrollment.remove(serverId);
      const account = identity();
      const reference = account !== null && { identity: account, serverId };
      const binding = reference && bindings.get(reference);
      if (!binding) return true;
      bindings.delete(reference);
      bindings.save();
      if (connectionOf(binding)) await removeConnection(binding.connectionId);
      return true;
    },

    async ensureWorkspace(): Promise<CloudWorkspace> {
      const workspace = await enrollment.ensureWorkspace();
      markWorkspace(workspace);
      sync.refresh();
      return workspace;
    },

    async workspace(): Promise<CloudWorkspace | null> {
      const workspace = await enrollment.currentWorkspace();
      markWorkspace(workspace);
      return workspace;
    },

    /** False when the user doesn't want it after all. */
    async removeWorkspace(workspaceId: string): Promise<boolean> {
      const workspace = await enrollment.currentWorkspace();
      if (workspace?.id !== workspaceId) throw new VerdalError('remote-workspace-not-found');
      if (!(await confirm('workspace', workspace.domain))) return false;
      if (workspace.serverId) recovery.forget(workspace.serverId);
      await enrollment.removeWorkspace(workspaceId);
      const origin = originOf(workspace.address);
      const saved = connections.list().find(({ address }) => originOf(address) === origin);
      // Else its chats would seem to work for ever.
      if (saved) await removeConnection(saved.id);
      sync.refresh();
      return true;
    },
  };

  function nameOf(server: NamedServer): string {
    return serverNameIn(settings.language(), server);
  }

  async function confirm(action: ServerAction, name: string): Promise<boolean> {
    const question = serverActionConsent(settings.language(), name, action);
    return (await platform.messageBox(question)) === 0;
  }

  /** Where no browser can come back to us, the server's own key from the account has to do. */
  async function linkFromAccount(connectionId: string): Promise<RemoteRouterState> {
    const { address, kind } = connections.get(connectionId);
    const account = identity();
    if (account === null) throw new VerdalError('remote-enrollment-sign-in-required');
    if (kind !== 'opencode') throw new VerdalError('remote-router-web-link-unavailable');
    const servers = await enrollment.list();
    if (identity() !== account || connections.get(connectionId).address !== address) {
      throw new VerdalError('remote-operation-cancelled');
    }
    const server = servers.find(listed => sameServerAddress(listed.address, address));
    if (!server) throw new VerdalError('remote-router-web-link-unavailable');
    const reference = { identity: account, serverId: server.id };
    bindings.set(reference, { connectionId, fingerprint: server.certificateSha256 });
    bindings.save();
    await enrollment.importServer(server.id);
    return link.routerState(connectionId);
  }
}

/**
 * Keeps the account from bringing the server back to this computer. Gives what takes that back, for a
 * server that stays after all.
 */
export function fenceOff(
  connectionId: string,
  { bindings, enrollment, recovery }: AccountServers,
): () => void {
  const bound = bindings.forConnection(connectionId);
  for (const { binding, ...reference } of bound) {
    bindings.set(reference, { ...binding, ignored: true, ready: false });
    enrollment.cancelImport(reference.serverId);
    recovery.forget(reference.serverId);
  }
  bindings.save();
  return () => {
    for (const { binding, ...reference } of bound) bindings.set(reference, binding);
    bindings.save();
  };
}

function originOf(address: string): string {
  return URL.parse(address)?.origin ?? address;
}
