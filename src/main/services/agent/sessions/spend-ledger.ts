import type { AgentEvent } from '../../../../domain/agent/agent-events.ts';
import type { MessageRecord, TurnUsage } from '../../../../domain/chats/chat-records.ts';
import type { AgentContext } from '../agent-context.ts';

/** What the turns of a chat have cost so far. */
export interface MessageSpend {
  readonly amounts: readonly TurnUsage[];
  /** When the user wrote the message whose answer has no charge yet; null when there is none. */
  readonly openSince: number | null;
}

/** The time of a question, or what an answer took. */
type Entry = number | TurnUsage | null;

/**
 * Knows what each turn of a chat has cost. Long chats hold many megabytes, and their spending is asked
 * for at every step of an agent: so it is read once and then follows what is told of the messages.
 */
export class SpendLedger {
  readonly #context: AgentContext;
  /** By chat and message, in the order of the feed. */
  readonly #entries = new Map<string, Map<string, Entry>>();

  constructor(context: AgentContext) {
    this.#context = context;
    context.events.subscribe(event => this.#follow(event));
  }

  spendOf(chatId: string): MessageSpend {
    const amounts: TurnUsage[] = [];
    let openSince: number | null = null;
    for (const entry of this.#entriesOf(chatId).values()) {
      if (entry === null) continue;
      if (typeof entry === 'number') {
        openSince = entry;
      } else {
        amounts.push(entry);
        openSince = null;
      }
    }
    return { amounts, openSince };
  }

  forgetChat(chatId: string): void {
    this.#entries.delete(chatId);
  }

  #entriesOf(chatId: string): ReadonlyMap<string, Entry> {
    const known = this.#entries.get(chatId);
    if (known) return known;
    const read = entriesIn(this.#context.options.store.listMessages(chatId));
    this.#entries.set(chatId, read);
    return read;
  }

  #follow(event: AgentEvent): void {
    if (event.type === 'messages.reset') this.#entries.set(event.chatId, entriesIn(event.messages));
    if (event.type !== 'message.updated') return;
    this.#entries.get(event.chatId)?.set(event.message.id, entryOf(event.message));
  }
}

function entriesIn(messages: readonly MessageRecord[]): Map<string, Entry> {
  return new Map(messages.map(message => [message.id, entryOf(message)]));
}

function entryOf(message: MessageRecord): Entry {
  return message.role === 'user' ? message.createdAt : message.usage;
}
