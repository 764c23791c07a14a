/**
 * Cards for actions that other services of the application do for an agent. Such a service asks
 * first, waits, and then has to look again: the answer may come minutes later.
 */
import { randomBytes } from 'node:crypto';
import { isBusy } from '../../../../domain/chats/chat-rules.ts';
import type {
  PermissionDecision,
  PermissionPart,
  ToolKind,
} from '../../../../domain/chats/message-parts.ts';
import type { ActionLabel } from '../../../../domain/permissions/permission-cards.ts';
import { isTaskToolEnabled } from '../../../../domain/tasks/task-settings.ts';
import { redactSecrets } from '../../log/secrets.ts';
import type { AgentContext, ChatSession } from '../agent-context.ts';
import { readOnlyAgent } from '../chats/chat-agent.ts';
import { latestAnswer } from '../sessions/session-state.ts';
import type { ApprovalServices } from './approval-services.ts';
import { CANCEL_NOTE_LABELS, CANCEL_NOTES } from './cancel-notes.ts';
import type { ApprovalResult } from './external-actions.ts';
import type { UserAnswer } from './permission-answer.ts';
import { chatSettingsKey } from './task-chat.ts';

const NOT_LOADED = 'Задача не загружена, откройте её и повторите';

const HOST_APPROVAL_TIMEOUT_MS = 10 * 60_000;

export interface ExternalAction {
  readonly summary: string;
  readonly detail: string;
  readonly resource: string;
  readonly kind: ToolKind;
  readonly actionLabel?: ActionLabel;
  /** What an answer for the whole chat covers; the resource when absent. */
  readonly covers?: string;
}

export interface ApprovalOptions {
  /** The task's approval mode may allow it. */
  readonly auto?: boolean;
  /** An answer for the whole chat is remembered here, not by the service that asks. */
  readonly rememberKind?: boolean;
  readonly outsideSandbox?: boolean;
}

interface OpenCard extends ChatSession {
  readonly kind: ToolKind;
  /** Null: there is no answer of the user's, and the note says why. */
  end(decision: PermissionDecision | null, note: string): void;
}

export class ExternalApprovals {
  readonly #services: ApprovalServices;
  readonly #context: AgentContext;
  readonly #open = new Map<string, OpenCard>();

  constructor(services: ApprovalServices) {
    this.#services = services;
    this.#context = services.context;
  }

  /** The session is the own one of the chat that asks. */
  async approveExternalAction(
    sid: string,
    action: ExternalAction,
    signal?: AbortSignal,
    options: ApprovalOptions = {},
  ): Promise<ApprovalResult> {
    const { auto = true, rememberKind = true } = options;
    const state = this.#context.sessions.get(sid);
    const chat = state && this.#context.chat(state.chatId);
    if (!state || !chat) return denial(NOT_LOADED);
    if (signal?.aborted) return denial('запрос отменён');
    // A card would make a task look as if it went on.
    if (state.stopped || !isBusy(chat.status)) return denial(CANCEL_NOTES.taskStopped);
    if (auto && chat.settings.approvals === 'auto') {
      return { decision: 'allow', ...(!rememberKind && { scope: 'once' }) };
    }
    if (rememberKind && state.remembered.has(outsideKey(action))) return { decision: 'allow' };
    return this.#ask({ sid, state }, action, signal, options);
  }

  hasOpen(chatId: string): boolean {
    return this.#openOf(chatId).length > 0;
  }

  /** Takes the user's answer; tells whether the chat has such a card. */
  answer(chatId: string, id: string, { decision, note }: UserAnswer): boolean {
    const card = this.#open.get(id);
    if (card?.state.chatId !== chatId) return false;
    card.end(decision, note);
    return true;
  }

  /** Denies the open cards of the chat, or of all chats. */
  cancelHostApprovals(chatId: string | null, note: string): void {
    for (const card of this.#openOf(chatId)) card.end(null, note);
  }

  /** After a change of the chat's settings. */
  refresh(chatId: string): void {
    const settings = this.#context.chat(chatId)?.settings;
    const isOff = ({ kind }: OpenCard) =>
      !settings ||
      readOnlyAgent(this.#context, settings) ||
      ((kind === 'computer' || kind === 'browser') && !isTaskToolEnabled(settings, kind));
    for (const card of this.#openOf(chatId).filter(isOff))
      card.end(null, CANCEL_NOTES.toolDisabled);
  }

  #openOf(chatId: string | null): readonly OpenCard[] {
    return [...this.#open.values()].filter(
      ({ state }) => chatId === null || state.chatId === chatId,
    );
  }

  #ask(
    session: ChatSession,
    action: ExternalAction,
    signal: AbortSignal | undefined,
    { rememberKind = true, outsideSandbox = true }: ApprovalOptions,
  ): Promise<ApprovalResult> {
    const { sid, state } = session;
    const { chatId } = state;
    const id = `host_${randomBytes(6).toString('hex')}`;
    const settings = chatSettingsKey(this.#context, chatId);
    const part = cardOf(id, action, outsideSandbox);
    state.permissions.set(id, { part, messageID: latestAnswer(state)?.id ?? '' });
    const { promise, resolve } = Promise.withResolvers<ApprovalResult>();

    const end = (decision: PermissionDecision | null, note: string) => {
      if (!this.#open.delete(id)) return;
      clearTimeout(timer);
      signal?.removeEventListener('abort', cancel);
      const entry = state.permissions.get(id);
      if (entry?.part.decision === null) {
        const noteLabel = decision === null ? CANCEL_NOTE_LABELS.get(note) : undefined;
        const decided = { decision: decision ?? 'reject', note, ...(noteLabel && { noteLabel }) };
        entry.part = { ...entry.part, ...decided };
      }
      const isForChat = decision === 'chat' && settings === chatSettingsKey(this.#context, chatId);
      if (isForChat && rememberKind) state.remembered.add(outsideKey(action));
      this.#services.resume(state);
      if (this.#context.sessions.get(sid) === state) this.#services.rebuild(sid);
      resolve(resultOf(decision, note, rememberKind));
    };
    const cancel = () => end(null, CANCEL_NOTES.cancelled);
    const timer = setTimeout(
      () => end(null, CANCEL_NOTES.timedOut),
      HOST_APPROVAL_TIMEOUT_MS,
    ).unref();
    signal?.addEventListener('abort', cancel, { once: true });
    this.#open.set(id, { ...session, kind: action.kind, end });

    this.#context.patchChat(chatId, { status: 'awaiting' });
    this.#services.rebuild(sid);
    return promise;
  }
}

/** What the agent wrote is masked before it is kept. */
function cardOf(id: string, action: ExternalAction, outsideSandbox: boolean): PermissionPart {
  const { summary, resource, detail, kind, actionLabel } = action;
  return {
    type: 'permission',
    id,
    action: redactSecrets(summary),
    resource: redactSecrets(resource),
    detail: redactSecrets(detail),
    kind,
    ...(actionLabel && { actionLabel }),
    outsideSandbox,
    decision: null,
    note: '',
  };
}

function outsideKey({ kind, resource, covers = resource }: ExternalAction): string {
  return JSON.stringify(['outside', kind, covers]);
}

function denial(note: string): ApprovalResult {
  return { decision: 'deny', note };
}

function resultOf(
  decision: PermissionDecision | null,
  note: string,
  rememberKind: boolean,
): ApprovalResult {
  if (decision === null || decision === 'reject') return denial(note);
  return { decision: 'allow', note, ...(!rememberKind && { scope: decision }) };
}
