/** Changes of a chat as a whole. Each is shown at once, and taken back if the host refuses it. */
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { isOutcomeUnknown, VerdalError } from '../../domain/ports/port-errors.ts';
import type { AppState } from '../app/app-state.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { OptimisticChange, OptimisticKey } from '../app/optimistic-runner.ts';
import type { ChatCreation } from './chat-creation.ts';
import { runsOnServer } from './chat-list.ts';
import type { Dispatches } from './sending/dispatches.ts';
import { chatById, patchChat } from './stored-chats.ts';

export interface ChatChangeDeps
  extends Pick<ControllerDeps, 'store' | 'optimistic' | 'ports' | 'toasts' | 'drafts'> {
  readonly creation: ChatCreation;
  readonly dispatches: Dispatches;
}

type ChatsChange = OptimisticChange<AppState['chats']>;

export class ChatChanges {
  readonly #core: ChatChangeDeps;
  /** Changes of chats that the host has not made: a start doesn't take them along. */
  readonly #held = new Map<string, Partial<ChatRecord>>();

  constructor(core: ChatChangeDeps) {
    this.#core = core;
  }

  async rename(chatId: string, words: string): Promise<void> {
    const title = words.trim();
    if (title === '') return;
    await this.#change(chatId, { title, titleLabel: null }, () =>
      this.#agent.rename(chatId, title),
    );
  }

  pin(chatId: string, pinned: boolean): Promise<void> {
    return this.#change(chatId, { pinned }, () => this.#agent.pin(chatId, pinned));
  }

  archive(chatId: string, archived: boolean): Promise<void> {
    if (archived) this.#leave(chatId);
    return this.#change(chatId, { archivedAt: archived ? Date.now() : null }, () =>
      this.#agent.archive(chatId, archived),
    );
  }

  restore(chatId: string): Promise<void> {
    this.#core.creation.clearCancellation(chatId);
    return this.#change(chatId, { deletedAt: null }, () => this.#agent.restore(chatId));
  }

  /** The host has told of the chat, as it made it: the name and the pin that it had here follow. */
  makeHeld(chatId: string): void {
    const held = this.#held.get(chatId);
    this.#held.delete(chatId);
    // As it is shown: a later change may be waiting for the start.
    const shown = held && chatById(this.#core.store.get(), chatId);
    if (!shown) return;
    if (held.title !== undefined) void this.rename(chatId, shown.title);
    if (shown.pinned) void this.pin(chatId, true);
  }

  stop(chatId: string): Promise<void> {
    const { store, creation, dispatches } = this.#core;
    dispatches.cancel(chatId);
    if (creation.isProvisional(chatId)) creation.markCancelled(chatId);
    const told = () => chatById(store.getAuthoritative(), chatId);
    const before = told();
    const stop = async () => {
      await this.#cancel(chatId, 'stop');
      // What the host has told since stands: the chat may be at its next message already.
      return told() === before;
    };
    // A stop that is under way doesn't reach what was sent after it.
    const intent = `stop:${dispatches.count}`;
    return this.#run(controlKey(chatId), patching(chatId, { status: 'stopped' }), stop, intent);
  }

  remove(chatId: string): Promise<void> {
    const chat = chatById(this.#core.store.get(), chatId);
    // A server keeps no deleted chats.
    if (chat && runsOnServer(chat) && !chat.deletedAt) return this.#drop(chatId, 'remove');
    this.#callOff(chatId);
    const patch = { deletedAt: Date.now() };
    const remove = () => this.#cancel(chatId, 'remove');
    return this.#run(controlKey(chatId), patching(chatId, patch), remove, JSON.stringify(patch));
  }

  purge(chatId: string): Promise<void> {
    return this.#drop(chatId, 'purge');
  }

  get #agent() {
    return this.#core.ports.agent;
  }

  /** Waits until the host can know the chat; dropped if the user calls its start off meanwhile. */
  #change(chatId: string, patch: Partial<ChatRecord>, call: () => Promise<void>): Promise<void> {
    const { creation, dispatches } = this.#core;
    const wasPending = creation.isPending(chatId);
    const isCalledOff = () => wasPending && creation.isCancelled(chatId);
    const change = async () => {
      // The start's failure is none of this change, and the user has been told of it.
      await creation.ready(chatId).catch(() => {});
      if (dispatches.disposed) throw new VerdalError('operation-cancelled');
      if (isCalledOff()) return false;
      if (creation.needsStart(chatId))
        this.#held.set(chatId, { ...this.#held.get(chatId), ...patch });
      else await call();
      return true;
    };
    return this.#run(`chat:${chatId}`, patching(chatId, patch), change, JSON.stringify(patch));
  }

  #drop(chatId: string, method: 'remove' | 'purge'): Promise<void> {
    const { creation, drafts } = this.#core;
    this.#callOff(chatId);
    const without: ChatsChange = {
      select: ({ chats }) => chats,
      change: chats => ({ chats: chats.filter(({ id }) => id !== chatId) }),
    };
    return this.#run(controlKey(chatId), without, async () => {
      await this.#cancel(chatId, method);
      creation.dropProvisional(chatId);
      drafts.delete(chatId);
      this.#held.delete(chatId);
    });
  }

  #callOff(chatId: string): void {
    this.#core.dispatches.cancel(chatId);
    this.#core.creation.markCancelled(chatId);
    this.#leave(chatId);
  }

  /** No part of what is taken back: a failure must not pull the user into the chat again. */
  #leave(chatId: string): void {
    this.#core.store.patch(({ activeChatId }) =>
      activeChatId === chatId ? { activeChatId: null } : {},
    );
  }

  async #cancel(chatId: string, method: 'stop' | 'remove' | 'purge'): Promise<void> {
    const { creation } = this.#core;
    try {
      await creation.cancel(chatId, method);
    } catch (error) {
      if (!isOutcomeUnknown(error)) creation.clearCancellation(chatId);
      throw error;
    }
  }

  async #run(
    key: OptimisticKey,
    change: ChatsChange,
    action: () => Promise<unknown>,
    intent?: string,
  ): Promise<void> {
    const { optimistic, toasts } = this.#core;
    await toasts.guarded(optimistic.run(key, change, action, intent), undefined);
  }
}

/** Apart from the other changes: stopping and removing wait for nothing, least of all the start. */
function controlKey(chatId: string): OptimisticKey {
  return `chat-control:${chatId}`;
}

function patching(chatId: string, patch: Partial<ChatRecord>): ChatsChange {
  return { select: ({ chats }) => chats, change: chats => patchChat({ chats }, chatId, patch) };
}
