/** What the user does to the turn and the conversation of a chat on a server. */
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import type { AnsweredBy, PermissionDecision } from '../../../../domain/chats/message-parts.ts';
import type { RevertPreview } from '../../../../domain/git/task-changes.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { CloudQuote } from '../../../../domain/servers/cloud-records.ts';
import { readLanguageToolStatus } from '../../opencode/runtime/language-tool-status.ts';
import { answerPermission, answerQuestion } from './answer-requests.ts';
import { appNotice } from './app-notice.ts';
import { compact, revert, unrevert } from './change-history.ts';
import { actionScope, type CloudAction, duplicate, quoteCloudAction } from './cloud-actions.ts';
import { revertPreview } from './revert-preview.ts';
import { stopActivity, stopBound } from './stop-turn.ts';
import type { TurnServices } from './turn-services.ts';

export class RemoteTurnControls {
  readonly #services: TurnServices;

  constructor(services: TurnServices) {
    this.#services = services;
  }

  /** Whatever works on the chat gives up at once; the rest follows when it has. */
  stop(chatId: string): Promise<void> {
    this.#services.authority.stop(chatId);
    return this.#services.ordered(chatId, () => this.stopBound(chatId));
  }

  /** For those whose turn it is already. */
  stopBound(chatId: string): Promise<void> {
    return stopBound(this.#services, chatId);
  }

  stopActivity(chatId: string, activityId: string): Promise<void> {
    return stopActivity(this.#services, chatId, activityId);
  }

  answerPermission(
    chatId: string,
    requestId: string,
    decision: PermissionDecision,
    note: string,
  ): Promise<void> {
    const answer = () => answerPermission(this.#services, chatId, requestId, decision, note);
    return this.#services.ordered(chatId, answer);
  }

  answerQuestion(
    chatId: string,
    requestId: string,
    answers: readonly (readonly string[])[],
    by: AnsweredBy = { kind: 'user' },
  ): Promise<void> {
    const answer = () => answerQuestion(this.#services, chatId, requestId, { answers, by });
    return this.#services.ordered(chatId, answer);
  }

  dismissQuestion(chatId: string, requestId: string): Promise<void> {
    const dismiss = () => answerQuestion(this.#services, chatId, requestId, null);
    return this.#services.ordered(chatId, dismiss);
  }

  /** False: the agent has to hear of it in another way. */
  appNotice(chatId: string, text: string): Promise<boolean> {
    return this.#services.ordered(chatId, () => appNotice(this.#services, chatId, text));
  }

  compact(chatId: string): Promise<void> {
    return compact(this.#services, chatId);
  }

  revertPreview(chatId: string, messageId: string): Promise<RevertPreview> {
    return revertPreview(this.#services, chatId, messageId);
  }

  revert(chatId: string, messageId: string): Promise<void> {
    return revert(this.#services, chatId, messageId);
  }

  unrevert(chatId: string): Promise<void> {
    return unrevert(this.#services, chatId);
  }

  async resend(chatId: string, messageId: string): Promise<void> {
    const feed = await this.#services.messages(chatId);
    const message = feed.find(({ id }) => id === messageId);
    if (message?.role !== 'user') throw new VerdalError('unknown-remote-message');
    if (message.attachments.length > 0) {
      throw new VerdalError('remote-attachments-must-be-selected-again');
    }
    await this.#services.send(chatId, message.text);
  }

  fork(chatId: string, messageId: string | null): Promise<ChatRecord> {
    const { ordered, lifecycle } = this.#services;
    return ordered(chatId, () => lifecycle.forkBound(chatId, messageId));
  }

  duplicate(chatId: string): Promise<ChatRecord> {
    return duplicate(this.#services, chatId);
  }

  /** Null where a copy of the chat costs nothing. */
  quoteCloudAction(
    chatId: string,
    action: CloudAction,
    messageId: string | null,
  ): Promise<CloudQuote | null> {
    return quoteCloudAction(this.#services, chatId, action, messageId);
  }

  actionScope(chatId: string, action: CloudAction, messageId: string | null = null): string {
    return actionScope(this.#services, chatId, action, messageId);
  }

  async languageToolStatus(chatId: string): ReturnType<typeof readLanguageToolStatus> {
    const { authority } = this.#services;
    const { client, binding } = await authority.context(chatId);
    const status = await readLanguageToolStatus(client.v2, binding.directory);
    authority.assertCurrent(binding);
    return status;
  }
}
