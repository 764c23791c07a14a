/** Projects and folders of this computer on their way to servers and back. */
import { join } from 'node:path';
import { downloadProjectArchive } from '../../services/archives/download-project-archive.ts';
import { saveTargetOf } from '../gates/save-target.ts';
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

export type RemoteProjectMethods = Pick<
  PortHandlers<'remote'>,
  'remote.defaultTarget' | 'remote.prepareProject' | 'remote.downloadProject' | 'remote.models'
>;

export type RemoteProjectsContext = Pick<
  PortContext,
  'servers' | 'projectHomes' | 'gates' | 'grants' | 'platform' | 'userData'
>;

export function remoteProjectMethods({
  servers,
  projectHomes,
  gates,
  grants,
  platform,
  userData,
}: RemoteProjectsContext): RemoteProjectMethods {
  const saveTarget = saveTargetOf(platform);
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
    async 'remote.downloadProject'(chatId) {
      const { remoteAgent, remoteProjects } = await servers.load();
      const { connectionId, directory } = remoteAgent.authority.binding(chatId);
      const download = (parent: string) => remoteProjects.download(connectionId, directory, parent);
      if (!platform.localExecution) {
        return downloadProjectArchive({
          scratchFolder: join(userData, 'downloads-scratch'),
          download,
          saveDialog: name => saveTarget(name),
          saved: async target => platform.saved?.(target),
        });
      }
      const parent = await gates.pickFolder();
      if (parent === null) return false;
      const copy = await download(parent);
      const refusal = grants.add(copy);
      if (refusal !== null) {
        await gates.refusedFolder(refusal);
        return false;
      }
      await gates.openPath(copy);
      return true;
    },
    async 'remote.models'(connectionId, directory) {
      const { remoteConnections, ownedRemoteDirectory } = await servers.load();
      return remoteConnections.models(
        connectionId,
        await ownedRemoteDirectory(connectionId, directory),
      );
    },
  };
}
