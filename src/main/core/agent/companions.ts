/** What runs in an agent's environment beside the agent, and ends with it: servers and terminals. */
import { isTaskToolEnabled } from '../../../domain/tasks/task-settings.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { log } from '../../services/log/log.ts';
import type { TerminalService } from '../../services/terminals/terminal-service.ts';
import type { TaskEvents } from '../chats/task-events.ts';
import type { LoadTools } from '../host-services/agent-tools.ts';
import { OnDemand } from '../on-demand.ts';
import type { Profile } from '../open-profile.ts';
import type { ChatPreviewServers } from '../preview-servers/create-preview-servers.ts';
import { serverTools } from '../preview-servers/server-tools.ts';
import { createTerminals, terminalTools } from '../terminals/create-terminals.ts';
import type { LocalAgent } from './local-agent.ts';
import { OFFERED_TOOLS } from './offered-tools.ts';

export interface CompanionServices
  extends Pick<Profile, 'platform' | 'store' | 'settings' | 'send'> {
  /** Built later, like the next. */
  readonly agent: () => LocalAgent;
  readonly taskEvents: () => TaskEvents;
}

export interface Companions {
  readonly previewServers: OnDemand<ChatPreviewServers>;
  readonly terminals: OnDemand<TerminalService>;
  readonly tools: readonly LoadTools[];
  /** The environment goes. */
  readonly end: () => void;
}

export function createCompanions(services: CompanionServices): Companions {
  const { store, settings, send } = services;
  const agent = { load: () => services.agent().load() };
  const taskEvents: Pick<TaskEvents, 'post' | 'take'> = {
    post: (...event) => services.taskEvents().post(...event),
    take: chatId => services.taskEvents().take(chatId),
  };

  const previewServers = new OnDemand(
    async () => {
      const { createPreviewServers } = await import('../preview-servers/create-preview-servers.ts');
      const created = createPreviewServers({
        agent,
        store,
        settings,
        taskEvents,
        emit: server => send({ port: 'servers', event: { type: 'server.updated', server } }),
      });
      services.agent().events.subscribe(created.onAgentEvent);
      return created;
    },
    ({ servers }) => servers.closeAll(),
  );
  const terminalServices = {
    platform: services.platform,
    agent,
    emit: event => send({ port: 'terminal', event }),
  } satisfies Parameters<typeof createTerminals>[0];
  const terminals = createTerminals(terminalServices);

  const browser = (chatId: string) => {
    const chat = store.getChat(chatId);
    return OFFERED_TOOLS.browser && chat !== null && isTaskToolEnabled(chat.settings, 'browser');
  };
  return {
    previewServers,
    terminals,
    tools: [
      serverTools({ agent, previewServers, taskEvents, browser }),
      terminalTools(terminals, terminalServices),
    ],
    end() {
      terminals.running?.closeAll().catch(error => {
        log(`terminal cleanup failed: ${messageOf(error)}`);
      });
      previewServers.running?.servers.stopEnvironment().catch(error => {
        log(`preview server cleanup failed: ${messageOf(error)}`);
      });
    },
  };
}
