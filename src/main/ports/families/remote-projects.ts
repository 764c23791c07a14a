/** Projects and folders of this computer on their way to servers and back. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export type RemoteProjectMethods = Pick<
  PortHandlers<'remote'>,
  'remote.defaultTarget' | 'remote.prepareProject' | 'remote.downloadProject' | 'remote.models'
>;

export type RemoteProjectsContext = Pick<
  PortContext,
  'servers' | 'projectHomes' | 'gates' | 'grants'
>;

export function remoteProjectMethods({
  servers,
  projectHomes,
  gates,
  grants,
}: RemoteProjectsContext): RemoteProjectMethods {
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
  };
}
