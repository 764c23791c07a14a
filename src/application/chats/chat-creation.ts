/**
 * Makes a chat of a first message. The window shows it at once, under an id of its own that is also
 * the name of the request: a start whose outcome is in doubt is asked for again, never made twice.
 */
import type { ChatRecord, UserMessage } from '../../domain/chats/chat-records.ts';
import { portErrorCode } from '../../domain/ports/port-errors.ts';
import type { TaskSettings } from '../../domain/tasks/task-settings.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import { withEntry } from '../app/record-changes.ts';
import { provisionalChat } from './sending/provisional-chat.ts';
import { type ChatStartIntent, ProvisionalChats } from './sending/provisional-chats.ts';
import { StartRequests } from './sending/start-requests.ts';

export type CreationDeps = Pick<
  ControllerDeps,
  'store' | 'ports' | 'toasts' | 'history' | 'drafts'
>;

export class ChatCreation {
  readonly #core: CreationDeps;
  readonly #provisional = new ProvisionalChats();
  readonly #requests: StartRequests;
  /** The last of what is done to each provisional chat, one thing after another. */
  readonly #pending = new Map<string, Promise<unknown>>();
  /** Stopped, removed or purged by the user: their start is no longer wanted. */
  readonly #cancelled = new Set<string>();
  #disposed = false;

  constructor(core: CreationDeps) {
    this.#core = core;
    this.#requests = new StartRequests(core, this.#provisional, id => this.#isWanted(id));
  }

  /** Lists and opens the chat; answers its id. */
  beginDraft(settings: TaskSettings, text: string): string {
    const chat = provisionalChat(settings, text);
    this.#provisional.setState(chat.id, 'draft');
    this.#core.history.markLoaded(chat.id);
    this.#core.store.patch(({ chats, messages, ui }) => ({
      activeChatId: chat.id,
      chats: [...chats, chat],
      messages: withEntry(messages, chat.id, []),
      ui: { ...ui, view: 'task' },
    }));
    return chat.id;
  }

  isProvisional(chatId: string): boolean {
    return this.#provisional.has(chatId);
  }

  /** Whether the host has told of the chat: before that there is nothing to read of it. */
  isReported(chatId: string): boolean {
    return !this.isProvisional(chatId) || this.#provisional.intentOf(chatId)?.seen !== undefined;
  }

  isPending(chatId: string): boolean {
    return this.#pending.has(chatId);
  }

  isCancelled(chatId: string): boolean {
    return this.#cancelled.has(chatId);
  }

  markCancelled(chatId: string): void {
    this.#cancelled.add(chatId);
  }

  clearCancellation(chatId: string): void {
    this.#cancelled.delete(chatId);
  }

  /** Runs when what was begun for the chat before is over, however that ended. */
  inTurn<Result>(chatId: string, work: () => Promise<Result>): Promise<Result> {
    const earlier = this.#pending.get(chatId) ?? Promise.resolve();
    const turn = earlier.then(work, work).finally(() => {
      if (this.#pending.get(chatId) === turn) this.#pending.delete(chatId);
    });
    this.#pending.set(chatId, turn);
    return turn;
  }

  /** The host has not made the chat, and no request to do so is open. */
  needsStart(chatId: string): boolean {
    return this.isProvisional(chatId) && !this.#provisional.intentOf(chatId);
  }

  prepare(chatId: string, settings: TaskSettings, shown: UserMessage): ChatStartIntent {
    return this.#provisional.prepare(chatId, settings, shown);
  }

  start(chatId: string, intent: ChatStartIntent): Promise<void> {
    return this.#requests.start(chatId, intent);
  }

  discardIntent(chatId: string, intent: ChatStartIntent): void {
    this.#provisional.discard(chatId, intent);
  }

  /** Waits for the chat's start, and fails as it does. With `recover` a doubt is cleared first. */
  async ready(chatId: string, { recover = false } = {}): Promise<void> {
    const pending = this.#pending.get(chatId);
    if (!recover) await pending;
    else if (pending) await this.#unlessShown(chatId, pending);
    else if (this.#isUncertain(chatId)) await this.inTurn(chatId, () => this.recover(chatId));
  }

  /** To be called in the chat's turn, before a further message goes to it. */
  recover(chatId: string): Promise<void> {
    return this.#unlessShown(chatId, this.#requests.repeat(chatId));
  }

  /** The host can be heard again: every start in doubt is asked for once more. */
  reconcile(): void {
    for (const chatId of this.#provisional.withIntent()) {
      if (!this.#isUncertain(chatId) || this.isPending(chatId)) continue;
      this.inTurn(chatId, () => this.#requests.repeat(chatId)).catch(error => {
        if (this.#isWanted(chatId)) this.#core.toasts.report(error);
      });
    }
  }

  /** Tells the host, if it can know the chat. */
  async cancel(chatId: string, method: 'stop' | 'remove' | 'purge'): Promise<void> {
    if (this.#provisional.stateOf(chatId) === 'draft') return;
    const intent = this.#provisional.intentOf(chatId);
    try {
      await this.#core.ports.agent[method](chatId);
    } catch (error) {
      const isNowhere = portErrorCode(error) === 'unknown-chat' && !this.isReported(chatId);
      // A request that is still on its way may yet make the chat.
      if (!isNowhere || !this.isCancelled(chatId) || this.isPending(chatId)) throw error;
      this.#provisional.setState(chatId, 'draft');
      if (intent) this.#requests.takeBack(chatId, intent);
    }
    // A start that is on its first way learns of it by its own answer.
    if (intent && intent.phase !== 'creating' && this.isCancelled(chatId)) {
      this.#provisional.discard(chatId, intent);
    }
  }

  observe(chat: ChatRecord): void {
    this.#provisional.observe(chat);
  }

  /** A list of the host, followed by the chats that it doesn't know yet. */
  retain(chats: readonly ChatRecord[]): readonly ChatRecord[] {
    for (const chat of chats) this.observe(chat);
    const listed = new Set(chats.map(({ id }) => id));
    const stored = this.#core.store.getAuthoritative().chats;
    return [...chats, ...stored.filter(({ id }) => this.isProvisional(id) && !listed.has(id))];
  }

  /** The chat is gone: no late answer brings it back. */
  dropProvisional(chatId: string): void {
    this.#provisional.delete(chatId);
  }

  dispose(): void {
    this.#disposed = true;
  }

  #isWanted(chatId: string): boolean {
    return !this.#disposed && !this.isCancelled(chatId);
  }

  #isUncertain(chatId: string): boolean {
    return this.#provisional.intentOf(chatId)?.phase === 'uncertain' && this.#isWanted(chatId);
  }

  /** A chat that the host shows takes messages, also if it can't tell what became of its first. */
  async #unlessShown(chatId: string, start: Promise<unknown>): Promise<void> {
    try {
      await start;
    } catch (error) {
      const seen = this.#provisional.intentOf(chatId)?.seen;
      const isShown = seen !== undefined && !seen.deletedAt && !this.isCancelled(chatId);
      if (!isShown || portErrorCode(error) !== 'chat-start-outcome-unknown') throw error;
    }
  }
}
