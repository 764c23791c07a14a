/** The road of a message from the composer to its chat: a slash command is expanded on the way. */
import type { MessageAttachment } from '../../domain/chats/chat-records.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { commandSettingsPatch, type ExpandedCommand, expandCommand } from './expand-command.ts';

type Attachments = readonly MessageAttachment[];

export interface ComposerActionsDeps
  extends Pick<ControllerDeps, 'store' | 'toasts' | 'updateTaskSettings'> {
  disposed(): boolean;
  /** Sends into the chat that is shown, or starts one. */
  sendLocal(text: string, attachments: Attachments, now: boolean): Promise<boolean>;
}

export class ComposerActions {
  readonly #deps: ComposerActionsDeps;
  /** The chats in which a command is on its way: a second Enter must not send it again. */
  readonly #expanding = new Set<string | null>();

  constructor(deps: ComposerActionsDeps) {
    this.#deps = deps;
  }

  /** With `now` a running turn is stopped for the message. Answers whether it was handed over. */
  async send(text: string, attachments: Attachments, now = false): Promise<boolean> {
    const { store, toasts } = this.#deps;
    if (this.#deps.disposed()) return false;
    let expanded: ExpandedCommand | null;
    try {
      expanded = expandCommand(text, store.get().settings.commands ?? []);
    } catch (error) {
      toasts.report(error);
      return false;
    }
    return expanded
      ? this.#sendCommand(expanded, attachments, now)
      : this.#deps.sendLocal(text, attachments, now);
  }

  async #sendCommand(
    { command, text }: ExpandedCommand,
    attachments: Attachments,
    now: boolean,
  ): Promise<boolean> {
    const chatId = this.#deps.store.get().activeChatId;
    if (this.#expanding.has(chatId)) return false;
    this.#expanding.add(chatId);
    try {
      const patch = commandSettingsPatch(command);
      if (patch && !(await this.#switchSettings(patch, chatId))) return false;
      return await this.#deps.sendLocal(text, attachments, now);
    } finally {
      this.#expanding.delete(chatId);
    }
  }

  /** False also when the task that is shown by then is not the one that the command was typed for. */
  async #switchSettings(patch: Partial<TaskSettings>, chatId: string | null): Promise<boolean> {
    const { store } = this.#deps;
    const updating = this.#deps.updateTaskSettings(patch, chatId);
    // The draft takes a change at once: these are the settings that the command asked for.
    const asked = store.get().draftSettings;
    if (!(await updating) || this.#deps.disposed()) return false;
    const { activeChatId, draftSettings } = store.get();
    return activeChatId === chatId && (chatId !== null || draftSettings === asked);
  }
}
