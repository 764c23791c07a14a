/** The user's shells beside their chats. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

type TerminalServices = Pick<PortContext, 'gates' | 'terminals'>;

export function terminalMethods({ gates, terminals }: TerminalServices): PortHandlers<'terminal'> {
  return {
    async 'terminal.list'(chatId) {
      return terminals.running?.list(gates.knownChat(chatId)) ?? [];
    },
    'terminal.open': gates.localOnly(async (chatId, ...size) =>
      (await terminals.load()).open(gates.knownChat(chatId), ...size),
    ),
    'terminal.write': async (id, data) => terminals.running?.write(id, data),
    'terminal.resize': async (id, ...size) => terminals.running?.resize(id, ...size),
    'terminal.close': async id => terminals.running?.close(id),
  };
}
