/** Puts chats away, brings them back, and removes them for good. */
import { rm } from 'node:fs/promises';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { type AgentContext, ENGINE_REQUEST_TIMEOUT_MS } from '../agent-context.ts';
import type { RunningEnvironment } from '../environment/running-environment.ts';
import type { AgentApprovals } from '../permissions/agent-approvals.ts';
import { CANCEL_NOTES } from '../permissions/cancel-notes.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';
import type { AgentTurns } from '../turns/agent-turns.ts';
import type { AgentUndo } from '../undo/agent-undo.ts';

const GUEST_REMOVAL_MS = 60_000;

export interface ChatRemovalParts {
  readonly context: AgentContext;
  readonly prompt: Pick<AgentPrompt, 'directoryOf'>;
  readonly approvals: Pick<AgentApprovals, 'cancelHostApprovals'>;
  readonly sessions: Pick<AgentSessions, 'forgetChat' | 'keepPendingDelete'>;
  readonly turns: Pick<AgentTurns, 'stop'>;
  readonly undo: Pick<AgentUndo, 'forget'>;
}

export class ChatRemoval {
  readonly #parts: ChatRemovalParts;
  readonly #context: AgentContext;

  constructor(parts: ChatRemovalParts) {
    this.#parts = parts;
    this.#context = parts.context;
  }

  async archive(chatId: string, archived: boolean): Promise<void> {
    if (!archived) return this.#context.patchChat(chatId, { archivedAt: null }, { touch: false });
    await this.#putAway(chatId, { archivedAt: Date.now() });
  }

  /** The chat can be restored until it is purged. */
  async remove(chatId: string): Promise<void> {
    if (!this.#context.chat(chatId)) return;
    this.#parts.approvals.cancelHostApprovals(chatId, CANCEL_NOTES.chatRemoved);
    await this.#putAway(chatId, { deletedAt: Date.now() });
  }

  restore(chatId: string): void {
    this.#context.patchChat(chatId, { deletedAt: null }, { touch: false });
  }

  /** The conversation, the engine's session and the work folder go for good. */
  async purge(chatId: string): Promise<void> {
    const { approvals, sessions } = this.#parts;
    const { options, chatToSession, events } = this.#context;
    this.#context.assertLocalChat(chatId);
    approvals.cancelHostApprovals(chatId, CANCEL_NOTES.chatRemoved);
    await this.#stop(chatId);
    const sessionId = chatToSession.get(chatId) ?? options.store.sessionIdOf(chatId);
    const { env } = this.#context;
    const isSessionGone = env && (await this.#removeFromEngine(env, chatId, sessionId));
    if (sessionId && !isSessionGone) sessions.keepPendingDelete(chatId, sessionId);
    // First: nobody would find the folder again once the chat is gone.
    await this.#removeWorkFolder(chatId);
    await this.#context.quiet(`snapshots of ${chatId}`, this.#parts.undo.forget(chatId));
    sessions.forgetChat(chatId, sessionId);
    options.store.removeChat(chatId);
    events.emit({ type: 'chat.removed', chatId });
  }

  /** What its task still changes while it stops is no activity of the chat's. */
  async #putAway(
    chatId: string,
    mark: Pick<ChatRecord, 'archivedAt' | 'deletedAt'>,
  ): Promise<void> {
    const { settling } = this.#context;
    settling.add(chatId);
    try {
      await this.#stop(chatId);
      this.#context.patchChat(chatId, { ...mark, pinned: false }, { touch: false });
    } finally {
      settling.delete(chatId);
    }
  }

  async #stop(chatId: string): Promise<void> {
    if (!this.#context.isChatBusy(chatId)) return;
    await this.#context.quiet(`stop of ${chatId}`, this.#parts.turns.stop(chatId));
  }

  /** Whether the engine has no such session any more. */
  async #removeFromEngine(
    env: RunningEnvironment,
    chatId: string,
    sessionId: string | null,
  ): Promise<boolean> {
    const { driver, runtime, dirs } = env;
    const directory = await this.#context.quiet(
      `folder of ${chatId}`,
      this.#parts.prompt.directoryOf(env, chatId, false),
    );
    const place = directory === null ? {} : { directory };
    const deletion =
      sessionId &&
      (await this.#context.quiet(
        `session of ${chatId}`,
        runtime.client.session.delete(
          { sessionID: sessionId, ...place },
          { signal: AbortSignal.timeout(ENGINE_REQUEST_TIMEOUT_MS) },
        ),
      ));
    // A folder that the host can't see lives in the sandbox alone.
    if (directory !== null && driver.hostPath(directory) === null) {
      await this.#context.quiet(
        `folder of ${chatId}`,
        driver.exec({ command: ['rm', '-rf', '--', directory], timeoutMs: GUEST_REMOVAL_MS }),
      );
    }
    dirs.delete(chatId);
    return Boolean(deletion && !deletion.error);
  }

  async #removeWorkFolder(chatId: string): Promise<void> {
    try {
      await rm(this.#context.workFolder(chatId), { recursive: true, force: true, maxRetries: 3 });
    } catch (error) {
      this.#context.options.log(`work folder of ${chatId}: ${messageOf(error)}`);
    }
  }
}
