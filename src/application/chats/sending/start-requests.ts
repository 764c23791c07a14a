/** Asks the host to start a provisional chat, the first time and again, and takes over its answer. */
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { isOutcomeUnknown, portErrorCode, VerdalError } from '../../../domain/ports/port-errors.ts';
import type { ControllerDeps } from '../../app/controller-deps.ts';
import { applyRecordChanges } from '../../app/record-changes.ts';
import { patchChat, undeletedChat } from '../stored-chats.ts';
import type { ChatStartIntent, ProvisionalChats } from './provisional-chats.ts';

type Deps = Pick<ControllerDeps, 'store' | 'ports' | 'toasts' | 'history' | 'drafts'>;

const UPGRADE_REQUIRED = 'host-chat-start-upgrade-required';

export class StartRequests {
  readonly #core: Deps;
  readonly #provisional: ProvisionalChats;
  readonly #isWanted: (chatId: string) => boolean;

  constructor(core: Deps, provisional: ProvisionalChats, isWanted: (chatId: string) => boolean) {
    this.#core = core;
    this.#provisional = provisional;
    this.#isWanted = isWanted;
  }

  async start(chatId: string, intent: ChatStartIntent): Promise<void> {
    const wasDraft = this.#provisional.stateOf(chatId) === 'draft';
    this.#provisional.setState(chatId, 'submitted');
    try {
      this.#adopt(await this.#request(chatId, intent), intent);
    } catch (error) {
      if (isOutcomeUnknown(error)) intent.phase = 'uncertain';
      const isUnheard = wasDraft && portErrorCode(error) === UPGRADE_REQUIRED;
      if (isUnheard) this.#provisional.setState(chatId, 'draft');
      throw error;
    }
  }

  /** Does nothing unless the chat's start is in doubt. */
  async repeat(chatId: string): Promise<void> {
    const intent = this.#provisional.intentOf(chatId);
    if (intent?.phase !== 'uncertain') return;
    if (!this.#isWanted(chatId)) throw new VerdalError('operation-cancelled');
    intent.phase = 'reconciling';
    const seenBefore = intent.seen;
    try {
      const chat = await this.#request(chatId, intent);
      if (!this.#adopt(chat, intent)) return;
      this.#catchUp(chat, intent.seen, seenBefore);
    } catch (error) {
      if (this.#giveUp(chatId, intent, error)) return;
      intent.phase = 'uncertain';
      throw error;
    }
  }

  /** The doubt is over: the first message never reached the agent. */
  takeBack(chatId: string, intent: ChatStartIntent): void {
    const { history, drafts } = this.#core;
    this.#provisional.discard(chatId, intent);
    if (history.dropSent(chatId, intent.shown.id)) drafts.restore(chatId, intent.shown);
  }

  async #request(chatId: string, { settings, shown }: ChatStartIntent): Promise<ChatRecord> {
    const chat = await this.#core.ports.agent
      .startChat(settings, shown.text, shown.attachments, chatId)
      .catch((cause: unknown) => {
        if (portErrorCode(cause) !== 'unknown-port-method') throw cause;
        throw new VerdalError(UPGRADE_REQUIRED, UPGRADE_REQUIRED, { cause });
      });
    if (chat.id !== chatId) throw new VerdalError('host-chat-start-outcome-unknown');
    return chat;
  }

  /** False when nobody waits for the answer any more. What the host has told by itself is newer. */
  #adopt(chat: ChatRecord, intent: ChatStartIntent): boolean {
    if (this.#provisional.intentOf(chat.id) !== intent) return false;
    this.#provisional.delete(chat.id);
    if (!this.#isWanted(chat.id)) return false;
    if (!intent.seen) {
      this.#core.store.patch(({ chats }) => ({
        chats: applyRecordChanges(chats, [[chat.id, chat]]),
      }));
    }
    return true;
  }

  /** Where an answer was lost, events may have been lost too. */
  #catchUp(chat: ChatRecord, seen?: ChatRecord, seenBefore?: ChatRecord): void {
    const { store, history } = this.#core;
    const { id, status, updatedAt } = chat;
    const isNewer =
      seen && (updatedAt > seen.updatedAt || (updatedAt === seen.updatedAt && seen === seenBefore));
    if (isNewer) store.patch(state => patchChat(state, id, { status, updatedAt }));
    void history.load(id, { again: true });
  }

  /** The host has the chat and will never take its first message: the chat goes on without it. */
  #giveUp(chatId: string, intent: ChatStartIntent, error: unknown): boolean {
    const { store, toasts } = this.#core;
    const code = portErrorCode(error);
    if (code !== 'chat-start-cancelled' && code !== 'unregistered-attachment') return false;
    const isCurrent = this.#provisional.intentOf(chatId) === intent && this.#isWanted(chatId);
    if (!isCurrent || !intent.seen || !undeletedChat(store.getAuthoritative(), chatId))
      return false;
    this.takeBack(chatId, intent);
    if (code === 'unregistered-attachment') toasts.report(error);
    return true;
  }
}
