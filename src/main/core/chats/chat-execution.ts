/** Leads every operation on a chat to the agents that run it. */

import type { Gates } from '../../ports/gates/gates.ts';
import { HOST_LOCAL_UNAVAILABLE } from '../../ports/local-execution.ts';
import { IpcValidationError } from '../../ports/validators/ipc-validate.ts';
import { type AgentPort, refusedExecution } from '../../services/chats/execution/agent-port.ts';
import { ExecutionRouter } from '../../services/chats/execution/execution-router.ts';
import type { Store } from '../../services/store/store.ts';
import type { LocalAgent } from '../agent/local-agent.ts';
import type { Servers } from '../servers/servers.ts';
import type { ShellPlatform } from '../shell-platform.ts';

export interface ChatExecutionServices {
  readonly platform: Pick<ShellPlatform, 'localExecution'>;
  readonly store: Pick<Store, 'getChat'>;
  readonly agent: Pick<LocalAgent, 'load'>;
  readonly servers: Pick<Servers, 'load'>;
  readonly gates: Pick<Gates, 'fenceLocalChat' | 'closing'>;
}

export function createChatExecution(services: ChatExecutionServices): ExecutionRouter {
  const { platform, store, servers } = services;
  return new ExecutionRouter({
    chat: chatId => store.getChat(chatId),
    backends: {
      local: platform.localExecution
        ? localExecution(services)
        : refusedExecution(HOST_LOCAL_UNAVAILABLE),
      remote: handedTo(async () => (await servers.load()).remoteAgent),
    },
    unknownChat: () => new IpcValidationError('unknown chat'),
  });
}

function localExecution({ agent, gates }: ChatExecutionServices): AgentPort {
  /** For what changes the work of a chat: refused once its project lives on a server. */
  const work = handedTo(async chatId => {
    await gates.fenceLocalChat(chatId);
    const service = await agent.load();
    if (gates.closing()) throw new Error('application-closing');
    return service;
  });
  const { send, readSession, resend, revert, unrevert, duplicate, fork } = work;
  const fenced = { send, readSession, resend, revert, unrevert, duplicate, fork };
  return { ...handedTo(() => agent.load()), ...fenced };
}

/** An agent that answers at once does as well. */
type Agent = {
  readonly [Operation in keyof AgentPort]: (
    ...args: Parameters<AgentPort[Operation]>
  ) => ReturnType<AgentPort[Operation]> | Awaited<ReturnType<AgentPort[Operation]>>;
};

/** Agents load when they are first needed. */
function handedTo(agentOf: (chatId: string) => Promise<Agent>): AgentPort {
  return {
    messages: async id => (await agentOf(id)).messages(id),
    readSession: async id => (await agentOf(id)).readSession(id),
    stop: async id => (await agentOf(id)).stop(id),
    subagents: async id => (await agentOf(id)).subagents(id),
    stopActivity: async (id, activity) => (await agentOf(id)).stopActivity(id, activity),
    resend: async (id, message) => (await agentOf(id)).resend(id, message),
    revertPreview: async (id, message) => (await agentOf(id)).revertPreview(id, message),
    revert: async (id, message) => (await agentOf(id)).revert(id, message),
    unrevert: async id => (await agentOf(id)).unrevert(id),
    languageToolStatus: async id => (await agentOf(id)).languageToolStatus(id),
    compact: async id => (await agentOf(id)).compact(id),
    answerPermission: async (id, ...answer) => (await agentOf(id)).answerPermission(id, ...answer),
    answerQuestion: async (id, ...answer) => (await agentOf(id)).answerQuestion(id, ...answer),
    dismissQuestion: async (id, part) => (await agentOf(id)).dismissQuestion(id, part),
    rename: async (id, title) => (await agentOf(id)).rename(id, title),
    pin: async (id, pinned) => (await agentOf(id)).pin(id, pinned),
    duplicate: async id => (await agentOf(id)).duplicate(id),
    fork: async (id, message) => (await agentOf(id)).fork(id, message),
    archive: async (id, archived) => (await agentOf(id)).archive(id, archived),
    remove: async id => (await agentOf(id)).remove(id),
    restore: async id => (await agentOf(id)).restore(id),
    send: async (id, ...message) => (await agentOf(id)).send(id, ...message),
  };
}
