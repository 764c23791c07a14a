/** What a read of the session tells of the last message, and of the work on it. */
import type { ChatStatus } from '../../../../domain/chats/chat-records.ts';
import { wasAborted } from '../../opencode/mapping/error-text.ts';
import type {
  HistoryAnswer,
  HistoryMessage,
} from '../../servers/session-history/history-records.ts';
import type { HistoryRow } from '../../servers/session-history/session-history.ts';
import {
  type IdleReplyMark,
  idleRemoteReply,
  observeIdleRemoteReply,
  type ProjectPromptState,
  reconcileRemoteDelivery,
  remoteChatStatus,
  type ServerSessionState,
} from '../chat-status.ts';
import { type Delivery, STOPPED_BEFORE, type WaitingPrompt } from '../journal-records.ts';

export interface SessionSigns {
  readonly rows: readonly HistoryRow[];
  readonly serverState: ServerSessionState;
  /** When the session last changed. */
  readonly revision: number;
  /** Something waits for the user. */
  readonly waiting: boolean;
  /** The user has stopped the chat. */
  readonly stopped: boolean;
  readonly delivery: Delivery | undefined;
  readonly prompt: WaitingPrompt | undefined;
  /** Its managed server is about to give it another message. */
  readonly queued: boolean;
  readonly mark: IdleReplyMark | undefined;
  /** Why the server could not even begin with the message. */
  readonly failureOf: (messageId: string) => string | undefined;
  /** Whether the answer was already shown as cut off. */
  readonly wasInterrupted: (answerId: string) => boolean;
}

export interface SessionVerdict {
  readonly status: ChatStatus;
  /** Undefined once it is settled. */
  readonly delivery: Delivery | undefined;
  readonly isUnconfirmed: boolean;
  /** Nothing works any more on the last answer, which has not ended. */
  readonly interrupted: boolean;
  readonly mark: IdleReplyMark | undefined;
  /** The message that got no answer, and why. */
  readonly failure:
    | { readonly messageId: string; readonly createdAt: number; readonly error: string }
    | undefined;
}

export function judgeSession(signs: SessionSigns): SessionVerdict {
  const { rows, serverState, waiting, stopped, prompt } = signs;
  const answers = rows.flatMap(({ info }) => (info.role === 'assistant' ? [info] : []));
  const answer = answers.at(-1);
  const request = rows.findLast(({ info }) => info.role === 'user')?.info;
  const failure = failureIn(signs, answers, request);
  const sent =
    failure && failure.messageId === signs.delivery?.messageId ? undefined : signs.delivery;

  const isSeen = sent !== undefined && rows.some(({ info }) => info.id === sent.messageId);
  const isAnswered = ({ parentID, time }: HistoryAnswer) =>
    parentID === sent?.messageId && time.completed !== undefined;
  const reconciled = reconcileRemoteDelivery(sent, {
    serverState,
    userObserved: isSeen,
    replyCompleted: isSeen && answers.some(isAnswered),
    now: Date.now(),
  });

  const idle = idleRemoteReply({
    serverState,
    stopped,
    waiting,
    hasProjectPrompt: prompt !== undefined,
    reply: answer && {
      id: answer.id,
      parentId: answer.parentID,
      completedAt: answer.time.completed,
      error: answer.error,
    },
    lastUserId: request?.id,
    pendingMessageId: sent?.messageId,
  });
  const sighting = idle && { reply: idle.id, revision: signs.revision, now: performance.now() };
  const wasInterrupted = () =>
    answers.some(({ id, parentID }) => parentID === idle?.parentId && signs.wasInterrupted(id));
  const observed = sighting && observeIdleRemoteReply(sighting, signs.mark, wasInterrupted);
  const interrupted = observed?.interrupted ?? false;
  const isSettled = interrupted && isSeen && sent.messageId === idle?.parentId;
  const delivery = isSettled ? undefined : reconciled.delivery;
  const isUnconfirmed = reconciled.unknown && !interrupted;

  const failed = answer?.error && (wasAborted(answer.error) ? 'aborted' : 'failed');
  const status = remoteChatStatus({
    serverState,
    waiting,
    interrupted,
    unconfirmedDelivery: reconciled.unknown,
    unfinishedIdleReply: idle !== undefined,
    hasDelivery: delivery !== undefined,
    projectPrompt: promptState(signs),
    lastFailure: failure ? 'failed' : failed || undefined,
    stopped,
    hasHistory: rows.length > 0,
  });
  return { status, delivery, isUnconfirmed, interrupted, mark: observed?.mark, failure };
}

function promptState({ prompt, queued }: SessionSigns): ProjectPromptState {
  if (prompt?.failed === STOPPED_BEFORE) return 'none';
  if (prompt) return prompt.failed === undefined ? 'queued' : 'refused';
  return queued ? 'queued' : 'none';
}

function failureIn(
  { serverState, failureOf }: SessionSigns,
  answers: readonly HistoryAnswer[],
  request: HistoryMessage | undefined,
): SessionVerdict['failure'] {
  if (serverState !== 'idle' || !request) return undefined;
  if (answers.some(({ parentID }) => parentID === request.id)) return undefined;
  const error = failureOf(request.id);
  if (error === undefined) return undefined;
  return { messageId: request.id, createdAt: request.time.created, error };
}
