/** The changes that are made on other computers. Each is sent once, and its fate is always told. */
import { randomUUID } from 'node:crypto';
import { z } from 'zod';
import type { DeferredMessage } from '../../../../domain/computers/deferred-message.ts';
import type { PeerMethod } from '../../../../domain/computers/peer-methods.ts';
import { type PeerOutcome, peerChatIdSchema } from '../../../../domain/computers/peer-views.ts';
import { RemoteError } from '../../../../domain/computers/remote-error.ts';
import { isOutcomeUnknown } from '../../../../domain/ports/port-errors.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { PeerClaims } from './peer-claims.ts';
import { DEFERRED_UNCONFIRMED, type PeerOutcomes, settledOutcome } from './peer-outcomes.ts';
import { failureCode, type PeerSession } from './peer-session.ts';
import type { PeerSessions } from './peer-sessions.ts';

const CHANGE_TIMEOUT_MS = 60_000;

const createdReply = z.looseObject({ chat_id: peerChatIdSchema });

/** A message that was kept for the computer, on its way at last. */
interface Dispatch {
  readonly requestId: string;
  /** Runs when nothing but the sending is left. False: it must not be sent any more. */
  readonly beforeDispatch: () => boolean;
}

interface Change {
  readonly deviceId: string;
  readonly chatId: string;
  readonly method: PeerMethod;
  readonly fields?: object;
  readonly dispatch?: Dispatch;
}

type Fate = Pick<PeerOutcome, 'state' | 'error' | 'createdChatId'>;

export class PeerChanges {
  readonly #sessions: PeerSessions;
  readonly #claims: PeerClaims;
  readonly #outcomes: PeerOutcomes;

  constructor(sessions: PeerSessions, claims: PeerClaims, outcomes: PeerOutcomes) {
    this.#sessions = sessions;
    this.#claims = claims;
    this.#outcomes = outcomes;
  }

  compact(deviceId: string, chatId: string): Promise<PeerOutcome> {
    return this.#make({ deviceId, chatId, method: 'chat.compact' });
  }

  /** `expected`: the settings that the change starts from; others over there refuse it. */
  configure(
    deviceId: string,
    chatId: string,
    settings: TaskSettings,
    expected: TaskSettings,
  ): Promise<PeerOutcome> {
    const fields = { settings, expected };
    return this.#make({ deviceId, chatId, method: 'session.configure', fields });
  }

  /** `now`: doesn't wait until the agent has answered the message before. */
  send(
    deviceId: string,
    chatId: string,
    text: string,
    attachments: readonly string[] = [],
    now = false,
  ): Promise<PeerOutcome> {
    const fields = { text, ...(attachments.length > 0 && { attachments }), ...(now && { now }) };
    return this.#make({ deviceId, chatId, method: 'chat.send', fields });
  }

  sendDeferred(
    { id, deviceId, chatId, text }: DeferredMessage,
    beforeDispatch: () => boolean,
  ): Promise<PeerOutcome> {
    const dispatch = { requestId: id, beforeDispatch };
    return this.#make({ deviceId, chatId, method: 'chat.send', fields: { text }, dispatch });
  }

  /** Tells what became of a message that may have been sent before this application ended. */
  async recoverDeferred({ id, deviceId, chatId }: DeferredMessage): Promise<void> {
    const claim = this.#claims.claim(deviceId);
    const session = await this.#sessions.session(deviceId);
    claim.assert();
    const unknown: PeerOutcome = {
      requestId: id,
      deviceId,
      chatId,
      method: 'chat.send',
      state: 'unknown',
      error: DEFERRED_UNCONFIRMED,
    };
    const settled = await settledOutcome(unknown, session);
    claim.assert();
    this.#outcomes.set(settled);
  }

  stop(deviceId: string, chatId: string): Promise<PeerOutcome> {
    return this.#make({ deviceId, chatId, method: 'chat.stop' });
  }

