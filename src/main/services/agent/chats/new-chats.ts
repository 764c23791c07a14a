/** Makes the chats of this computer: new ones, copies, and forks of a conversation. */

import { stopCopiedMessage } from '../../../../domain/agent/interruption.ts';
import { chatIdForRequest, newChatId } from '../../../../domain/chats/chat-ids.ts';
import type {
  ChatForkOf,
  ChatRecord,
  MessageRecord,
} from '../../../../domain/chats/chat-records.ts';
import { visibleMessages } from '../../../../domain/chats/chat-rules.ts';
import { derivedChatTitle, UNTITLED_CHAT } from '../../../../domain/chats/chat-titles.ts';
import { DEFAULT_MODEL_ID, implicitDefaultModel } from '../../../../domain/models/model-choice.ts';
import { executionTargetOf, type TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { AgentContext } from '../agent-context.ts';
import type { AgentEnvironment } from '../environment/agent-environment.ts';
import { settingsKey } from '../environment/settings-keys.ts';
import type { AgentSessions } from '../sessions/agent-sessions.ts';

const NOTHING_SPENT = { inputTokens: 0, outputTokens: 0, cost: 0, pending: false };

export class NewChats {
  readonly #context: AgentContext;
  readonly #sessions: Pick<AgentSessions, 'snapshotMessages'>;
  readonly #environment: Pick<AgentEnvironment, 'assertEnvironmentFor'>;

  constructor(
    context: AgentContext,
    sessions: Pick<AgentSessions, 'snapshotMessages'>,
    environment: Pick<AgentEnvironment, 'assertEnvironmentFor'>,
  ) {
    this.#context = context;
    this.#sessions = sessions;
    this.#environment = environment;
  }

  /** The same request made again finds its chat. */
  create(settings: TaskSettings, requestId?: string | null): ChatRecord {
    assertLocal(settings);
    const id = chatIdForRequest(requestId);
    const existing = id === null ? null : this.#context.chat(id);
    if (!existing) return this.#store(this.#newChat(settings, requestId));
    const asked = this.#withModel(settings, existing.settings.modelId);
    if (settingsKey(asked) !== settingsKey(existing.settings)) {
      throw new Error('create-request-conflict');
    }
    return existing;
  }

  /**
   * Refused, with nothing stored, while another chat works in a different environment. What
   * `alsoStore` writes lands together with the chat, or keeps it from being made.
   */
  createScheduled(
    settings: TaskSettings,
    title: string,
    alsoStore: (chatId: string) => void,
  ): ChatRecord {
    assertLocal(settings);
    const chat = { ...this.#newChat(settings), title, titleLabel: null };
    this.#environment.assertEnvironmentFor(chat);
    return this.#store(chat, [], alsoStore);
  }

  /** A chat with the same settings and no conversation. */
  duplicate(chatId: string): ChatRecord {
    const source = this.#source(chatId);
    return this.#store({ ...this.#newChat(source.settings), ...derivedChatTitle(source, 'copy') });
  }

  /** The conversation up to the message, or all of it; the engine hears of it with the first task. */
  fork(chatId: string, messageId: string | null): ChatRecord {
    const source = this.#source(chatId);
    const feed = this.#sessions.snapshotMessages(chatId);
    const visible = visibleMessages(feed, source.revertedFrom);
    const last = messageId === null ? visible.length - 1 : indexOf(visible, messageId);
    const nextRequest = feed.slice(last + 1).find(({ role }) => role === 'user');
    const fork = {
      ...this.#newChat(source.settings),
      ...derivedChatTitle(source, 'fork'),
      folder: source.folder,
      forkSource: source.id,
      forkOf: this.#originOf(source, nextRequest?.id),
    };
    return this.#store(fork, visible.slice(0, last + 1).map(copiedMessage));
  }

  #originOf(source: ChatRecord, beforeMessageId: string | undefined): ChatForkOf | null {
    const { chatToSession, options } = this.#context;
    const sessionId = chatToSession.get(source.id) ?? options.store.sessionIdOf(source.id);
    if (sessionId) {
      return { sessionId, beforeMessageId: beforeMessageId ?? null, chatId: source.id };
    }
    // A fork that has not worked yet only shows what its own source can tell.
    const { forkOf } = source;
    return forkOf
      ? { ...forkOf, beforeMessageId: beforeMessageId ?? forkOf.beforeMessageId }
      : null;
  }

  #source(chatId: string): ChatRecord {
    this.#context.assertLocalChat(chatId);
    const source = this.#context.chat(chatId);
    if (!source) throw new Error('unknown chat');
    return source;
  }

  #newChat(settings: TaskSettings, requestId?: string | null): ChatRecord {
    const now = Date.now();
    return {
      id: newChatId(requestId),
      title: UNTITLED_CHAT,
      titleLabel: { kind: 'untitled' },
      createdAt: now,
      updatedAt: now,
      pinned: false,
      folder: settings.folders[0]?.path ?? null,
      status: 'idle',
      settings: this.#withModel(settings),
      cost: 0,
    };
  }

  #withModel(settings: TaskSettings, known = ''): TaskSettings {
    if (settings.modelId !== '') return settings;
    return { ...settings, modelId: known || implicitModelId(this.#context) };
  }

  #store(
    chat: ChatRecord,
    messages: readonly MessageRecord[] = [],
    alsoStore: (chatId: string) => void = () => {},
  ): ChatRecord {
    const { options, events } = this.#context;
    const { store } = options;
    store.atomic(() => {
      store.putChat(chat, null);
      store.replaceMessages(chat.id, messages);
      alsoStore(chat.id);
    });
    events.emit({ type: 'chat.updated', chat });
    events.emit({ type: 'messages.reset', chatId: chat.id, messages });
    return chat;
  }
}

/** The model of a task that names none. */
export function implicitModelId({ options }: AgentContext): string {
  return implicitDefaultModel(options.models(), options.freeQuota())?.id ?? DEFAULT_MODEL_ID;
}

function assertLocal(settings: TaskSettings): void {
  if (executionTargetOf(settings).kind !== 'local') throw new Error('remote-adapter-required');
}

function indexOf(messages: readonly MessageRecord[], id: string): number {
  const index = messages.findIndex(message => message.id === id);
  if (index < 0) throw new Error('unknown message');
  return index;
}

/** Nothing in a fork still runs, and what its source has spent is not counted twice. */
function copiedMessage(message: MessageRecord): MessageRecord {
  const copy = stopCopiedMessage(message);
  return copy.role === 'assistant' && copy.usage ? { ...copy, usage: NOTHING_SPENT } : copy;
}
