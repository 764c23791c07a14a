/** The browser of the agents, wired to their tasks, to the windows and to the shell that shows pages. */
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import { isListed } from '../../../domain/chats/chat-rules.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { AgentBrowser } from '../../services/agent-browser/agent-browser.ts';
import type { BrowsingTask } from '../../services/agent-browser/browser-task.ts';
import { log } from '../../services/log/log.ts';
import type { Previews } from '../../services/previews/previews.ts';
import type { LocalAgent } from '../agent/local-agent.ts';
import type { LoadTools } from '../host-services/agent-tools.ts';
import type { HostServices } from '../host-services/host-services.ts';
import { OnDemand } from '../on-demand.ts';
import type { Profile } from '../open-profile.ts';
import type { ChatPreviewServers } from '../preview-servers/create-preview-servers.ts';

export interface AgentBrowserServices extends Pick<Profile, 'platform' | 'send'> {
  readonly agent: () => LocalAgent;
  readonly previews: Previews;
  readonly previewServers: Pick<OnDemand<ChatPreviewServers>, 'running'>;
  readonly hostServices: Pick<HostServices, 'egress'>;
}

export function createAgentBrowser(services: AgentBrowserServices): OnDemand<AgentBrowser> {
  const { platform, previews, send } = services;
  return new OnDemand(
    async () => {
      const { web } = platform;
      if (!web) throw new VerdalError('remote-browser-unavailable');
      const { AgentBrowser: Browser } = await import(
        '../../services/agent-browser/agent-browser.ts'
      );
      const browser = new Browser({
        guestPartition: options => web.guestPartition(options),
        previews,
        frameAddress: url => platform.frameAddress?.(url) ?? url,
        task: (toolSession, signal) => browsingTask(services, toolSession, signal),
        tab: id => web.tab(id),
        show: (chatId, url) =>
          services.agent().events.emit({ type: 'preview.opened', chatId, url }),
        emit: event => send({ port: 'agentBrowser', event }),
      });
      services.agent().events.subscribe(event => closePutAway(browser, event));
      return browser;
    },
    browser => browser.close(),
  );
}

export function browserTools(browser: Pick<OnDemand<AgentBrowser>, 'load'>): LoadTools {
  return async () => {
    const service = await browser.load();
    return (mcp, toolSession) => service.register(mcp, toolSession);
  };
}

async function browsingTask(
  { agent, hostServices, previewServers }: AgentBrowserServices,
  toolSession: string,
  signal: AbortSignal,
): Promise<BrowsingTask> {
  const { approvals } = await agent().load();
  const task = await approvals.browserTask(toolSession, signal);
  // The task knows the proxy as its environment sees it, and the browser runs outside of that.
  const port = hostServices.egress()?.port;
  return {
    chatId: task.chatId,
    get settings() {
      return task.settings;
    },
    proxy: task.proxy && port !== undefined ? { ...task.proxy, port } : null,
    assertCurrent: () => task.assertCurrent(),
    approve: (...action) => task.approve(...action),
    resolveFile: file => task.resolveFile(file),
    serverOrigins: () => previewServers.running?.servers.liveOrigins(task.chatId) ?? [],
  };
}

/** What a chat's page has stored goes with the chat, also when that is only put away. */
function closePutAway(browser: AgentBrowser, event: AgentEvent): void {
  const chatId =
    event.type === 'chat.removed'
      ? event.chatId
      : event.type === 'chat.updated' && !isListed(event.chat)
        ? event.chat.id
        : undefined;
  if (chatId === undefined) return;
  browser.closePage(chatId).catch(error => log(`browser: page of ${chatId}: ${messageOf(error)}`));
}
