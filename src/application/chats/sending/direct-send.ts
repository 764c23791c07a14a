/**
 * The way of a message to a chat that doesn't work. The feed shows it at once. In the end the host
 * has it, or may have it, or it is back in the composer: it is never in neither place.
 */
import type { UserMessage } from '../../../domain/chats/chat-records.ts';
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { isOutcomeUnknown, portErrorCode, VerdalError } from '../../../domain/ports/port-errors.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { confirmHostAccessCompat } from '../../settings/confirm-host-access.ts';
import { runsLocally } from '../../tasks/task-places.ts';
import { userTurns } from '../chat-feed.ts';
import { showRunning } from '../running-overlay.ts';
import { chatById, patchChat, undeletedChat } from '../stored-chats.ts';
import { enqueueDraft } from './enqueue-draft.ts';
import { giveBack, type Outgoing, type SendingDeps } from './outgoing.ts';
import type { ChatStartIntent } from './provisional-chats.ts';
import { sentMessage } from './sent-messages.ts';

/** Called off: the user has stopped or removed the chat. In doubt: the host may have the message. */
export type SendOutcome = 'sent' | 'in-doubt' | 'called-off' | 'failed';

const HOST_ACCESS_DECLINED = 'host-access-declined';

export class DirectSend {
  readonly #core: SendingDeps;
  readonly #outgoing: Outgoing;
  readonly #shown: UserMessage;
  #hideRunning = () => {};
  /** Set when this message is the one that starts its chat. */
  #intent: ChatStartIntent | undefined;
  #hasLeft = false;
  #outcome: SendOutcome = 'failed';

  constructor(core: SendingDeps, outgoing: Outgoing) {
    this.#core = core;
    this.#outgoing = outgoing;
    this.#shown = sentMessage(outgoing.draft);
  }

  /** `settings` are those with which the chat starts, should it be provisional. */
  async run(settings: TaskSettings): Promise<SendOutcome> {
    const { store, history, creation } = this.#core;
    const { chatId, dispatch } = this.#outgoing;
    const sending = creation.isProvisional(chatId)
      ? creation.inTurn(chatId, () => this.#settle(() => this.#toProvisionalChat(settings)))
      : this.#settle(() => this.#toKnownChat());
    this.#hideRunning = showRunning(store, chatId, dispatch.valid);
    history.showSent(chatId, this.#shown);
    // The failure is dealt with by now; it is there for those who wait for the chat's start.
    await sending.catch(() => {});
    this.#hideRunning();
    return this.#outcome;
  }

  async #settle(work: () => Promise<SendOutcome>): Promise<void> {
    try {
      this.#outcome = await work();
    } catch (error) {
      if (this.#outgoing.dispatch.valid()) {
        this.#outcome = this.#fail(error);
        throw error;
      }
      this.#outcome = await this.#failQuietly(error);
    }
  }

  async #toKnownChat(): Promise<SendOutcome> {
    await this.#core.flushSettings();
    return this.#outgoing.dispatch.valid() ? this.#send() : this.#takeBack();
  }

  async #toProvisionalChat(settings: TaskSettings): Promise<SendOutcome> {
    const { store, creation, flushSettings } = this.#core;
    const { chatId, dispatch } = this.#outgoing;
    if (!dispatch.valid()) return this.#takeBack();
    if (creation.needsStart(chatId)) return this.#start(settings);
    await flushSettings();
    if (dispatch.valid()) await creation.recover(chatId);
    const chat = undeletedChat(store.getAuthoritative(), chatId);
    if (!chat || !dispatch.valid()) return this.#takeBack();
    return isBusy(chat.status) ? this.#enqueue() : this.#send();
  }

  async #start(settings: TaskSettings): Promise<SendOutcome> {
    const { ports, creation, flushSettings, reloadProjectHomes } = this.#core;
    const { chatId, dispatch } = this.#outgoing;
    const isLocal = runsLocally(settings.executionTarget);
    this.#intent = creation.prepare(chatId, settings, this.#shown);
    if (isLocal && settings.isolation === 'none') {
      const isAllowed = await confirmHostAccessCompat(ports.sandbox, `create:${chatId}`);
      if (!isAllowed) throw new VerdalError(HOST_ACCESS_DECLINED);
    }
    await flushSettings();
    if (!dispatch.valid()) return this.#takeBack();
    this.#hasLeft = true;
    try {
      await creation.start(chatId, this.#intent);
    } finally {
      // The project may have moved to the server, even if the task then didn't begin there.
      if (!isLocal) void reloadProjectHomes();
    }
    return 'sent';
  }

  async #send(): Promise<SendOutcome> {
    const { chatId, draft } = this.#outgoing;
    this.#hasLeft = true;
    const isTaken = await this.#core.ports.agent.send(chatId, draft.text, draft.attachments);
    // Hosts of earlier versions answer nothing.
    return isTaken === false ? this.#takeBack() : 'sent';
  }

  /** The start that was in doubt has set the agent to work after all. */
  async #enqueue(): Promise<SendOutcome> {
    this.#core.history.dropSent(this.#outgoing.chatId, this.#shown.id);
    this.#hideRunning();
    return (await enqueueDraft(this.#core, this.#outgoing)) ? 'sent' : 'failed';
  }

  #fail(error: unknown): SendOutcome {
    const { store, toasts } = this.#core;
    const { chatId } = this.#outgoing;
    if (portErrorCode(error) === HOST_ACCESS_DECLINED) {
      toasts.toastKey('isolation.hostAccessDeclined');
    } else {
      toasts.report(error);
    }
    if (this.#hasLeft && isOutcomeUnknown(error)) return 'in-doubt';
    this.#takeBack();
    // An agent that works for another window works on.
    const hostWorks = isBusy(chatById(store.getAuthoritative(), chatId)?.status ?? 'idle');
    if ((this.#intent || this.#hasLeft) && !hostWorks) {
      store.patch(state => patchChat(state, chatId, { status: 'error' }));
    }
    return 'failed';
  }

  /** After a stop a failure is no news. It doesn't say either whether the agent got the message. */
  async #failQuietly(error: unknown): Promise<SendOutcome> {
    if (!this.#hasLeft) return this.#takeBack();
    this.#discardIntent();
    if (!isOutcomeUnknown(error) && (await this.#isNotWithHost())) {
      giveBack(this.#core, this.#outgoing);
    }
    return 'called-off';
  }

  async #isNotWithHost(): Promise<boolean> {
    const { store, history } = this.#core;
    const { chatId } = this.#outgoing;
    if (history.dropSent(chatId, this.#shown.id)) return true;
    if (!this.#intent || !undeletedChat(store.get(), chatId)) return false;
    // While a chat starts the host shows its first message, also before the agent has it.
    await history.load(chatId, { again: true });
    const turns = userTurns(store.get().messages[chatId] ?? []);
    return !turns.some(({ text }) => text === this.#shown.text);
  }

  #takeBack(): SendOutcome {
    const { history } = this.#core;
    const { chatId } = this.#outgoing;
    this.#discardIntent();
    // What the host showed in its place is no longer there.
    if (!history.dropSent(chatId, this.#shown.id) && this.#hasLeft) {
      void history.load(chatId, { again: true });
    }
    giveBack(this.#core, this.#outgoing);
    return 'called-off';
  }

  #discardIntent(): void {
    if (this.#intent) this.#core.creation.discardIntent(this.#outgoing.chatId, this.#intent);
  }
}
