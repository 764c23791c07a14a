/** Everything that the user does with chats. A failure is shown as a toast, never thrown. */
import type { AgentEvent } from '../../domain/agent/agent-events.ts';
import type { ChatRecord } from '../../domain/chats/chat-records.ts';
import { isBusy } from '../../domain/chats/chat-rules.ts';
import type { ControllerDeps } from '../app/controller-deps.ts';
import type { OpenActivity } from '../app/ui-state.ts';
import { ChatChanges } from './chat-changes.ts';
import { ChatCreation } from './chat-creation.ts';
import { chatArchiveState, runsOnServer } from './chat-list.ts';
import type { Draft } from './draft-store.ts';
import { movedTaskSettings, newTaskSettings } from './new-task-settings.ts';
import { RequestUndo } from './request-undo.ts';
import { Dispatches } from './sending/dispatches.ts';
import type { SendingDeps } from './sending/outgoing.ts';
import { resend } from './sending/resend.ts';
import { continueTask, sendMessage } from './sending/send-message.ts';
import { chatById } from './stored-chats.ts';

const PURGES_AT_ONCE = 8;

export type ChatsDeps = ControllerDeps & Pick<SendingDeps, 'sendQueuedNow'>;

type Attachments = Draft['attachments'];

export class ChatsController {
  readonly #core: ChatsDeps & SendingDeps;
  readonly #changes: ChatChanges;
  readonly #undo: RequestUndo;

  constructor(deps: ChatsDeps) {
    this.#core = { ...deps, creation: new ChatCreation(deps), dispatches: new Dispatches() };
    this.#changes = new ChatChanges(this.#core);
    this.#undo = new RequestUndo(deps);
  }

