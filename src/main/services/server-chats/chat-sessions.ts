/** Brings sessions of servers and chats of this computer together, each pair once. */
import { z } from 'zod';
import { chatIdForRequest } from '../../../domain/chats/chat-ids.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { ServerSessionEntry } from '../../../domain/servers/environments.ts';
import { executionTargetOf, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { digestOf } from '../../../shared/node/digest.ts';
import { isRecord, messageOf } from '../../../shared/unknown-values.ts';
import type { RemoteConnections } from '../servers/connections/remote-connections.ts';
import type { Store } from '../store/store.ts';
import type { RemoteAgentAuthority } from './agent-authority.ts';
import type { RemoteAgentJournal } from './agent-journal.ts';
import { LEGACY_ADMIN_SESSION_TITLE, SCHEDULE_MARKER, sessionSchema } from './agent-protocol.ts';
import type { ServerChatRecords } from './chat-records.ts';
import { sessionKey } from './deletion/remote-agent-deletion.ts';
import { answered } from './engine-answers.ts';
import type { RemoteBinding } from './journal-records.ts';
import type { Attachment } from './lifecycle/attach-session.ts';
import type { RemoteAgentLifecycle } from './lifecycle/remote-agent-lifecycle.ts';

const MAX_CREATE_REQUESTS = 32;
const SESSIONS_MAX = 10_000;
const TITLE_MAX = 300;
const CANCELLED = 'remote-operation-cancelled';

export interface ChatSessionServices {
  readonly store: Pick<Store, 'getChat'>;
  readonly state: Pick<RemoteAgentJournal, 'bindings' | 'createIntents'>;
  readonly connections: Pick<RemoteConnections, 'get' | 'environment' | 'clients'>;
  readonly authority: RemoteAgentAuthority;
  readonly records: ServerChatRecords;
  readonly lifecycle: Pick<RemoteAgentLifecycle, 'createBoundChat' | 'attachBoundSession'>;
  readonly observation: { watch(chatId: string): void };
  /** Whether a session, by its key, was deleted here. */
  forgotten(key: string): boolean;
  closed(): boolean;
  /** Runs when earlier operations of the same key have ended. */
  ordered<T>(key: string, operation: () => Promise<T>): Promise<T>;
}

export class ServerChatSessions {
  readonly #services: ChatSessionServices;
  /** The chat that each request has made, the oldest first. */
  readonly #createdByRequest = new Map<string, string>();
  readonly #attaching = new Map<string, Promise<ChatRecord>>();

  constructor(services: ChatSessionServices) {
    this.#services = services;
  }

  /** The same request gives the same chat. */
  create(settings: TaskSettings, requestId?: string): Promise<ChatRecord> {
    const digest = digestOf(settings);
    return this.#services.ordered(`create:${digest}`, async () => {
      const made = this.#madeBy(requestId);
      if (made?.creationRequest && made.creationRequest.settingsDigest !== digest) {
        throw new VerdalError('create-request-conflict');
      }
      if (made && !made.deletedAt) return made;
      const chat = await this.#services.lifecycle.createBoundChat(settings, digest, requestId);
      if (requestId !== undefined) this.#remember(requestId, chat.id);
      return chat;
    });
  }

  async attach(settings: TaskSettings, attachment: Attachment): Promise<ChatRecord> {
    const { lifecycle, observation, forgotten } = this.#services;
    const target = executionTargetOf(settings);
    if (target.kind !== 'remote') throw new VerdalError('remote-target-required');
    const { connectionId, directory, environmentId = null } = target;
    const { sessionId, observe } = attachment;
    const key = sessionKey({ connectionId, directory, environmentId, sessionId });
    // A list that was read before the deletion would bring the chat back.
    if (forgotten(key)) throw new VerdalError('remote-session-unavailable');
    const running = this.#attaching.get(key);
    if (running) return this.#join(running, key, settings, attachment);

    const attaching = lifecycle.attachBoundSession(settings, attachment);
    this.#attaching.set(key, attaching);
    try {
      const chat = await attaching;
      this.#assertWanted(attachment);
      if (observe) observation.watch(chat.id);
      return chat;
    } finally {
      if (this.#attaching.get(key) === attaching) this.#attaching.delete(key);
    }
  }

  /** The chat of the session, if it has one. */
  attached(binding: Omit<RemoteBinding, 'chatId' | 'generation'>): ChatRecord | null {
    const key = sessionKey(binding);
    const { state, store } = this.#services;
    const bound = [...state.bindings.values()].find(other => sessionKey(other) === key);
    return bound ? store.getChat(bound.chatId) : null;
  }

  /** The chats that work in the server's own engine. */
  attachedTo(
    connectionId: string,
  ): readonly Pick<RemoteBinding, 'chatId' | 'directory' | 'sessionId'>[] {
    const { state, store } = this.#services;
    return [...state.bindings.values()]
      .filter(binding => binding.connectionId === connectionId && binding.environmentId === null)
      .filter(({ chatId }) => store.getChat(chatId) !== null)
      .map(({ chatId, directory, sessionId }) => ({ chatId, directory, sessionId }));
  }

  /** What people and agents have begun there, without subagents and what serves the server itself. */
  async list(
    connectionId: string,
    directory: string,
    environmentId?: string,
  ): Promise<readonly ServerSessionEntry[]> {
    const { authority, connections, state } = this.#services;
    authority.ready(connectionId);
    const isDirect = connections.get(connectionId).kind === 'opencode';
    if (!isDirect && environmentId === undefined) return [];
    const scope: [environmentId?: string, generation?: number] = [];
    if (environmentId !== undefined) {
      const environment = await connections.environment(connectionId, environmentId);
      const isReady = environment.status === 'ready' || environment.status === 'running';
      if (!isReady || environment.directory !== directory) {
        throw new VerdalError('remote-environment-not-ready');
      }
      scope.push(environmentId, environment.generation);
    }
    const { v2 } = await connections.clients(connectionId, directory, ...scope);
    const listed = await answered(
      v2.session.list({ directory, limit: SESSIONS_MAX }),
      'remote-session-list-failed',
    );
    const begun = new Set([...state.createIntents.values()].map(({ requestId }) => requestId));
    return (
      z
        .array(sessionSchema)
        .max(SESSIONS_MAX)
        .parse(listed)
        .filter(session => session.directory === directory && session.parentID === undefined)
        .filter(({ title }) => title !== LEGACY_ADMIN_SESSION_TITLE)
        .filter(({ metadata }) => !isOfServer(metadata))
        // Its chat is being made at this moment.
        .filter(
          ({ metadata }) => !(isRecord(metadata) && begun.has(String(metadata.tarnCreateRequest))),
        )
        .map(({ id, title, time }) => ({ id, title, updatedAt: time.updated }))
    );
  }

  /** Gives a scheduled run its title, unless the chat has got another one. */
  nameRun(chatId: string, title: string): void {
    const chat = this.#services.store.getChat(chatId);
    const name = title.trim().slice(0, TITLE_MAX);
    if (!chat || name === '' || !SCHEDULE_MARKER.test(chat.title)) return;
    this.#services.records.patch(chatId, { title: name });
  }

  async #join(
    running: Promise<ChatRecord>,
    key: string,
    settings: TaskSettings,
    attachment: Attachment,
  ): Promise<ChatRecord> {
    const { authority, observation, closed } = this.#services;
    let chat: ChatRecord;
    try {
      chat = await running;
    } catch (error) {
      // Whoever had begun it doesn't want it any more, and we do.
      const isLeftToUs = messageOf(error) === CANCELLED && attachment.current() && !closed();
      if (!isLeftToUs) throw error;
      if (this.#attaching.get(key) === running) this.#attaching.delete(key);
      return this.attach(settings, attachment);
    }
    this.#assertWanted(attachment);
    if (attachment.title !== undefined) this.nameRun(chat.id, attachment.title);
    if (attachment.observe) observation.watch(chat.id);
    return authority.chat(chat.id);
  }

  #assertWanted({ current }: Attachment): void {
    if (!current() || this.#services.closed()) throw new VerdalError(CANCELLED);
  }

  #madeBy(requestId: string | undefined): ChatRecord | null {
    if (requestId === undefined) return null;
    const chatId = this.#createdByRequest.get(requestId) ?? chatIdForRequest(requestId);
    return chatId ? this.#services.store.getChat(chatId) : null;
  }

  #remember(requestId: string, chatId: string): void {
    this.#createdByRequest.set(requestId, chatId);
    const [oldest] = this.#createdByRequest.keys();
    if (this.#createdByRequest.size > MAX_CREATE_REQUESTS && oldest !== undefined) {
      this.#createdByRequest.delete(oldest);
    }
  }
}

/** The server has made the session for itself. */
function isOfServer(metadata: unknown): boolean {
  return isRecord(metadata) && typeof metadata.tarnControlRequest === 'string';
}
