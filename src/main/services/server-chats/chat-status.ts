/**
 * What becomes of a message that was given to a server, and how its chat stands. Both are judged anew
 * from what the server shows, so that the same holds after a restart.
 */
import type { ChatStatus } from '../../../domain/chats/chat-records.ts';
import type { Delivery } from './journal-records.ts';

const UNKNOWN_DELIVERY_DELAY_MS = 30_000;
const INCOMPLETE_IDLE_GRACE_MS = 30_000;

export type ServerSessionState = 'idle' | 'busy' | 'retry';
/** A message that waits for its project; "refused" when no retry can help it. */
export type ProjectPromptState = 'none' | 'queued' | 'refused';

export interface DeliverySigns {
  readonly serverState: ServerSessionState;
  /** The server has the message. */
  readonly userObserved: boolean;
  readonly replyCompleted: boolean;
  readonly now: number;
}

export interface ReconciledDelivery {
  /** Undefined once it is settled; the same record when nothing changed. */
  readonly delivery: Delivery | undefined;
  /** Nothing shows that the server works on it, or ever did. */
  readonly unknown: boolean;
}

export function reconcileRemoteDelivery(
  delivery: Delivery | undefined,
  { serverState, userObserved, replyCompleted, now }: DeliverySigns,
): ReconciledDelivery {
  const isIdle = serverState === 'idle';
  const hasEnded = replyCompleted || (userObserved && isIdle && delivery?.state === 'running');
  if (!delivery || hasEnded) return { delivery: undefined, unknown: false };
  if (!isIdle) return { delivery: inState(delivery, 'running'), unknown: false };
  const isLate = now - delivery.createdAt > UNKNOWN_DELIVERY_DELAY_MS;
  if (isLate) return { delivery: inState(delivery, 'unknown'), unknown: true };
  const isFound = userObserved && delivery.state === 'unknown';
  return { delivery: isFound ? inState(delivery, 'accepted') : delivery, unknown: false };
}

function inState(delivery: Delivery, state: Delivery['state']): Delivery {
  return delivery.state === state ? delivery : { ...delivery, state };
}

export interface LastReply {
  readonly id: string;
  readonly parentId: string;
  readonly completedAt?: number | undefined;
  readonly error?: unknown;
}

export interface IdleReplySigns<Reply extends LastReply> {
  readonly serverState: ServerSessionState;
  readonly stopped: boolean;
  /** A question or a request for leave is open. */
  readonly waiting: boolean;
  readonly hasProjectPrompt: boolean;
  readonly reply: Reply | undefined;
  readonly lastUserId: string | undefined;
  readonly pendingMessageId: string | undefined;
}

/** The reply on which nobody works any more, though it has neither ended nor failed. */
export function idleRemoteReply<Reply extends LastReply>(
  signs: IdleReplySigns<Reply>,
): Reply | undefined {
  const { serverState, stopped, waiting, hasProjectPrompt, reply } = signs;
  if (serverState !== 'idle' || stopped || waiting || hasProjectPrompt) return undefined;
  if (!reply || reply.completedAt !== undefined || reply.error) return undefined;
  const isLatest = [signs.lastUserId, signs.pendingMessageId].every(
    id => id === undefined || id === reply.parentId,
  );
  return isLatest ? reply : undefined;
}

export interface IdleReplyMark {
  readonly reply: string;
  /** When the session last changed. */
  readonly revision: number;
  /** By a clock that nobody sets. */
  readonly since: number;
}

export interface IdleReplySighting extends Omit<IdleReplyMark, 'since'> {
  readonly now: number;
}

/** The reply counts as cut off once it has stood unchanged for a while. */
export function observeIdleRemoteReply(
  { reply, revision, now }: IdleReplySighting,
  previous: IdleReplyMark | undefined,
  wasInterrupted: () => boolean,
): { readonly mark: IdleReplyMark; readonly interrupted: boolean } {
  const isSame = previous?.reply === reply && previous.revision === revision;
  const mark = isSame ? previous : { reply, revision, since: now };
  const interrupted = now - mark.since >= INCOMPLETE_IDLE_GRACE_MS || wasInterrupted();
  return { mark, interrupted };
}

export interface ServerChatSigns {
  readonly serverState: ServerSessionState;
  readonly waiting: boolean;
  readonly interrupted: boolean;
  readonly unconfirmedDelivery: boolean;
  readonly unfinishedIdleReply: boolean;
  readonly hasDelivery: boolean;
  readonly projectPrompt: ProjectPromptState;
  readonly lastFailure: 'aborted' | 'failed' | undefined;
  /** The user has stopped the chat. */
  readonly stopped: boolean;
  readonly hasHistory: boolean;
}

export function remoteChatStatus(signs: ServerChatSigns): ChatStatus {
  const { projectPrompt, lastFailure } = signs;
  const isIdle = signs.serverState === 'idle';
  if (signs.waiting) return 'awaiting';
  if (signs.interrupted || signs.unconfirmedDelivery) return 'error';
  if (projectPrompt === 'refused' && isIdle) return 'error';
  if (!isIdle || signs.unfinishedIdleReply || signs.hasDelivery) return 'running';
  if (projectPrompt === 'queued') return 'running';
  if (lastFailure) return lastFailure === 'aborted' ? 'stopped' : 'error';
  if (signs.stopped) return 'stopped';
  return signs.hasHistory ? 'done' : 'idle';
}
