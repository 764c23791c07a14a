import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { type ExecutionTarget, executionTargetOf } from '../../../../domain/tasks/task-settings.ts';
import type { AgentPort } from './agent-port.ts';

export interface ExecutionRouterOptions {
  /** Also finds chats that were put away. */
  readonly chat: (chatId: string) => ChatRecord | null;
  readonly backends: Readonly<Record<ExecutionTarget['kind'], AgentPort>>;
  readonly unknownChat: () => Error;
}

/** Finds whoever runs a chat. It remembers nothing: chats come and go between two calls. */
export class ExecutionRouter {
  readonly #options: ExecutionRouterOptions;

  constructor(options: ExecutionRouterOptions) {
    this.#options = options;
  }

  forChat(chatId: string): AgentPort {
    const { chat, backends, unknownChat } = this.#options;
    const stored = chat(chatId);
    if (!stored) throw unknownChat();
    return backends[executionTargetOf(stored.settings).kind];
  }
}
