/** What goes to the engine with every message, and the folder of the chat that it works in. */

import type { RouterModel } from '../../../../domain/account/router-records.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import { attachmentParts } from './attachment-placement.ts';
import { ChatDirectories } from './chat-directories.ts';
import { copyForkFolder } from './fork-folder.ts';
import type { AttachmentParts, PromptAttachment } from './prompt-parts.ts';
import { type RequestSettings, requestSettings } from './request-settings.ts';
import { systemPrompt } from './system-prompt.ts';

export type { RequestSettings } from './request-settings.ts';

export class AgentPrompt {
  readonly #context: AgentContext;
  readonly #directories: ChatDirectories;

  constructor(context: AgentContext) {
    this.#context = context;
    this.#directories = new ChatDirectories(context);
  }

  /** The facts of the chat as they are now. The directory is that of `directoryOf`. */
  systemPromptFor(chat: ChatRecord, directory: string): Promise<string> {
    return systemPrompt(this.#context, chat, directory);
  }

  /** The chat's folder as the engine sees it. The first time, it is made and gets its skills. */
  directoryOf(env: RunningEnvironment, chatId: string, create = true): Promise<string> {
    return this.#directories.directoryOf(env, chatId, create);
  }

  promptSettings(chat: ChatRecord): RequestSettings {
    return requestSettings(this.#context, chat);
  }

  attachmentParts(
    driver: SandboxDriver,
    directory: string,
    attachments: readonly PromptAttachment[],
    model: RouterModel | null,
  ): Promise<AttachmentParts> {
    return attachmentParts(this.#context, driver, directory, attachments, model);
  }

  /** Gives the names of the folders that were left out because they can be built again. */
  copyForkFolder(
    env: RunningEnvironment,
    from: string,
    to: string,
    directory: string,
  ): Promise<readonly string[]> {
    return copyForkFolder(this.#context, env.driver, { from, to, directory });
  }
}
