/** What the events of a server mean for one of its chats. */
import { z } from 'zod';
import { isRecord } from '../../../../shared/unknown-values.ts';
import { failureText, wasTooLong } from '../../opencode/mapping/error-text.ts';
import type { RemoteBinding } from '../journal-records.ts';
import type { SnapshotServices } from '../snapshots/snapshot-services.ts';
import type { SubagentSessions } from '../sub-agents/subagent-sessions.ts';
import type { LiveChats } from './live-chats.ts';

/** The others tell of the engine itself, often dozens at once. */
const ABOUT_CHATS = /^(?:session|message|permission|question|todo|server)\./;
/** They mark the steps of an answer and are never shown. */
const MARKS: ReadonlySet<unknown> = new Set(['step-start', 'step-finish', 'snapshot']);
const TEXTS: ReadonlySet<unknown> = new Set(['text', 'reasoning']);

const envelope = z.object({
  type: z.string(),
  properties: z.record(z.string(), z.unknown()).catch({}),
});

const words = z.object({
  messageID: z.string(),
  partID: z.string(),
  field: z.literal('text'),
  delta: z.string(),
});

type Properties = z.infer<typeof envelope>['properties'];

export interface EventServices {
  readonly services: SnapshotServices;
  readonly live: LiveChats;
  readonly subagents: SubagentSessions;
}

export class ServerEvents {
  readonly #services: SnapshotServices;
  readonly #live: LiveChats;
  readonly #subagents: SubagentSessions;

  constructor({ services, live, subagents }: EventServices) {
    this.#services = services;
    this.#live = live;
    this.#subagents = subagents;
  }

  /** Fails only when the store does. */
  take(chatId: string, value: unknown): void {
    const { data: event } = envelope.safeParse(value);
    const binding = this.#services.state.bindings.get(chatId);
    if (!event || !binding || !ABOUT_CHATS.test(event.type)) return;
    const { type, properties } = event;
    if (type === 'server.connected') this.#live.sessionOf(chatId).lostEvents();
    if (type === 'server.connected' || type === 'server.heartbeat') return;
    this.#noteRequest(type, properties);
    if (type === 'session.deleted') {
      this.#sessionDeleted(binding, properties);
      return;
    }
    const sessionId = sessionOf(properties);
    if (type === 'session.created' || type === 'session.updated') {
      this.#subagents.adopt(binding, properties.info);
    }
    if (sessionId === undefined) this.#services.queueRefresh(chatId);
    else if (sessionId === binding.sessionId) this.#takeOwn(chatId, type, properties);
    else if (this.#subagents.isKnown(binding, sessionId) && !isStreaming(type, properties)) {
      this.#services.queueRefresh(chatId);
    }
  }

  /** The engine can be unable to list what it asks; its events always have it. */
  #noteRequest(type: string, properties: Properties): void {
    const { requests } = this.#services;
    if (type === 'permission.asked') requests.asked(properties);
    const { requestID } = properties;
    if (type === 'permission.replied' && typeof requestID === 'string') {
      requests.answered(requestID);
    }
  }

  #sessionDeleted(binding: RemoteBinding, properties: Properties): void {
    const { sessionDeleted, queueRefresh } = this.#services;
    const sessionId = sessionOf(properties);
    if (sessionId === binding.sessionId) sessionDeleted(binding.chatId);
    else if (sessionId === undefined || this.#subagents.isKnown(binding, sessionId)) {
      queueRefresh(binding.chatId);
    }
  }

  #takeOwn(chatId: string, type: string, properties: Properties): void {
    const session = this.#live.sessionOf(chatId);
    const { messageID, partID } = properties;
    switch (type) {
      case 'message.part.delta': {
        const { data } = words.safeParse(properties);
        if (data && session.takeWords(data.messageID, data.partID, data.delta)) {
          this.#live.changed(chatId);
        }
        return;
      }
      case 'message.part.updated': {
        const { part } = properties;
        if (isRecord(part) && MARKS.has(part.type)) return;
        if (session.takePart(part) && session.turn) this.#live.changed(chatId);
        else this.#services.queueRefresh(chatId);
        return;
      }
      case 'message.updated':
        if (session.takeMessage(properties.info)) this.#live.changed(chatId);
        if (isStreaming(type, properties)) return;
        this.#live.flush(chatId);
        break;
      case 'message.removed':
        if (typeof messageID === 'string') session.removeMessage(messageID);
        break;
      case 'message.part.removed':
        if (typeof messageID === 'string' && typeof partID === 'string') {
          session.removePart(messageID, partID);
        }
        break;
      case 'session.error':
        this.#failed(chatId, properties.error);
        break;
      case 'session.idle':
        this.#live.flush(chatId);
        break;
    }
    this.#services.queueRefresh(chatId);
  }

  /** Of a model that isn't there, for instance, the session itself says nothing. */
  #failed(chatId: string, error: unknown): void {
    const reason = wasTooLong(error) ? null : failureText(error);
    if (reason !== null) this.#live.sessionOf(chatId).fail(reason);
  }
}

/** More of the same will follow: there is nothing new to read. */
function isStreaming(type: string, { info, part }: Properties): boolean {
  if (type === 'message.part.delta') return true;
  if (type === 'message.part.updated') {
    return isRecord(part) && (TEXTS.has(part.type) || MARKS.has(part.type));
  }
  if (type !== 'message.updated' || !isRecord(info) || !isRecord(info.time)) return false;
  return info.time.completed === undefined;
}

function sessionOf({ info, part, sessionID }: Properties): string | undefined {
  const named = [sessionID, ...[info, part].map(value => isRecord(value) && value.sessionID)];
  const id =
    named.find(value => typeof value === 'string') ?? (isRecord(info) ? info.id : undefined);
  return typeof id === 'string' ? id : undefined;
}