  /** Shows the draft of a new task, in the project of that key or in none. */
  newChat(projectKey?: string): void {
    this.#core.store.patch(state => ({
      draftSettings: newTaskSettings(state, projectKey),
      activeChatId: null,
      ui: { ...state.ui, view: 'task', composerFocus: state.ui.composerFocus + 1 },
    }));
    this.#core.ensureDraftPlace();
    this.#core.ensureDraftModel({ fresh: true });
  }

  /** Moves the draft of the new task, and goes on with its words. A chat that has begun stays. */
  chooseDraftProject(key: string | null): void {
    const { store, localPlace, ensureDraftModel, ensureDraftPlace } = this.#core;
    if (store.get().activeChatId !== null) return;
    store.patch(state => ({
      draftSettings: movedTaskSettings(state, state.draftSettings, key, localPlace),
      ui: { ...state.ui, composerFocus: state.ui.composerFocus + 1 },
    }));
    ensureDraftPlace();
    ensureDraftModel();
  }

  /** What the window has of the chat shows at once, and is read anew. */
  selectChat(chatId: string | null): void {
    this.#core.store.patch(({ ui, activeChatId }) => ({
      activeChatId: chatId,
      ui: { ...ui, view: 'task', activity: chatId === activeChatId ? ui.activity : null },
    }));
    if (chatId !== null) void this.loadMessages(chatId, { again: true });
  }

  async loadMessages(chatId: string, options?: { readonly again?: boolean }): Promise<void> {
    if (this.#core.creation.isReported(chatId)) await this.#core.history.load(chatId, options);
  }

  isWorking(chatId: string): boolean {
    return isBusy(chatById(this.#core.store.get(), chatId)?.status ?? 'idle');
  }

  isKnownToHost(chatId: string): boolean {
    const { store, creation } = this.#core;
    return chatById(store.get(), chatId) !== undefined && !creation.isProvisional(chatId);
  }

  /**
   * Whether it works by rules of its server that nobody here has set. The server has told nothing yet
   * of a chat that is only being made there.
   */
  hasServerPolicy(chat: ChatRecord): boolean {
    return runsOnServer(chat) && chat.remotePolicy !== 'verified' && this.isKnownToHost(chat.id);
  }

  /** Its first message failed before the host made it: the next one starts it as it is then. */
  isUnmade(chatId: string): boolean {
    return this.#core.creation.needsStart(chatId);
  }

  /** To the active chat or its queue; without one a chat is started. */
  send(text: string, attachments: Attachments = [], preserveDraft = false): Promise<boolean> {
    return sendMessage(this.#core, { text, attachments }, { preserveDraft });
  }

  /** Doesn't wait for the end of a turn that runs. */
  sendNow(text: string, attachments: Attachments = []): Promise<boolean> {
    return sendMessage(this.#core, { text, attachments }, { now: true });
  }

  /** Leaves the chat's draft alone. */
  sendTo(targetChatId: string, text: string, attachments: Attachments = []): Promise<boolean> {
    return sendMessage(this.#core, { text, attachments }, { targetChatId, preserveDraft: true });
  }

  continueTask(chatId: string, text: string): Promise<void> {
    return continueTask(this.#core, chatId, text);
  }

  resend(chatId: string, messageId: string): Promise<void> {
    return resend(this.#core, chatId, messageId);
  }

  /** Stops the active chat, and what is still on its way there. */
  async stop(): Promise<void> {
    const { activeChatId } = this.#core.store.get();
    if (activeChatId !== null) await this.#changes.stop(activeChatId);
  }

  openActivity(activity: OpenActivity | null): void {
    this.#core.patchUi({ activity });
  }

  /** A command or a subagent. The chat's own agent stops with its command. */
  async stopActivity(chatId: string, activityId: string): Promise<void> {
    const { toasts, ports } = this.#core;
    await toasts.guarded(ports.agent.stopActivity(chatId, activityId), undefined);
  }

  async compact(chatId: string): Promise<void> {
    const { toasts, ports, dispatches } = this.#core;
    if (!dispatches.disposed) await toasts.guarded(ports.agent.compact(chatId), undefined);
  }

  askUndo(chatId: string, messageId: string): Promise<void> {
    return this.#undo.ask(chatId, messageId);
  }

  cancelUndo(): void {
    this.#undo.cancel();
  }

  confirmUndo(): Promise<void> {
    return this.#undo.confirm();
  }

  /** Until the next message is sent. */
  redo(chatId: string): Promise<void> {
    return this.#undo.redo(chatId);
  }

  dismissBanner(key: string): void {
    const { dismissedBanners } = this.#core.store.get().ui;
    if (dismissedBanners.includes(key)) return;
    this.#core.patchUi({ dismissedBanners: [...dismissedBanners, key] });
  }

  renameChat(chatId: string, title: string): Promise<void> {
    return this.#changes.rename(chatId, title);
  }

  pinChat(chatId: string, pinned: boolean): Promise<void> {
    return this.#changes.pin(chatId, pinned);
  }

  archiveChat(chatId: string, archived = true): Promise<void> {
    return this.#changes.archive(chatId, archived);
  }

  /** It can be restored until it is purged. */
  removeChat(chatId: string): Promise<void> {
    return this.#changes.remove(chatId);
  }

  restoreChat(chatId: string): Promise<void> {
    return this.#changes.restore(chatId);
  }

  purgeChat(chatId: string): Promise<void> {
    return this.#changes.purge(chatId);
  }

  duplicateChat(chatId: string): Promise<boolean> {
    return this.#openMade(() => this.#core.ports.agent.duplicate(chatId));
  }

  /** With the conversation up to the message, or all of it. */
  forkChat(chatId: string, messageId: string | null = null): Promise<boolean> {
    return this.#openMade(() => this.#core.ports.agent.fork(chatId, messageId));
  }

  async removeArchived(): Promise<void> {
    for (const chatId of this.#idsOf('archived')) await this.removeChat(chatId);
  }

  async purgeDeleted(): Promise<void> {
    const ids = this.#idsOf('deleted').values();
    const work = async () => {
      for (const chatId of ids) await this.purgeChat(chatId);
    };
    await Promise.all(Array.from({ length: PURGES_AT_ONCE }, work));
  }

  /** Every list of the host passes through here: it lacks the chats that are being made. */
  retainCreations(chats: readonly ChatRecord[]): readonly ChatRecord[] {
    return this.#core.creation.retain(chats);
  }

  /** Hears what the host tells before the list of chats does; answers the event as that takes it. */
  observe(event: AgentEvent): AgentEvent {
    const { history, creation } = this.#core;
    switch (event.type) {
      case 'chats.reset': {
        const chats = creation.retain(event.chats);
        creation.reconcile();
        for (const { id } of event.chats) this.#changes.makeHeld(id);
        return { ...event, chats };
      }
      case 'chat.updated':
        creation.observe(event.chat);
        this.#changes.makeHeld(event.chat.id);
        break;
      case 'chat.removed':
        this.#forget(event.chatId);
        break;
      case 'messages.reset':
        history.reset(event.chatId, event.messages);
        break;
      case 'message.updated':
        history.update(event.chatId, event.message);
        break;
      case 'subagent.updated':
        history.updateSubagent(event.chatId, event.subagent);
        break;
    }
    return event;
  }

  dispose(): void {
    this.#core.dispatches.dispose();
    this.#core.creation.dispose();
  }

  #forget(chatId: string): void {
    const { dispatches, creation, history, drafts } = this.#core;
    dispatches.cancel(chatId);
    creation.dropProvisional(chatId);
    history.remove(chatId);
    drafts.delete(chatId);
  }

  /** The user who has gone elsewhere meanwhile stays there. */
  async #openMade(make: () => Promise<ChatRecord>): Promise<boolean> {
    const isStillHere = this.#core.claimNavigation();
    if (!isStillHere()) return false;
    const chat = await this.#core.toasts.guarded(make(), null);
    if (chat && isStillHere()) this.selectChat(chat.id);
    return chat !== null;
  }

  #idsOf(state: 'archived' | 'deleted'): readonly string[] {
    const { chats } = this.#core.store.get();
    return chats.filter(chat => chatArchiveState(chat) === state).map(({ id }) => id);
  }
}
