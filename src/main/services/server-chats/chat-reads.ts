import type { ChatRecord, MessageRecord } from '../../../domain/chats/chat-records.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import type { RemoteConnections } from '../servers/connections/remote-connections.ts';
import type { Store } from '../store/store.ts';
import type { RemoteAgentAuthority } from './agent-authority.ts';
import type { ServerChatRecords } from './chat-records.ts';
import type { RemoteBinding } from './journal-records.ts';

export interface ChatReadServices {
  readonly store: Pick<Store, 'listMessages'>;
  readonly connections: Pick<RemoteConnections, 'get' | 'environment'>;
  readonly authority: RemoteAgentAuthority;
  readonly records: ServerChatRecords;
  readonly observation: {
    watch(chatId: string): void;
    unwatch(chatId: string): void;
    queueRefresh(chatId: string): void;
  };
  /** Brings the chat to what its server has now. */
  refresh(chatId: string): Promise<readonly MessageRecord[]>;
  log(line: string): void;
}

/** Reads chats from their servers, each once at a time for all who ask. */
export class ServerChatReads {
  readonly #services: ChatReadServices;
  readonly #running = new Map<string, Promise<readonly MessageRecord[]>>();
  /** Something happened in them while they were read. */
  readonly #outdated = new Set<string>();

  constructor(services: ChatReadServices) {
    this.#services = services;
  }

  /** Without its server the chat is as it was last seen. `observe` follows it from now on. */
  async messages(chatId: string, observe = true): Promise<readonly MessageRecord[]> {
    const { authority, connections, records, store } = this.#services;
    if (authority.orphan(chatId)) return records.readOnlyHistory(chatId);
    const binding = authority.binding(chatId);
    if (connections.get(binding.connectionId).status !== 'connected') {
      return store.listMessages(chatId);
    }
    if (!(await this.#isEngineThere(binding))) return store.listMessages(chatId);
    return observe ? this.#follow(chatId) : this.#join(chatId);
  }

  #follow(chatId: string): Promise<readonly MessageRecord[]> {
    this.#services.observation.watch(chatId);
    return this.#join(chatId);
  }

  #join(chatId: string): Promise<readonly MessageRecord[]> {
    return this.#running.get(chatId) ?? this.#read(chatId);
  }

  /** Something happened in the chat: a read that is under way may have missed it. */
  async refreshLater(chatId: string): Promise<void> {
    if (this.#running.has(chatId)) this.#outdated.add(chatId);
    // The next event, or the next look at the chat, tries again.
    else await this.messages(chatId, false).catch(() => {});
  }

  /**
   * The server has done what it was asked for: that counts, whatever becomes of the read.
   * `isEngineThere`: the caller has just seen it at work.
   */
  async refreshAfterMutation(chatId: string, isEngineThere = false): Promise<void> {
    const { observation, log } = this.#services;
    try {
      if (isEngineThere) await this.#follow(chatId);
      else await this.messages(chatId);
    } catch (error) {
      const reason = messageOf(error);
      log(`remote: refresh of ${chatId} after an acknowledged operation: ${reason}`);
      observation.queueRefresh(chatId);
    }
  }

  #read(chatId: string): Promise<readonly MessageRecord[]> {
    const read = this.#services.refresh(chatId).finally(() => {
      if (this.#running.get(chatId) === read) this.#running.delete(chatId);
      if (this.#outdated.delete(chatId)) this.#services.observation.queueRefresh(chatId);
    });
    this.#running.set(chatId, read);
    return read;
  }

  async #isEngineThere({
    chatId,
    connectionId,
    environmentId,
    generation,
  }: RemoteBinding): Promise<boolean> {
    if (environmentId === null) return true;
    const { authority, connections, observation } = this.#services;
    const environment = await connections.environment(connectionId, environmentId);
    const now = authority.binding(chatId);
    // It has gone on in another environment meanwhile.
    if (now.environmentId !== environmentId || now.generation !== generation) return false;
    if (environment.generation !== generation) {
      this.#show(chatId, 'error');
      return false;
    }
    if (environment.status === 'ready' || environment.status === 'running') return true;
    this.#show(chatId, environment.status === 'quarantined' ? 'error' : 'stopped');
    observation.unwatch(chatId);
    return false;
  }

  /** Seen twice, it is nothing new. */
  #show(chatId: string, status: ChatRecord['status']): void {
    const chat = this.#services.authority.chat(chatId);
    if (chat.status === status && chat.remotePolicy === 'server') return;
    this.#services.records.patch(chatId, { status, remotePolicy: 'server' }, false);
  }
}