  revert(deviceId: string, chatId: string, messageId: string): Promise<PeerOutcome> {
    const fields = { message_id: messageId };
    return this.#make({ deviceId, chatId, method: 'chat.revert', fields });
  }

  unrevert(deviceId: string, chatId: string): Promise<PeerOutcome> {
    return this.#make({ deviceId, chatId, method: 'chat.unrevert' });
  }

  /** No message: the fork has the whole conversation. */
  fork(deviceId: string, chatId: string, messageId: string | null): Promise<PeerOutcome> {
    const fields = { message_id: messageId };
    return this.#make({ deviceId, chatId, method: 'chat.fork', fields });
  }

  answerQuestion(
    deviceId: string,
    chatId: string,
    partId: string,
    answers: readonly (readonly string[])[],
  ): Promise<PeerOutcome> {
    const fields = { part_id: partId, answers };
    return this.#make({ deviceId, chatId, method: 'decision.question', fields });
  }

  answerPermission(
    deviceId: string,
    chatId: string,
    partId: string,
    decision: 'once' | 'reject',
    code?: string,
  ): Promise<PeerOutcome> {
    const fields = { part_id: partId, decision, ...(code !== undefined && { otp: code }) };
    return this.#make({ deviceId, chatId, method: 'decision.permission', fields });
  }

  /** The new chat takes the project and the settings of `chatId`. */
  createChat(
    deviceId: string,
    chatId: string,
    text: string,
    attachments: readonly string[] = [],
  ): Promise<PeerOutcome> {
    const fields = { text, attachments };
    return this.#make({ deviceId, chatId, method: 'chat.create', fields });
  }

  async #make(change: Change): Promise<PeerOutcome> {
    const { deviceId, chatId, method, fields, dispatch } = change;
    const claim = this.#claims.claim(deviceId);
    const requestId = dispatch?.requestId ?? randomUUID();
    const tell = (fate: Fate): PeerOutcome => {
      const outcome = { requestId, deviceId, chatId, method, ...fate };
      if (claim.isCurrent()) this.#outcomes.set(outcome);
      return outcome;
    };
    tell({ state: 'pending' });
    let session: PeerSession;
    let limits: object;
    try {
      session = await this.#sessions.session(deviceId);
      limits = method === 'session.configure' ? await strictLimits(session) : {};
      claim.assert();
      // What is known not to have been sent must not look as if it may have been.
      if (session.channel.closed) throw new RemoteError('remote-control-channel-closed');
    } catch (error) {
      return tell({ state: 'rejected', error: failureCode(error) });
    }
    try {
      if (dispatch && !dispatch.beforeDispatch()) {
        return tell({ state: 'rejected', error: 'remote-control-deferred-unavailable' });
      }
    } catch (error) {
      tell({ state: 'rejected', error: 'remote-control-deferred-save-failed' });
      throw error;
    }
    const request = { request_id: requestId, chat_id: chatId, ...fields, ...limits };
    const fate = await fateOf(session.request(method, request, CHANGE_TIMEOUT_MS));
    const isDoubtful = dispatch && fate.state === 'unknown';
    return tell(isDoubtful ? { ...fate, error: DEFERRED_UNCONFIRMED } : fate);
  }
}

async function fateOf(reply: Promise<unknown>): Promise<Fate> {
  try {
    const created = createdReply.safeParse(await reply).data?.chat_id;
    return { state: 'done', ...(created !== undefined && { createdChatId: created }) };
  } catch (error) {
    const state = mayHaveHappened(error) ? 'unknown' : 'rejected';
    return { state, error: failureCode(error) };
  }
}

/** Whether the answer to something that was sent is lost. */
export function mayHaveHappened(error: unknown): boolean {
  const code = failureCode(error);
  return (
    code === 'remote-control-channel-closed' ||
    code === 'remote-control-timeout' ||
    isOutcomeUnknown(error)
  );
}

async function strictLimits(session: PeerSession): Promise<object> {
  return (await session.capabilities()).strict_limits ? { strict_limits: true } : {};
}
