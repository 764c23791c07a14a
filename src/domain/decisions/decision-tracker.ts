/** Follows the feeds of all chats and knows what waits for the user's decision. */

import { isOpenRequest } from '../agent/interruption.ts';
import type { ChatRecord, DecisionRecord, MessageRecord } from '../chats/chat-records.ts';
import { isBusy, isListed } from '../chats/chat-rules.ts';
import type { MessagePart, PermissionPart, QuestionPart } from '../chats/message-parts.ts';
import { executionTargetOf } from '../tasks/task-settings.ts';
import { decisionRecord } from './decision-record.ts';
import { sortDecisions } from './decision-rules.ts';
import type { Decision, Delegation } from './decisions.ts';

type AskingPart = QuestionPart | PermissionPart;

interface OpenEntry {
  readonly decision: Decision;
  /** The message that asks. */
  readonly messageId: string;
  /** The question left its message, but its chat still works and may bring it back. */
  readonly isMissing: boolean;
}

export interface DecisionTrackerOptions {
  /** The open decisions may have changed. */
  readonly changed: () => void;
  readonly ended: (record: DecisionRecord) => void;
}

export class DecisionTracker {
  readonly #options: DecisionTrackerOptions;
  readonly #chats = new Map<string, ChatRecord>();
  /** What is still told of these chats is late. */
  readonly #removed = new Set<string>();
  /** In the order in which they were first seen. */
  readonly #open = new Map<string, OpenEntry>();
  #isTouched = false;

  constructor(options: DecisionTrackerOptions) {
    this.#options = options;
  }

  list(): readonly Decision[] {
    return sortDecisions([...this.#open.values()].map(({ decision }) => decision));
  }

  get(id: string): Decision | null {
    return this.#open.get(id)?.decision ?? null;
  }

  /** Only a question can be handed over. */
  setDelegation(id: string, delegation: Delegation | null): void {
    const entry = this.#open.get(id);
    if (entry?.decision.kind !== 'question') return;
    this.#open.set(id, { ...entry, decision: { ...entry.decision, delegation } });
    this.#options.changed();
  }

  delegationOf(id: string): Delegation | null {
    const decision = this.get(id);
    return decision?.kind === 'question' ? decision.delegation : null;
  }

  setChats(chats: readonly ChatRecord[]): void {
    const known = new Map(chats.map(chat => [chat.id, chat]));
    for (const id of this.#chats.keys()) {
      if (!known.has(id)) this.#removed.add(id);
    }
    this.#chats.clear();
    for (const chat of chats) this.#know(chat);
    for (const entry of [...this.#open.values()]) this.#follow(entry);
    this.#report(true);
  }

  updateChat(chat: ChatRecord): void {
    this.#know(chat);
    const entries = this.#entriesOf(chat.id);
    for (const entry of entries) this.#follow(entry);
    this.#report(entries.length > 0);
  }

  removeChat(chatId: string): void {
    this.#chats.delete(chatId);
    this.#removed.add(chatId);
    const entries = this.#entriesOf(chatId);
    for (const entry of entries) this.#follow(entry);
    this.#report(entries.length > 0);
  }

  /** Takes the whole feed of a chat. */
  setMessages(chatId: string, messages: readonly MessageRecord[]): void {
    const asked = new Set(messages.flatMap(message => this.#place(chatId, message)));
    this.#loseAllBut(asked, this.#entriesOf(chatId));
  }

  updateMessage(chatId: string, message: MessageRecord): void {
    const asked = new Set(this.#place(chatId, message));
    this.#loseAllBut(
      asked,
      this.#entriesOf(chatId).filter(({ messageId }) => messageId === message.id),
    );
  }

  #know(chat: ChatRecord): void {
    this.#chats.set(chat.id, chat);
    this.#removed.delete(chat.id);
  }

  /** Brings what waits in line with what became of its chat. */
  #follow(entry: OpenEntry): void {
    const { decision, isMissing } = entry;
    const chat = this.#chats.get(decision.chatId);
    // Nothing is remembered of a chat that was removed for good.
    if (!chat) this.#open.delete(decision.id);
    else if (!isListed(chat) || (isMissing && !isLive(chat))) this.#end(decision.id, null);
    else this.#open.set(decision.id, { ...entry, decision: { ...decision, ...chatFields(chat) } });
  }

  /** Gives the ids of all that the message asks, or asked. */
  #place(chatId: string, message: MessageRecord): readonly string[] {
    const chat = this.#chats.get(chatId);
    if (this.#removed.has(chatId) || (chat && !isListed(chat)) || message.role !== 'assistant') {
      return [];
    }
    return message.parts.filter(isAskingPart).map(part => {
      const id = decisionId(chatId, part.id, chat);
      if (isOpenRequest(part)) {
        const decision = this.#decisionOf(id, chatId, part);
        this.#open.set(id, { decision, messageId: message.id, isMissing: false });
        this.#isTouched = true;
      } else this.#end(id, part);
      return id;
    });
  }

  #decisionOf(id: string, chatId: string, part: AskingPart): Decision {
    const known = this.get(id);
    const chat = this.#chats.get(chatId);
    const shared = { id, chatId, ...(chat ? chatFields(chat) : UNKNOWN_CHAT) };
    if (part.type === 'permission') {
      const askedAt = known?.askedAt ?? Date.now();
      return { ...shared, kind: 'permission', part, askedAt, subagent: null };
    }
    const { askedAt, subagent = null } = part;
    const delegation = known?.kind === 'question' ? known.delegation : null;
    return { ...shared, kind: 'question', part, askedAt, subagent, delegation };
  }

  #loseAllBut(asked: ReadonlySet<string>, entries: readonly OpenEntry[]): void {
    for (const entry of entries) {
      const { id, chatId } = entry.decision;
      if (asked.has(id)) continue;
      const chat = this.#chats.get(chatId);
      if (chat && isLive(chat)) this.#open.set(id, { ...entry, isMissing: true });
      else this.#end(id, null);
    }
    this.#report(this.#isTouched);
  }

  /** Null: nothing tells how it ended. */
  #end(id: string, part: AskingPart | null): void {
    const decision = this.get(id);
    if (!decision) return;
    this.#open.delete(id);
    this.#isTouched = true;
    this.#options.ended(decisionRecord(decision, part));
  }

  #report(isChanged: boolean): void {
    this.#isTouched = false;
    if (isChanged) this.#options.changed();
  }

  #entriesOf(chatId: string): readonly OpenEntry[] {
    return [...this.#open.values()].filter(({ decision }) => decision.chatId === chatId);
  }
}

const UNKNOWN_CHAT = { chatTitle: '', folder: null };

function chatFields({ title, titleLabel, folder, settings }: ChatRecord) {
  return {
    chatTitle: title,
    chatTitleLabel: titleLabel,
    folder,
    executionTarget: executionTargetOf(settings),
  };
}

/** Servers number their requests themselves: two of them may use the same id. */
function decisionId(chatId: string, partId: string, chat: ChatRecord | undefined): string {
  const isOnServer = chat && executionTargetOf(chat.settings).kind === 'remote';
  return isOnServer ? `${chatId}:${partId}` : partId;
}

function isLive(chat: ChatRecord): boolean {
  return isListed(chat) && isBusy(chat.status);
}

function isAskingPart(part: MessagePart): part is AskingPart {
  return part.type === 'question' || part.type === 'permission';
}
