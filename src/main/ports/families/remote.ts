/** What lies outside of this computer: the user's servers, and browsers that a window can't show itself. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { remoteBrowserMethods } from './remote-browser.ts';
import { remoteChatMethods } from './remote-chats.ts';
import { remoteFeatureMethods } from './remote-features.ts';
import { remoteJobMethods } from './remote-jobs.ts';
import { remoteProjectMethods } from './remote-projects.ts';
import { remoteServerMethods } from './remote-servers.ts';
import { remoteTransferMethods } from './remote-transfers.ts';

type RemoteServices = Pick<
  PortContext,
  | 'platform'
  | 'access'
  | 'settings'
  | 'servers'
  | 'connectors'
  | 'projectHomes'
  | 'gates'
  | 'grants'
  | 'userData'
  | 'agentBrowser'
  | 'store'
>;

export function remoteMethods(services: RemoteServices): PortHandlers<'remote'> {
  return {
    ...remoteServerMethods(services),
    ...remoteChatMethods(services),
    ...remoteProjectMethods(services),
    ...remoteTransferMethods(services),
    ...remoteFeatureMethods(services),
    ...remoteJobMethods(services),
    ...remoteBrowserMethods(services),
  };
}
