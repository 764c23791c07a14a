/**
 * Whether an agent may do what it wants to: by the task's settings where they decide, else by the
 * user, who also answers the agent's questions. A chat is "awaiting" while any of that is open.
 */
import type { AnsweredBy, PermissionDecision } from '../../../../domain/chats/message-parts.ts';
import type { PermissionAction } from '../../../../domain/permissions/permission-rules.ts';
import type { EnginePermission } from '../../opencode/engine-records.ts';
import type { AgentContext } from '../agent-context.ts';
import type { SessionState } from '../sessions/session-state.ts';
import { AgentQuestions } from './agent-questions.ts';
import type { ApprovalServices } from './approval-services.ts';
import { browserTask } from './browser-task.ts';
import {
  approveConnectorAction,
  approveConnectorSpawn,
  type CallerFolder,
} from './connector-approvals.ts';
import { approveHostAction } from './desktop-approval.ts';
import { EnginePermissions } from './engine-permissions.ts';
import type {
  ApprovalResult,
  BrowserTask,
  HostAction,
  PreviewServerCard,
  ScheduleCard,
} from './external-actions.ts';
import { ExternalApprovals } from './external-approvals.ts';
import { allowsUnaskedLine, liveDecision } from './live-decision.ts';
import { approvePreviewServer } from './preview-server-approval.ts';
import { approveSchedule } from './schedule-approval.ts';
import {
  dropPermissions,
  rejectStoppedRequests,
  type StoppedSessions,
} from './stopped-requests.ts';
import { approveTerminal, type TerminalUse } from './terminal-approval.ts';

export class AgentApprovals {
  readonly #context: AgentContext;
  readonly #services: ApprovalServices;
  readonly #permissions: EnginePermissions;
  readonly #questions: AgentQuestions;
  readonly #cards: ExternalApprovals;

  constructor(
    context: AgentContext,
    directories: ApprovalServices['directories'],
    /** Publishes the feed of a session anew. */
    rebuild: (sessionId: string) => void,
  ) {
    this.#context = context;
    const resume = (root: SessionState) => this.resumeIfAnswered(root);
    this.#services = { context, directories, rebuild, resume };
    this.#permissions = new EnginePermissions(this.#services);
    this.#questions = new AgentQuestions(this.#services);
    this.#cards = new ExternalApprovals(this.#services);
  }

  /** Done when the engine, or the service that asked, has the user's answer. */
  async answerPermission(
    chatId: string,
    partId: string,
    decision: PermissionDecision,
    note: string,
  ): Promise<void> {
    const answer = { decision, note };
    if (this.#cards.answer(chatId, partId, answer)) return;
    await this.#permissions.answer(chatId, partId, answer);
  }

  /** The state is that of the chat's own session, also for a request of a subagent. */
  permissionDecision(root: SessionState, request: EnginePermission): PermissionAction {
    return liveDecision(this.#context, root, request);
  }

  allowsUnaskedLine(line: string): boolean {
    return allowsUnaskedLine(this.#context, line);
  }

  /** Answers the request by the task's settings, or shows its card. Never fails. */
  resolveLivePermission(
    rootId: string,
    root: SessionState,
    request: EnginePermission,
  ): Promise<void> {
    return this.#permissions.resolve(rootId, root, request);
  }

  /** After a change of the chat's settings. */
  async refreshPermissions(chatId: string): Promise<void> {
    this.#cards.refresh(chatId);
    const session = this.#context.sessionOf(chatId);
    if (session) await this.#permissions.refresh(session);
  }

  subagentLimit(root: SessionState): number {
    return this.#permissions.subagentLimit(root);
  }

  /** Lets those start that have got a slot. */
  startSubagents(rootId: string, root: SessionState, admitted: readonly EnginePermission[]): void {
    this.#permissions.resolveAll(rootId, root, admitted);
  }

  /** A request that the settings answer, or that waits for its turn, doesn't wait for the user. */
  awaitsUser(root: SessionState): boolean {
    const isAsked = (id: string) => root.permissions.get(id)?.part.decision === null;
    return [...root.pending.keys()].some(isAsked) || this.#questions.hasOpen(root);
  }

  resumeIfAnswered(root: SessionState): void {
    const { chatId } = root;
    if (this.#context.chat(chatId)?.status !== 'awaiting') return;
    if (this.awaitsUser(root) || this.#cards.hasOpen(chatId)) return;
    this.#context.patchChat(chatId, { status: 'running' });
  }

  /**
   * After a stop, of the whole chat or of some of its sessions. The cards are closed at once; done
   * when the engine has let go of the requests too, which a new turn should wait for. Never fails.
   */
  async dropQuestions(
    rootId: string,
    root: SessionState,
    sessions: StoppedSessions,
  ): Promise<void> {
    const dropped = dropPermissions(root, sessions);
    const hadQuestions = this.#questions.expire(root, sessions);
    if (dropped.length > 0 || hadQuestions) {
      this.resumeIfAnswered(root);
      this.#services.rebuild(rootId);
    }
    await rejectStoppedRequests(this.#services, rootId, root, sessions, dropped);
  }

  /** One list of answers for each question of the card, with the options as they are shown. */
  answerQuestion(
    chatId: string,
    partId: string,
    answers: readonly (readonly string[])[],
    by?: AnsweredBy,
  ): Promise<void> {
    return this.#questions.answer(chatId, partId, answers, by);
  }

  dismissQuestion(chatId: string, partId: string): Promise<void> {
    return this.#questions.dismiss(chatId, partId);
  }

  approveHostAction(
    toolSession: string,
    action: HostAction,
    signal?: AbortSignal,
  ): Promise<ApprovalResult> {
    return approveHostAction(this.#context, this.#cards, toolSession, action, signal);
  }

  browserTask(toolSession: string, signal: AbortSignal): Promise<BrowserTask> {
    return browserTask(this.#context, this.#cards, toolSession, signal);
  }

  approveConnectorAction(
    id: string,
    call: { readonly tool: string; readonly args: unknown },
    folder: CallerFolder,
    signal?: AbortSignal,
  ): Promise<ApprovalResult> {
    return approveConnectorAction(this.#context, this.#cards, id, call, folder, signal);
  }

  approveConnectorSpawn(
    id: string,
    folder: CallerFolder,
    signal?: AbortSignal,
  ): Promise<ApprovalResult> {
    return approveConnectorSpawn(this.#context, this.#cards, id, folder, signal);
  }

  /** `isRemembered`: the user has allowed this very command for the whole chat. */
  approvePreviewServer(
    chatId: string,
    server: PreviewServerCard,
    isRemembered: boolean,
    signal?: AbortSignal,
  ): Promise<'once' | 'chat'> {
    return approvePreviewServer(this.#context, this.#cards, chatId, server, isRemembered, signal);
  }

  /** `detail` is the tab to read, or the command to run. Fails when it isn't allowed. */
  approveTerminal(
    chatId: string,
    use: TerminalUse,
    detail: string,
    signal?: AbortSignal,
  ): Promise<void> {
    return approveTerminal(this.#context, this.#cards, chatId, use, detail, signal);
  }

  approveSchedule(
    chatId: string,
    card: ScheduleCard,
    detail: string,
    signal?: AbortSignal,
  ): Promise<void> {
    return approveSchedule(this.#context, this.#cards, chatId, card, detail, signal);
  }

  /** Denies the open cards of actions outside the engine: of the chat, or of all chats. */
  cancelHostApprovals(chatId: string | null, note: string): void {
    this.#cards.cancelHostApprovals(chatId, note);
  }
}
