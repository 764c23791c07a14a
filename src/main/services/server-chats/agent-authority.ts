import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { sameRemoteSessionBinding } from '../../../domain/servers/server-tasks.ts';
import { executionTargetOf } from '../../../domain/tasks/task-settings.ts';
import { OperationEpochs } from '../../../shared/operation-epochs.ts';
import type { RemoteClients } from '../servers/connections/remote-clients.ts';
import type { RemoteConnections } from '../servers/connections/remote-connections.ts';
import type { Store } from '../store/store.ts';
import type { RemoteAgentJournal } from './agent-journal.ts';
import type { RemoteBinding } from './journal-records.ts';

/** Begins the detached mark of a chat whose session is gone from its server. */
export const SESSION_DELETED = 'deleted-';

const CANCELLED = 'remote-operation-cancelled';

export interface AuthorityOptions {
  readonly store: Pick<Store, 'getChat'>;
  readonly connections: Pick<RemoteConnections, 'list' | 'get' | 'clients'>;
  readonly state: Pick<RemoteAgentJournal, 'bindings' | 'detached'>;
}

/** What it takes to work on a chat of a server. */
export interface ServerChatContext {
  readonly chat: ChatRecord;
  readonly binding: RemoteBinding;
  readonly client: RemoteClients;
}

/**
 * Decides whether a chat may be worked on now, and with which engine. Work that has waited asks
 * again, and fails once a stop, a change of the server or the end of the application overtook it.
 */
export class RemoteAgentAuthority {
  readonly #options: AuthorityOptions;
  readonly #epochs = new OperationEpochs(CANCELLED);
  readonly #policies = new OperationEpochs(CANCELLED);
  readonly #connections = new OperationEpochs(CANCELLED);
  #isClosed = false;

  constructor(options: AuthorityOptions) {
    this.#options = options;
  }

  epoch(chatId: string): number {
    return this.#epochs.version(chatId);
  }

  /** Cancels all that works on the chat now. */
  stop(chatId: string): void {
    this.#epochs.advance(chatId);
  }

  assertEpoch(chatId: string, epoch: number): void {
    this.#epochs.assert(chatId, epoch);
  }

  policyRevision(chatId: string): number {
    return this.#policies.version(chatId);
  }

  /** What was read before of the permissions of the session is out of date. */
  policyChanged(chatId: string): void {
    this.#policies.advance(chatId);
  }

  /** The other servers are no longer connected. */
  retainConnections(connected: ReadonlySet<string>): void {
    this.#connections.retain(connected);
  }

  forgetConnection(connectionId: string): void {
    this.#connections.advance(connectionId);
  }

  /** Gives a check that fails once the server was away, also when it has come back. */
  connectionFence(connectionId: string): () => void {
    this.ready(connectionId);
    const assertSame = this.#connections.capture(connectionId);
    return () => {
      assertSame();
      this.ready(connectionId);
    };
  }

  binding(chatId: string): RemoteBinding {
    const { store, state } = this.#options;
    const binding = state.bindings.get(chatId);
    const chat = store.getChat(chatId);
    const isRemoved = binding
      ? !this.connectionKnown(binding.connectionId)
      : state.detached.has(chatId);
    if (chat && isRemoved) throw new VerdalError('remote-chat-server-removed');
    const target = chat && executionTargetOf(chat.settings);
    const isBound =
      binding &&
      target?.kind === 'remote' &&
      target.connectionId === binding.connectionId &&
      target.directory === binding.directory &&
      (target.environmentId ?? null) === binding.environmentId;
    if (!isBound) throw new VerdalError('unknown-remote-session');
    return binding;
  }

  /** Whether there is no server any more that could be asked about the chat. */
  orphan(chatId: string): boolean {
    const { store, state } = this.#options;
    const chat = store.getChat(chatId);
    if (!chat || executionTargetOf(chat.settings).kind !== 'remote') return false;
    const binding = state.bindings.get(chatId);
    return !binding || !this.connectionKnown(binding.connectionId);
  }

  connectionKnown(connectionId: string): boolean {
    return this.#options.connections.list().some(({ id }) => id === connectionId);
  }

  async context(chatId: string): Promise<ServerChatContext> {
    const chat = this.chat(chatId);
    const binding = this.binding(chatId);
    this.ready(binding.connectionId);
    const { connectionId, directory, environmentId, generation } = binding;
    const client = await this.#options.connections.clients(
      connectionId,
      directory,
      environmentId ?? undefined,
      environmentId === null ? undefined : generation,
    );
    return { chat, binding, client };
  }

  ready(connectionId: string): void {
    if (this.#options.connections.get(connectionId).status === 'connected') return;
    throw new VerdalError('remote-server-disconnected');
  }

  /** Whether the chat is still bound as it was when the work on it began. */
  assertCurrent(binding: RemoteBinding): void {
    const now = this.#options.state.bindings.get(binding.chatId);
    if (!this.#isClosed && now && sameRemoteSessionBinding(now, binding)) return;
    throw new VerdalError('remote-binding-generation-changed');
  }

  chat(chatId: string): ChatRecord {
    const chat = this.#options.store.getChat(chatId);
    if (!chat) throw new VerdalError('unknown-remote-chat');
    return chat;
  }

  close(): void {
    this.#isClosed = true;
    this.#epochs.close();
    this.#policies.close();
    this.#connections.close();
  }
}
