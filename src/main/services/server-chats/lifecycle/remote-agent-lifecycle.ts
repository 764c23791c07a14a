/**
 * The server side of a chat, from its first session to its next environment. Whatever makes something
 * on a server can be cut off at any point: asked again, it finds what is there and goes on.
 */
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { type Attachment, attachBoundSession } from './attach-session.ts';
import { createBoundChat } from './create-chat.ts';
import { forkBoundary, forkDirect } from './fork-chat.ts';
import { forkManaged } from './fork-environment.ts';
import type { LifecycleServices } from './lifecycle-services.ts';
import { resumeEnvironment } from './resume-environment.ts';

export class RemoteAgentLifecycle {
  readonly #services: LifecycleServices;

  constructor(services: LifecycleServices) {
    this.#services = services;
  }

  /** One at a time for each key, which stands for the settings. */
  createBoundChat(
    settings: TaskSettings,
    createKey: string,
    startRequestId?: string | null,
  ): Promise<ChatRecord> {
    return createBoundChat(this.#services, settings, createKey, startRequestId);
  }

  /** One at a time for each session. */
  attachBoundSession(settings: TaskSettings, attachment: Attachment): Promise<ChatRecord> {
    return attachBoundSession(this.#services, settings, attachment);
  }

  /** The conversation up to the message, or all of it, as a chat of its own. */
  async forkBound(chatId: string, messageId: string | null): Promise<ChatRecord> {
    const { authority, messages } = this.#services;
    const { environmentId, sessionId, directory } = authority.binding(chatId);
    const feed = await messages(chatId);
    const source = authority.chat(chatId);
    const before = forkBoundary(feed, source.revertedFrom, messageId);
    if (environmentId !== null) return forkManaged(this.#services, source, messageId, before);
    return forkDirect(this.#services, source, { sessionID: sessionId, directory, before });
  }

  /** Brings a chat whose environment was stopped to where it can go on. */
  resumeEnvironment(chatId: string): Promise<void> {
    return resumeEnvironment(this.#services, chatId);
  }
}
