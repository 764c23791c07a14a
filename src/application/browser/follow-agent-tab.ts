import type { AgentTabState } from '../../domain/browser/agent-tab.ts';
import type { AppPorts } from '../ports/app-ports.ts';
import { navigationAfter } from './browser-tabs.ts';

/** The page that a chat's agent browses with, as far as the window knows. */
export interface AgentTab {
  readonly tab: AgentTabState | null;
  readonly loaded: boolean;
  /** Goes up whenever something else begins to show. */
  readonly navigation: number;
}

export const NO_AGENT_TAB: AgentTab = { tab: null, loaded: true, navigation: 0 };
export const UNKNOWN_AGENT_TAB: AgentTab = { ...NO_AGENT_TAB, loaded: false };

const NOTHING_SHOWN = { url: '', loading: false };

/** Gives the function that ends it. */
export function followAgentTab(
  agentTabs: AppPorts['agentTabs'],
  chatId: string,
  tell: (agent: AgentTab) => void,
): () => void {
  let agent = UNKNOWN_AGENT_TAB;
  let isOver = false;
  const be = (next: AgentTab) => {
    agent = next;
    tell(agent);
  };
  const unsubscribe = agentTabs.subscribe(event => {
    const isOfChat = (event.type === 'updated' ? event.tab.chatId : event.chatId) === chatId;
    if (!isOfChat) return;
    const tab = event.type === 'updated' ? event.tab : null;
    const { navigation } = agent;
    const before = { ...(agent.tab ?? NOTHING_SHOWN), navigation };
    be({ tab, loaded: true, navigation: navigationAfter(before, tab ?? NOTHING_SHOWN) });
  });
  agentTabs.state(chatId).then(
    // Whatever an event has told meanwhile is newer.
    tab => !isOver && !agent.loaded && be({ ...NO_AGENT_TAB, tab }),
    () => !isOver && !agent.loaded && be(NO_AGENT_TAB),
  );
  return () => {
    isOver = true;
    unsubscribe();
  };
}
