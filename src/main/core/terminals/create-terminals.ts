/** The shells of the Terminal pane, and what agents may do in them. */
import type { TerminalEvent } from '../../../domain/terminals/terminal-tab.ts';
import { log } from '../../services/log/log.ts';
import type { TerminalService } from '../../services/terminals/terminal-service.ts';
import type { LocalAgent } from '../agent/local-agent.ts';
import type { LoadTools } from '../host-services/agent-tools.ts';
import { OnDemand } from '../on-demand.ts';
import type { ShellPlatform } from '../shell-platform.ts';

export interface TerminalServices {
  readonly platform: Pick<ShellPlatform, 'spawnPty'>;
  readonly agent: Pick<LocalAgent, 'load'>;
  readonly emit: (event: TerminalEvent) => void;
}

export function createTerminals({
  platform,
  agent,
  emit,
}: TerminalServices): OnDemand<TerminalService> {
  return new OnDemand(
    async () => {
      const { TerminalService: Terminals } = await import(
        '../../services/terminals/terminal-service.ts'
      );
      return new Terminals({
        spawn: platform.spawnPty,
        command: async chatId => (await agent.load()).terminalCommand(chatId),
        emit,
        log,
      });
    },
    service => service.closeAll(),
  );
}

export function terminalTools(
  terminals: Pick<OnDemand<TerminalService>, 'load'>,
  { agent, emit }: Pick<TerminalServices, 'agent' | 'emit'>,
): LoadTools {
  return async () => {
    const { registerTerminalTools } = await import(
      '../../services/terminals/register-terminal-tools.ts'
    );
    const [service, agents] = await Promise.all([terminals.load(), agent.load()]);
    const { approvals } = agents;
    return (mcp, toolSession) =>
      registerTerminalTools(mcp, toolSession, {
        terminals: service,
        chat: session => agents.bridgeChat(session),
        allowed: chatId => agents.terminalAllowed(chatId),
        approveRead: (chatId, ...tab) => approvals.approveTerminal(chatId, 'read', ...tab),
        approveRun: (chatId, ...command) => approvals.approveTerminal(chatId, 'run', ...command),
        reveal: (chatId, id) => emit({ type: 'opened', id, chatId }),
      });
  };
}
