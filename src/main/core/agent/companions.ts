/** What works beside an agent, and ends with its environment: servers, terminals and the browser. */
import { isTaskToolEnabled } from '../../../domain/tasks/task-settings.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { AgentBrowser } from '../../services/agent-browser/agent-browser.ts';
import { log } from '../../services/log/log.ts';
import type { TerminalService } from '../../services/terminals/terminal-service.ts';
import {
  type AgentBrowserServices,
  browserTools,
  createAgentBrowser,
} from '../agent-browser/create-agent-browser.ts';
import type { TaskEvents } from '../chats/task-events.ts';
import type { LoadTools } from '../host-services/agent-tools.ts';
import { OnDemand } from '../on-demand.ts';
import type { Profile } from '../open-profile.ts';
import type { ChatPreviewServers } from '../preview-servers/create-preview-servers.ts';
import { serverTools } from '../preview-servers/server-tools.ts';
import { createTerminals, terminalTools } from '../terminals/create-terminals.ts';
import type { LocalAgent } from './local-agent.ts';

export interface CompanionServices
  extends Pick<Profile, 'platform' | 'store' | 'settings' | 'send'>,
    Pick<AgentBrowserServices, 'previews' | 'hostServices'> {
  /** Built later, like the next. */
  readonly agent: () => LocalAgent;
  readonly taskEvents: () => TaskEvents;
}

export interface Companions {
  readonly previewServers: OnDemand<ChatPreviewServers>;
  readonly terminals: OnDemand<TerminalService>;
  readonly agentBrowser: OnDemand<AgentBrowser>;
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

  const agentBrowser = createAgentBrowser({ ...services, previewServers });

  const hasBrowser = services.platform.web !== undefined;
  const browser = (chatId: string) => {
    const chat = store.getChat(chatId);
    return hasBrowser && chat !== null && isTaskToolEnabled(chat.settings, 'browser');
  };
  return {
    previewServers,
    terminals,
    agentBrowser,
    tools: [
      ...(hasBrowser ? [browserTools(agentBrowser)] : []),
      serverTools({ agent, previewServers, taskEvents, browser }),
      terminalTools(terminals, terminalServices),
    ],
    end() {
      agentBrowser.running?.close().catch(error => {
        log(`browser cleanup failed: ${messageOf(error)}`);
      });
      terminals.running?.closeAll().catch(error => {
        log(`terminal cleanup failed: ${messageOf(error)}`);
      });
      previewServers.running?.servers.stopEnvironment().catch(error => {
        log(`preview server cleanup failed: ${messageOf(error)}`);
      });
    },
  };
}
