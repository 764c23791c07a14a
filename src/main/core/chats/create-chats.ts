/** Builds all that stands between the pages and the agents of their chats. */

import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import { executionTargetOf, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type { Gates } from '../../ports/gates/gates.ts';
import type { ExecutionRouter } from '../../services/chats/execution/execution-router.ts';
import type { LocalAgent } from '../agent/local-agent.ts';
import type { Servers } from '../servers/servers.ts';
import type { ShellPlatform } from '../shell-platform.ts';
import type { Lifetime } from '../shutdown.ts';
import { type ChatEventServices, type ChatEvents, createChatEvents } from './chat-events.ts';
import { createChatExecution } from './chat-execution.ts';
import { createProposals, type Proposals } from './proposals.ts';
import { createTaskEvents, type TaskEvents } from './task-events.ts';

export interface Chats extends Omit<ChatEvents, 'dispose'> {
  readonly execution: ExecutionRouter;
  readonly proposals: Proposals;
  readonly taskEvents: TaskEvents;
}

export interface ChatServices extends Omit<ChatEventServices, 'execution' | 'agents'> {
  readonly platform: Pick<ShellPlatform, 'localExecution'>;
  readonly agent: LocalAgent;
  readonly servers: Servers;
  readonly gates: Gates;
  readonly lifetime: Lifetime;
}

export function createChats(services: ChatServices): Chats {
  const { store, agent, servers, gates } = services;
  const isOnServer = (settings: TaskSettings) => executionTargetOf(settings).kind === 'remote';
  const execution = createChatExecution(services);
  const taskEvents = createTaskEvents({
    chat: chatId => store.getChat(chatId),
    async appNotice(chatId, text) {
      const chat = store.getChat(chatId);
      const isRemote = chat && isOnServer(chat.settings);
      const service = isRemote ? servers.running?.remoteAgent : agent.running;
      return (await service?.appNotice(chatId, text)) ?? false;
    },
  });
  const proposals = createProposals({
    store,
    execution,
    taskEvents,
    async createChat(settings) {
      if (isOnServer(settings)) {
        const { remoteAgent, remoteTaskSettings } = await servers.load();
        return remoteAgent.sessions.create(await remoteTaskSettings(settings));
      }
      const granted = await gates.grantedFolders(settings, false);
      return (await agent.load()).createChat(granted);
    },
  });
  // First: an agent hears what happened before it gets the next message that waits.
  const tell = (event: AgentEvent) => {
    taskEvents.onAgentEvent(event);
    proposals.onAgentEvent(event);
  };
  const unfollowAgent = agent.events.subscribe(tell);
  const unfollowServers = servers.events.subscribe(tell);
  const { dispose, ...events } = createChatEvents({
    ...services,
    agents: [agent, servers],
    execution,
  });
  services.lifetime.add(
    { name: 'chat events', close: dispose },
    { name: 'agent events', close: unfollowAgent },
    { name: 'remote task notes', close: unfollowServers },
  );
  return { ...events, execution, proposals, taskEvents };
}
