/** The servers that show a task's work. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

type ServersServices = Pick<PortContext, 'gates' | 'previewServers'>;

export function serversMethods({
  gates,
  previewServers,
}: ServersServices): PortHandlers<'servers'> {
  const load = async () => (await previewServers.load()).servers;
  return {
    async 'servers.list'(chatId) {
      return previewServers.running?.servers.list(gates.knownChat(chatId)) ?? [];
    },
    'servers.start': gates.localOnly(async (chatId, name) =>
      (await load()).start(gates.knownChat(chatId), name),
    ),
    'servers.stop': async (chatId, name) => (await load()).stop(gates.knownChat(chatId), name),
    'servers.logs': async (chatId, ...log) => (await load()).logs(gates.knownChat(chatId), ...log),
  };
}
