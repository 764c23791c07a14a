/** Leads every operation on a chat to the agents that run it. */

import type { Gates } from '../../ports/gates/gates.ts';
import { HOST_LOCAL_UNAVAILABLE } from '../../ports/local-execution.ts';
import { IpcValidationError } from '../../ports/validators/ipc-validate.ts';
import type { AgentService } from '../../services/agent/agent-service.ts';
import { type AgentPort, refusedExecution } from '../../services/chats/execution/agent-port.ts';
import { ExecutionRouter } from '../../services/chats/execution/execution-router.ts';
import type { Store } from '../../services/store/store.ts';
import type { LocalAgent } from '../agent/local-agent.ts';
import type { ShellPlatform } from '../shell-platform.ts';

export interface ChatExecutionServices {
  readonly platform: Pick<ShellPlatform, 'localExecution'>;
  readonly store: Pick<Store, 'getChat'>;
  readonly agent: Pick<LocalAgent, 'load'>;
  readonly gates: Pick<Gates, 'fenceLocalChat' | 'closing'>;
}

export function createChatExecution(services: ChatExecutionServices): ExecutionRouter {
  const { platform, store } = services;
  return new ExecutionRouter({
    chat: chatId => store.getChat(chatId),
    backends: {
      local: platform.localExecution
        ? localExecution(services)
        : refusedExecution(HOST_LOCAL_UNAVAILABLE),
      // Nothing works on servers yet.
      remote: refusedExecution('feature-not-available'),
    },
    unknownChat: () => new IpcValidationError('unknown chat'),
  });
}

function localExecution({ agent, gates }: ChatExecutionServices): AgentPort {
  const { load } = agent;
  return {
    messages: async chatId => (await load()).messages(chatId),
    stop: async chatId => (await load()).stop(chatId),
    subagents: async chatId => (await load()).subagents(chatId),
    stopActivity: async (chatId, id) => (await load()).stopActivity(chatId, id),
    revertPreview: async (chatId, id) => (await load()).revertPreview(chatId, id),
    languageToolStatus: async chatId => (await load()).languageToolStatus(chatId),
    compact: async chatId => (await load()).compact(chatId),
    answerPermission: async (...answer) => (await load()).answerPermission(...answer),
    answerQuestion: async (...answer) => (await load()).answerQuestion(...answer),
    dismissQuestion: async (chatId, id) => (await load()).dismissQuestion(chatId, id),
    rename: async (chatId, title) => (await load()).rename(chatId, title),
    pin: async (chatId, pinned) => (await load()).pin(chatId, pinned),
    archive: async (chatId, archived) => (await load()).archive(chatId, archived),
    remove: async chatId => (await load()).remove(chatId),
    restore: async chatId => (await load()).restore(chatId),

    send: async (chatId, text, files) => (await forWork(chatId)).send(chatId, text, files),
    readSession: async chatId => (await forWork(chatId)).readSession(chatId),
    resend: async (chatId, id) => (await forWork(chatId)).resend(chatId, id),
    revert: async (chatId, id) => (await forWork(chatId)).revert(chatId, id),
    unrevert: async chatId => (await forWork(chatId)).unrevert(chatId),
    duplicate: async chatId => (await forWork(chatId)).duplicate(chatId),
    fork: async (chatId, id) => (await forWork(chatId)).fork(chatId, id),
  };

  /** For what changes the work of a chat: refused once its project lives on a server. */
  async function forWork(chatId: string): Promise<AgentService> {
    await gates.fenceLocalChat(chatId);
    const service = await load();
    if (gates.closing()) throw new Error('application-closing');
    return service;
  }
}
