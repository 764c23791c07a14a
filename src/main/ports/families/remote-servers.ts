/** The user's servers, and what runs on them. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import type { RemoteBrowserMethods } from './remote-browser.ts';
import type { RemoteChatMethods } from './remote-chats.ts';
import type { RemoteFeatureMethods } from './remote-features.ts';
import type { RemoteJobMethods } from './remote-jobs.ts';
import type { RemoteProjectMethods } from './remote-projects.ts';
import type { RemoteTransferMethods } from './remote-transfers.ts';

type RemoteServerMethods = Omit<
  PortHandlers<'remote'>,
  | keyof RemoteBrowserMethods
  | keyof RemoteChatMethods
  | keyof RemoteFeatureMethods
  | keyof RemoteProjectMethods
  | keyof RemoteJobMethods
  | keyof RemoteTransferMethods
>;

export function remoteServerMethods({
  servers,
}: Pick<PortContext, 'servers'>): RemoteServerMethods {
  const connections = async () => (await servers.load()).remoteConnections;
  const actions = async () => (await servers.load()).accountServerActions;
  return {
    'remote.list': () => servers.list(),
    'remote.add': async server => (await connections()).add(server),
    'remote.connect': async id => (await connections()).connectByUser(id),
    'remote.disconnect': async id => (await connections()).disconnectByUser(id),
    'remote.remove': async id => (await servers.load()).removeConnection(id),
    'remote.routerState': async id => (await connections()).routerState(id),
    'remote.linkRouter': async id => (await actions()).linkRouter(id),
    'remote.unlinkRouter': async id => (await actions()).unlinkRouter(id),
    'remote.refreshRouter': async id => (await connections()).refreshRouter(id),
    'remote.cancelLinkRouter': async id => (await connections()).cancelLinkRouter(id),
    'remote.accountServers': async () => (await servers.load()).accountServers.enrollment.list(),
    'remote.importAccountServer': async id => (await actions()).importServer(id),
    'remote.removeAccountServer': async id => (await actions()).removeServer(id),
    'remote.ensureWorkspace': async () => (await actions()).ensureWorkspace(),
    'remote.workspace': async () => (await actions()).workspace(),
    'remote.removeWorkspace': async id => (await actions()).removeWorkspace(id),
    'remote.cloudRegions': async () => (await servers.load()).remoteCloud.regions(),
    'remote.addCloud': async region => (await servers.load()).remoteCloud.add(region),
    'remote.serverInfo': async id => (await connections()).serverInfo(id),
    'remote.cloudImages': async id => (await connections()).cloudImages(id),
    'remote.quoteCloud': async (...wish) => (await connections()).quoteCloud(...wish),
    'remote.approveCloudQuote': async ref => (await connections()).approveCloudQuote(ref),
    'remote.projects': async id => (await connections()).projects(id),
    'remote.removeProject': async (...which) => (await actions()).removeProject(...which),
    'remote.environments': async id => (await connections()).environments(id),
    'remote.stopEnvironment': async (...which) => (await connections()).stopEnvironment(...which),
  };
}
