/** Projects and folders of this computer on their way to servers and back. */
import { resolve } from 'node:path';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { RemoteCapabilities } from '../../../domain/servers/server-features.ts';
import { canonicalPath, isInside } from '../../services/files/paths.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { fail } from '../validators/ipc-validate.ts';

/** Managed servers aren't asked: it is the same on all of them. */
const MANAGED_CAPABILITIES: RemoteCapabilities = {
  version: '0',
  ...{ browser: false, connectors: false, schedules: true, skills: false, memory: false },
};

export type RemoteProjectMethods = Pick<
  PortHandlers<'remote'>,
  | 'remote.defaultTarget'
  | 'remote.prepareProject'
  | 'remote.downloadProject'
  | 'remote.models'
  | 'remote.capabilities'
  | 'remote.transfers'
  | 'remote.prepareTransfer'
  | 'remote.publishTransfer'
  | 'remote.revokeTransfer'
>;

export type RemoteProjectsContext = Pick<
  PortContext,
  'servers' | 'projectHomes' | 'gates' | 'grants' | 'userData'
>;

export function remoteProjectMethods({
  servers,
  projectHomes,
  gates,
  grants,
  userData,
}: RemoteProjectsContext): RemoteProjectMethods {
  const transfers = async () => (await servers.load()).transfers;
  return {
    async 'remote.defaultTarget'(connectionId, project) {
      const home = project === undefined ? null : projectHomes.home(project);
      if (home?.connectionId === connectionId) return { kind: 'remote', ...home };
      return (await servers.load()).remoteConnections.defaultTarget(connectionId);
    },
    async 'remote.prepareProject'(task, requestId) {
      const { remoteTaskSettings, remoteProjects } = await servers.load();
      return remoteProjects.prepare(await remoteTaskSettings(task), requestId);
    },
    'remote.downloadProject': gates.localOnly(async chatId => {
      const { remoteAgent, remoteProjects } = await servers.load();
      const { connectionId, directory } = remoteAgent.authority.binding(chatId);
      const parent = await gates.pickFolder();
      if (parent === null) return false;
      const copy = await remoteProjects.download(connectionId, directory, parent);
      const refusal = grants.add(copy);
      if (refusal !== null) {
        await gates.refusedFolder(refusal);
        return false;
      }
      await gates.openPath(copy);
      return true;
    }),
    async 'remote.models'(connectionId, directory) {
      const { remoteConnections, ownedRemoteDirectory } = await servers.load();
      return remoteConnections.models(
        connectionId,
        await ownedRemoteDirectory(connectionId, directory),
      );
    },
    async 'remote.capabilities'(connectionId, directory) {
      const { remoteConnections, ownedRemoteDirectory } = await servers.load();
      const owned = await ownedRemoteDirectory(connectionId, directory);
      const isDirect = remoteConnections.get(connectionId).kind === 'opencode';
      return isDirect ? remoteConnections.capabilities(connectionId, owned) : MANAGED_CAPABILITIES;
    },
    'remote.transfers': async () => (await transfers()).list(),
    async 'remote.prepareTransfer'(connectionId, projectId) {
      const { remoteConnections } = await servers.load();
      const { kind, status } = remoteConnections.get(connectionId);
      if (kind === 'opencode' || status !== 'connected') {
        throw new VerdalError('remote-managed-server-required');
      }
      const picked = await gates.pickFolder();
      if (picked === null) return null;
      const root = resolve(picked);
      const own = canonicalPath(userData);
      const overlaps = [root, canonicalPath(root)].some(
        place => isInside(own, place) || isInside(place, own),
      );
      if (overlaps) fail('transfer overlaps application data');
      const { id } = await (await transfers()).grant(connectionId, projectId, root);
      return (await transfers()).snapshot(id);
    },
    async 'remote.publishTransfer'(id) {
      const grant = (await transfers()).list().find(listed => listed.id === id);
      if (!grant) return fail('unknown transfer');
      const { connectionId } = grant;
      const { remoteConnections } = await servers.load();
      return (await transfers()).publish(
        id,
        connectionId,
        remoteConnections.transferRemote(connectionId),
      );
    },
    'remote.revokeTransfer': async id => (await transfers()).revoke(id),
  };
}
