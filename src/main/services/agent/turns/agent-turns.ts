/** Sends the requests of a chat to the engine, and stops what the agent does. */
import type { ChatRecord, MessageAttachment } from '../../../../domain/chat-records.ts';
import { notAvailable } from '../../../core/not-available.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentApprovals } from '../approvals/agent-approvals.ts';
import type { AgentEnvironment } from '../environment/agent-environment.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';
import type { PromptAttachment } from '../prompt/prompt-parts.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';

/** The reason that the cards of a stopped task show. */
const TASK_STOPPED = 'Задача остановлена';

/** A file of an earlier message, with the bytes that go again. */
export interface ResendableAttachment extends PromptAttachment {
  readonly id: string;
  readonly data: Uint8Array;
}

export class AgentTurns {
  constructor(
    _context: AgentContext,
    _prompt: AgentPrompt,
    _approvals: AgentApprovals,
    _sessions: AgentSessions,
    _environment: AgentEnvironment,
  ) {}

  /**
   * Ends as soon as the engine has taken the request. One that the application makes itself is
   * `internal`: the feed doesn't show it as the user's.
   */
  async send(
    _chatId: string,
    _text: string,
    _attachments: readonly PromptAttachment[],
    _internal = false,
  ): Promise<void> {
    throw notAvailable('agent turns');
  }

  /** Stops the chat on the user's behalf: what waits for it gives up. */
  async stop(_chatId: string): Promise<void> {
    throw notAvailable('agent turns');
  }

  /** Stops the turn alone. */
  async stopTurn(_chatId: string, _note = TASK_STOPPED, _keepActive = false): Promise<void> {
    throw notAvailable('agent turns');
  }

  /** Stops one subagent, by its session or by a step that it runs; else the chat. */
  async stopActivity(_chatId: string, _activityId: string): Promise<void> {
    throw notAvailable('agent turns');
  }

  /** The files that are still where the task may read them. */
  async resendable(
    _chat: ChatRecord,
    _attachments: readonly MessageAttachment[],
  ): Promise<readonly ResendableAttachment[]> {
    throw notAvailable('agent turns');
  }
}
