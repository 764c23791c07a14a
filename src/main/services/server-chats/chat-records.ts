import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { ChatRecord, MessageRecord } from '../../../domain/chats/chat-records.ts';
import { remoteWorkspacePath } from '../../../domain/servers/remote-workspace-path.ts';
import type { MappingContext } from '../opencode/mapping/mapping-context.ts';
import type { Store } from '../store/store.ts';
import type { RemoteAgentAuthority } from './agent-authority.ts';
import type { RemoteAgentJournal } from './agent-journal.ts';

export interface ChatRecordServices {
  readonly store: Pick<Store, 'getChat' | 'putChat' | 'sessionIdOf' | 'listMessages'>;
  readonly state: Pick<RemoteAgentJournal, 'bindings' | 'detached'>;
  readonly authority: RemoteAgentAuthority;
  /** Whether the chat is being put away: what still changes in it is no activity. */
  isSettling(chatId: string): boolean;
  emit(event: AgentEvent): void;
}

/** What this computer keeps of the chats on servers. */
export class ServerChatRecords {
  readonly #services: ChatRecordServices;

  constructor(services: ChatRecordServices) {
    this.#services = services;
  }

  /** `touch`: the chat comes first where chats are listed by their last activity. */
  patch(chatId: string, changes: Partial<ChatRecord>, touch = true): void {
    const { authority } = this.#services;
    const before = authority.chat(chatId);
    const { sessionId } = authority.binding(chatId);
    const isRetitled = changes.title !== undefined && changes.title !== before.title;
    const label = isRetitled ? { titleLabel: null } : {};
    const told = changes.updatedAt ?? (touch ? Date.now() : before.updatedAt);
    const updatedAt = this.#services.isSettling(chatId) ? before.updatedAt : told;
    this.#put({ ...before, ...label, ...changes, updatedAt }, sessionId);
  }

  /** False for a chat that has a server: that one may have to be asked. */
  patchOrphan(chatId: string, changes: Partial<ChatRecord>): boolean {
    const { authority, state, store } = this.#services;
    if (!authority.orphan(chatId)) return false;
    const sessionId = state.bindings.get(chatId)?.sessionId ?? store.sessionIdOf(chatId);
    this.#put({ ...authority.chat(chatId), ...changes }, sessionId);
    return true;
  }

  /** Of a chat without a server, with the reason why it can only be read. */
  readOnlyHistory(chatId: string): readonly MessageRecord[] {
    const { authority, state, store } = this.#services;
    const { updatedAt, settings } = authority.chat(chatId);
    const messages = store.listMessages(chatId);
    const isRemoved = state.detached.has(chatId) || state.bindings.has(chatId);
    return [
      ...messages,
      {
        id: `remote_detached_${chatId}`,
        role: 'assistant',
        createdAt: Math.max(updatedAt, ...messages.map(({ createdAt }) => createdAt)),
        modelId: settings.modelId,
        parts: [],
        status: 'error',
        usage: null,
        error: isRemoved ? 'remote-chat-server-removed' : 'remote-chat-binding-lost',
      },
    ];
  }

  /** Names the files of the server as the windows ask for them. */
  mapping(chatId: string): MappingContext {
    const { directory } = this.#services.authority.binding(chatId);
    const prefix = directory === '/' ? '/' : `${directory}/`;
    return {
      omitUnmappedFiles: true,
      hostPath(path) {
        const relative = path.startsWith(prefix) ? path.slice(prefix.length) : path;
        if (relative === '' || relative.startsWith('/')) return null;
        try {
          return remoteWorkspacePath(chatId, relative);
        } catch {
          return null;
        }
      },
    };
  }

  #put(chat: ChatRecord, sessionId: string | null): void {
    this.#services.store.putChat(chat, sessionId);
    this.#services.emit({ type: 'chat.updated', chat });
  }
}
