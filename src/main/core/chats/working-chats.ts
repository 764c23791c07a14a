/** Counts the chats whose agents work or wait for an answer. */
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import type { ChatRecord } from '../../../domain/chats/chat-records.ts';
import { isBusy } from '../../../domain/chats/chat-rules.ts';
import { reportListenerError, ServiceEmitter } from '../../services/log/service-emitter.ts';

export class WorkingChats {
  readonly #busyChats: () => readonly ChatRecord[];
  readonly #counts = new ServiceEmitter<number>();
  /** Unknown until an agent tells something. */
  #working: Set<string> | undefined;
  #count: number | undefined;
  #closed = false;

  /** What was at work before the first event is read then. */
  constructor(busyChats: () => readonly ChatRecord[]) {
    this.#busyChats = busyChats;
  }

  /** Hears the known count at once, and then each change. */
  onActivity(listener: (count: number) => void): void {
    if (this.#closed) return;
    this.#counts.subscribe(listener);
    if (this.#count === undefined) return;
    try {
      listener(this.#count);
    } catch (error) {
      reportListenerError(error);
    }
  }

  onAgentEvent(event: AgentEvent): void {
    if (event.type === 'chats.reset') this.#working = idsOfBusy(event.chats);
    else if (event.type === 'chat.updated') {
      const { id, status } = event.chat;
      if (isBusy(status)) this.#known.add(id);
      else this.#known.delete(id);
    } else if (event.type === 'chat.removed') this.#known.delete(event.chatId);
    else return;
    this.#publish();
  }

  close(): void {
    this.#closed = true;
    this.#counts.clear();
  }

  get #known(): Set<string> {
    this.#working ??= idsOfBusy(this.#busyChats());
    return this.#working;
  }

  #publish(): void {
    const { size } = this.#known;
    if (size === this.#count) return;
    this.#count = size;
    this.#counts.emit(size);
  }
}

function idsOfBusy(chats: readonly ChatRecord[]): Set<string> {
  return new Set(chats.filter(({ status }) => isBusy(status)).map(({ id }) => id));
}
