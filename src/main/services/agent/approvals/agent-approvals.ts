/** Answers the engine's requests for leave: by the task's settings where they decide, else by the user. */
import type { AnsweredBy, PermissionDecision } from '../../../../domain/message-parts.ts';
import type { PermissionAction } from '../../../../domain/permission-rules.ts';
import { notAvailable } from '../../../core/not-available.ts';
import type { EnginePermission } from '../../opencode/engine-records.ts';
import type { AgentContext } from '../agent-context.ts';
import type { RunningEnvironment } from '../running-environment.ts';
import type { SessionState } from '../session-state.ts';
import type {
  ApprovalResult,
  BrowserCall,
  BrowserTask,
  HostAction,
  PreviewServerCard,
  ScheduleCard,
} from './external-actions.ts';

/** What the approvals need of the prompt: the folder of a chat as the engine sees it. */
export interface ChatDirectories {
  directoryOf(env: RunningEnvironment, chatId: string, create?: boolean): Promise<string>;
}

export class AgentApprovals {
  constructor(
    _context: AgentContext,
    _directories: ChatDirectories,
    /** Publishes the feed of a session anew. */
    _rebuild: (sessionId: string) => void,
  ) {}

  async answerPermission(
    _chatId: string,
    _partId: string,
    _decision: PermissionDecision,
    _note: string,
  ): Promise<void> {
    throw notAvailable('agent approvals');
  }

  permissionDecision(_state: SessionState, _request: EnginePermission): PermissionAction {
    throw notAvailable('agent approvals');
  }

  /** Answers the request by the task's settings, or shows its card. Never fails. */
  async resolveLivePermission(
    _rootId: string,
    _state: SessionState,
    _request: EnginePermission,
  ): Promise<void> {
    throw notAvailable('agent approvals');
  }

  /** After a change of the chat's settings. */
  async refreshPermissions(_chatId: string): Promise<void> {
    throw notAvailable('agent approvals');
  }

  subagentLimit(_state: SessionState): number {
    throw notAvailable('agent approvals');
  }

  startSubagents(
    _rootId: string,
    _state: SessionState,
    _admitted: readonly EnginePermission[],
  ): void {
    throw notAvailable('agent approvals');
  }

  awaitsUser(_state: SessionState): boolean {
    throw notAvailable('agent approvals');
  }

  resumeIfAnswered(_state: SessionState): void {
    throw notAvailable('agent approvals');
  }

  /** After a stop: of these sessions, or of the whole chat. */
  dropQuestions(_rootId: string, _root: SessionState, _sessions: ReadonlySet<string> | null): void {
    throw notAvailable('agent approvals');
  }

  async answerQuestion(
    _chatId: string,
    _partId: string,
    _answers: readonly (readonly string[])[],
    _by?: AnsweredBy,
  ): Promise<void> {
    throw notAvailable('agent approvals');
  }

  async dismissQuestion(_chatId: string, _partId: string): Promise<void> {
    throw notAvailable('agent approvals');
  }

  async approveHostAction(
    _requested: string | null | undefined,
    _action: HostAction,
    _signal?: AbortSignal,
  ): Promise<ApprovalResult> {
    throw notAvailable('agent approvals');
  }

  async browserTask(
    _requested: string,
    _signal: AbortSignal,
    _call: BrowserCall,
  ): Promise<BrowserTask> {
    throw notAvailable('agent approvals');
  }

  async approveConnectorAction(
    _id: string,
    _tool: string,
    _args: unknown,
    _signal?: AbortSignal,
  ): Promise<ApprovalResult> {
    throw notAvailable('agent approvals');
  }

  async approveConnectorSpawn(_id: string, _signal?: AbortSignal): Promise<ApprovalResult> {
    throw notAvailable('agent approvals');
  }

  async approvePreviewServer(
    _chatId: string,
    _entry: PreviewServerCard,
    _allowed: boolean,
    _signal?: AbortSignal,
  ): Promise<'once' | 'chat'> {
    throw notAvailable('agent approvals');
  }

  async approveTerminal(
    _chatId: string,
    _kind: 'read' | 'run',
    _detail: string,
    _signal?: AbortSignal,
  ): Promise<void> {
    throw notAvailable('agent approvals');
  }

  async approveSchedule(
    _chatId: string,
    _card: ScheduleCard,
    _detail: string,
    _signal?: AbortSignal,
  ): Promise<void> {
    throw notAvailable('agent approvals');
  }

  /** Denies the open cards of the chat, or of all chats. */
  cancelHostApprovals(_chatId: string | null, _note: string): void {
    throw notAvailable('agent approvals');
  }
}
