/** The servers that show a task's work, where its agent runs. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { chatRoutes } from './file-routes.ts';

type ServersServices = Pick<PortContext, 'gates' | 'previewServers' | 'servers' | 'store'>;

export function serversMethods(services: ServersServices): PortHandlers<'servers'> {
  const { gates, previewServers, servers } = services;
  const byChat = chatRoutes(services);
  const load = async () => (await previewServers.load()).servers;
  const onServer = async (chatId: string) => {
    const { remotePreviewServers, remoteAgent } = await servers.load();
    return { remote: remotePreviewServers, target: remoteAgent.authority.binding(chatId) };
  };
  return {
    'servers.list': byChat(
      async chatId => previewServers.running?.servers.list(gates.knownChat(chatId)) ?? [],
      async chatId => {
        const { remote, target } = await onServer(chatId);
        return remote.list(chatId, target);
      },
    ),
    'servers.start': async (chatId, name) =>
      byChat(
        gates.localOnly(async id => (await load()).start(gates.knownChat(id), name)),
        async id => {
          const { remote, target } = await onServer(id);
          return remote.start(id, target, name);
        },
      )(chatId),
    'servers.stop': async (chatId, name) =>
      byChat(
        async id => (await load()).stop(gates.knownChat(id), name),
        async id => {
          const { remote, target } = await onServer(id);
          return remote.stop(id, target, name);
        },
      )(chatId),
    'servers.logs': async (chatId, name, lines) =>
      byChat(
        async id => (await load()).logs(gates.knownChat(id), name, lines),
        async id => {
          const { remote, target } = await onServer(id);
          return remote.logs(target, name, lines);
        },
      )(chatId),
  };
}
