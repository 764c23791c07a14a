/** Sends the requests of a chat to the engine, and stops what the agent does. */
import type {
  ChatRecord,
  ChatStatus,
  MessageAttachment,
} from '../../../../domain/chats/chat-records.ts';
import { isBusy, isListed } from '../../../../domain/chats/chat-rules.ts';
import { titleForFirstMessage } from '../../../../domain/chats/chat-titles.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentEnvironment } from '../environment/agent-environment.ts';
import { EnvironmentBusyError } from '../environment/running-environment.ts';
import type { AgentApprovals } from '../permissions/agent-approvals.ts';
import { CANCEL_NOTES } from '../permissions/cancel-notes.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';
import type { PromptAttachment } from '../prompt/prompt-parts.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';
import { readExistingSession } from './chat-session.ts';
import { sendRequest } from './request-sending.ts';
import { type ResendableAttachment, resendableAttachments } from './resendable-attachments.ts';
import type { TurnServices } from './turn-services.ts';
import { sessionOfActivity, stopSubagent, stopTurn } from './turn-stop.ts';

export class AgentTurns {
  readonly #services: TurnServices;
  readonly #context: AgentContext;
  /** Under way, by their chats: what is sent meanwhile waits for their end. */
  readonly #stops = new Map<string, Promise<void>>();

  constructor(
    context: AgentContext,
    prompt: AgentPrompt,
    approvals: AgentApprovals,
    sessions: AgentSessions,
    environment: AgentEnvironment,
    undo: TurnServices['undo'],
  ) {
    this.#context = context;
    this.#services = { context, prompt, approvals, sessions, environment, undo };
  }

  /**
   * Ends as soon as the engine has taken the request; false when the chat no longer wanted it. One
   * that the application makes itself is `internal`: the feed doesn't show it as the user's.
   */
  async send(
    chatId: string,
    text: string,
    attachments: readonly PromptAttachment[],
    internal = false,
  ): Promise<boolean> {
    const context = this.#context;
    const mark = context.stopMark(chatId);
    await this.#stops.get(chatId)?.catch(() => {});
    const chat = context.chat(chatId);
    if (!chat) throw new Error('unknown chat');
    if (!isListed(chat)) throw new Error('chat-archived-or-deleted');
    this.#services.environment.assertEnvironmentFor(chat);
    const end = context.beginSend(chatId);
    const earlier = context.sessionOf(chatId)?.state;
    if (earlier) earlier.awaitsRequest = true;
    try {
      context.cancelled.delete(chatId);
      const title = internal ? null : titleForFirstMessage(chat, text);
      const titled = title === null ? {} : { title, titleLabel: null };
      context.patchChat(chatId, { status: 'running', ...titled });
      const request = { text, attachments, internal };
      const isTaken = await sendRequest(this.#services, chatId, request, mark);
      if (!isTaken) this.#endUnsent(chatId, 'stopped');
      return isTaken;
    } catch (error) {
      // An earlier turn may have ended meanwhile.
      const before = isBusy(chat.status) ? 'done' : chat.status;
      this.#endUnsent(chatId, error instanceof EnvironmentBusyError ? before : 'error');
      throw error;
    } finally {
      if (earlier) earlier.awaitsRequest = false;
      end();
    }
  }

  /** Starts the chat's environment when need be. Without a session no request has reached it. */
  async readSession(chatId: string): Promise<void> {
    const { context, environment, prompt } = this.#services;
    const chat = context.chat(chatId);
    if (!chat || !context.chatToSession.has(chatId)) return;
    environment.assertEnvironmentFor(chat);
    const env = await environment.ensure(chat.settings, chatId);
    const directory = await prompt.directoryOf(env, chatId);
    await readExistingSession(this.#services, { env, chatId, directory });
  }

  /** Stops the chat on the user's behalf: what waits for it gives up. */
  async stop(chatId: string): Promise<void> {
    this.#context.assertLocalChat(chatId);
    this.#context.markStopped(chatId);
    await this.stopTurn(chatId);
  }

  /** Stops the turn alone; `keepActive` leaves the chat's status to the caller. */
  stopTurn(
    chatId: string,
    note: string = CANCEL_NOTES.taskStopped,
    keepActive = false,
  ): Promise<void> {
    const stopping = stopTurn(this.#services, chatId, note, keepActive).finally(() => {
      if (this.#stops.get(chatId) === stopping) this.#stops.delete(chatId);
    });
    this.#stops.set(chatId, stopping);
    return stopping;
  }

  /** Stops one subagent, by its session or by a step that it runs; else the chat. */
  async stopActivity(chatId: string, activityId: string): Promise<void> {
    const [sessionId, state] = sessionOfActivity(this.#context, chatId, activityId) ?? [];
    if (!this.#context.env || sessionId === undefined || !state) return;
    if (state.parent === null) await this.stop(chatId);
    else await stopSubagent(this.#services, sessionId, state);
  }

  /** The files that are still where the task may read them. */
  resendable(
    chat: ChatRecord,
    attachments: readonly MessageAttachment[],
  ): Promise<readonly ResendableAttachment[]> {
    return resendableAttachments(this.#context.workFolder(chat.id), chat, attachments);
  }

  /** What an earlier request has begun goes on, whatever became of this one. */
  #endUnsent(chatId: string, status: ChatStatus): void {
    const chat = this.#context.chat(chatId);
    if (!chat || chat.status === 'stopped') return;
    const isAtWork = this.#context.sessionOf(chatId)?.state.busy === true;
    if (!isAtWork) this.#context.patchChat(chatId, { status });
    else if (!isBusy(chat.status)) this.#context.patchChat(chatId, { status: 'running' });
  }
}
