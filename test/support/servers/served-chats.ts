/** Chats on a server with what the user sees of them, and what is written for it. */
import { expect } from 'vitest';
import type { AgentEvent } from '../../../src/domain/agent/agent-events.ts';
import type { ChatStatus } from '../../../src/domain/chats/chat-records.ts';
import type { MessagePart } from '../../../src/domain/chats/message-parts.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../src/domain/tasks/task-settings.ts';
import { STAND_IN_MODELS } from '../../../stand-ins/router/models.ts';
import type { ModelScript } from '../../../stand-ins/router/script.ts';
import { PATIENCE_MS } from '../patience.ts';
import { chatsOnServer } from './chats-on-server.ts';

export async function servedChats(script: ModelScript) {
  const chats = await chatsOnServer('opencode', script);
  const { store, database } = chats;
  const told: AgentEvent[] = [];
  const start = () => {
    const started = chats.start();
    started.events.subscribe(event => told.push(event));
    return started;
  };
  let service = start();
  const tools = { ...DEFAULT_TASK_SETTINGS.tools, browser: false, documents: false };
  return {
    ...chats,
    told,
    get service() {
      return service;
    },
    restart() {
      service = start();
      return service;
    },
    /** Moves with everything that is written into the store. */
    written: () => database.prepare('PRAGMA data_version').get()?.data_version,
    create: (changes?: Partial<TaskSettings>) =>
      service.sessions.create(chats.settings({ tools, ...changes })),
    /** Gives the agent a task, as another device of the user's would. */
    async say(chatId: string, text: string, modelID = STAND_IN_MODELS[0]?.id ?? ''): Promise<void> {
      const { client, binding } = await service.authority.context(chatId);
      const { sessionId: sessionID, directory } = binding;
      const model = { providerID: 'tarn', modelID };
      const parts = [{ type: 'text', text } as const];
      const { error } = await client.v2.session.promptAsync({ sessionID, directory, model, parts });
      if (error) throw new Error('the engine refused the message', { cause: error });
    },
    /** The parts of the last message. */
    lastParts(chatId: string): readonly MessagePart[] {
      const last = store.listMessages(chatId).at(-1);
      return last?.role === 'assistant' ? last.parts : [];
    },
    until: (chatId: string, status: ChatStatus) =>
      expect.poll(() => store.getChat(chatId)?.status, { timeout: PATIENCE_MS }).toBe(status),
  };
}
