/** The user's shells beside their chats, where the agents of these run. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';
import { chatRoutes } from './file-routes.ts';

type TerminalServices = Pick<PortContext, 'gates' | 'terminals' | 'servers' | 'store'>;

export function terminalMethods(services: TerminalServices): PortHandlers<'terminal'> {
  const { gates, terminals, servers } = services;
  const byChat = chatRoutes(services);
  const onServers = async () => (await servers.load()).remoteTerminals;
  /** Whichever of the two has the terminal. */
  const owner = (id: string) => {
    const remote = servers.running?.remoteTerminals;
    return remote?.owns(id) ? remote : terminals.running;
  };
  return {
    'terminal.list': byChat(
      async chatId => terminals.running?.list(gates.knownChat(chatId)) ?? [],
      async chatId => (await onServers()).list(chatId),
    ),
    'terminal.open': async (chatId, ...size) =>
      byChat(
        gates.localOnly(async id => (await terminals.load()).open(gates.knownChat(id), ...size)),
        async id => (await onServers()).open(id, ...size),
      )(chatId),
    'terminal.write': async (id, data) => owner(id)?.write(id, data),
    'terminal.resize': async (id, ...size) => owner(id)?.resize(id, ...size),
    'terminal.close': async id => owner(id)?.close(id),
  };
}
