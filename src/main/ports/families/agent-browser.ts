/** The pages of the agents, as the user watches and drives them. */
import type { PortHandlers } from '../port-arguments.ts';
import type { PortContext } from '../port-context.ts';

type AgentBrowserServices = Pick<PortContext, 'agentBrowser' | 'platform' | 'fromPeer'>;

/** Until an agent has browsed there is no page: nothing starts only to say so. */
export function agentBrowserMethods({
  agentBrowser,
  platform,
  fromPeer,
}: AgentBrowserServices): PortHandlers<'agentBrowser'> {
  // The page stands in a window of this computer: who looks from afar gets pictures of it.
  const annotation = async () => (fromPeer() ? null : (await agentBrowser.load()).annotation);
  return {
    'agentBrowser.state': async chatId => agentBrowser.running?.state(chatId) ?? null,
    async 'agentBrowser.attach'(...place) {
      const window = fromPeer() ? undefined : platform.web?.window();
      if (window) agentBrowser.running?.attach(window, ...place);
    },
    'agentBrowser.frame': async chatId => (await agentBrowser.running?.frame(chatId)) ?? null,
    'agentBrowser.annotationFrame': async target => (await annotation())?.frame(target) ?? null,
    'agentBrowser.inspectElement': async (...point) =>
      (await annotation())?.inspect(...point) ?? null,
    'agentBrowser.elementBox': async (...point) => (await annotation())?.box(...point) ?? null,
    'agentBrowser.go': async (...action) => agentBrowser.running?.go(...action),
  };
}
