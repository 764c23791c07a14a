/**
 * A small model of the main process's chats, at the end of a bad line. Nothing happens by itself: each
 * `step` lets one thing go on, chosen by chance. Requests and events keep their order, answers don't.
 */
import type { AgentEvent } from '../../../src/domain/agent/agent-events.ts';
import type { ChatRecord, MessageRecord } from '../../../src/domain/chats/chat-records.ts';
import { VerdalError } from '../../../src/domain/ports/port-errors.ts';
import { answer, chat, question } from '../records/chat-records.ts';
import type { Answers } from './scripted-window.ts';

interface HostChat {
  record: ChatRecord;
  readonly feed: MessageRecord[];
  readonly queue: string[];
  stops: number;
}

interface Start {
  readonly text: string;
  readonly done: Promise<unknown>;
}

export class UnreliableHost {
  readonly chats = new Map<string, HostChat>();
  /** The messages of requests that got lost on their way here. */
  readonly unheard = new Set<unknown>();
  tell: (event: AgentEvent) => void = () => {};
  /** The share of calls that are refused, and of those that get lost either way. */
  trouble = 0;
  readonly #random: () => number;
  readonly #requests: (() => void)[] = [];
  readonly #waiting: (() => void)[] = [];
  readonly #starts = new Map<string, Start>();
  #clock = Date.now();

  constructor(random: () => number) {
    this.#random = random;
  }

  get answers(): Answers {
    return {
      'agent.startChat': (_settings: unknown, text: string, _files: unknown, id: string) =>
        this.#call(text, () => this.#start(id, text)),
      'agent.send': (id: string, text: string) => this.#call(text, () => this.#send(id, text)),
      'agent.enqueue': (id: string, text: string) =>
        this.#call(text, () => this.#enqueue(id, text)),
      'agent.sendQueuedNow': () => this.#call(null, () => {}),
      'agent.stop': (id: string) => this.#call(null, () => this.#stop(id)),
      'agent.messages': (id: string) => this.#call(null, () => [...this.#chat(id).feed]),
      'settings.save': () => this.#call(null, () => {}),
      'sandbox.confirmHostAccess': () => this.#call(null, () => true),
    };
  }

  /** False when there is nothing left to do. */
  step(): boolean {
    const index = Math.floor(this.#random() * (this.#waiting.length + 1));
    const next = this.#waiting.splice(index, 1)[0] ?? this.#requests.shift() ?? this.#waiting.pop();
    next?.();
    return next !== undefined;
  }

  tellList(): void {
    this.tell({ type: 'chats.reset', chats: [...this.chats.values()].map(({ record }) => record) });
  }

  #later(): Promise<void> {
    return new Promise(resolve => this.#waiting.push(resolve));
  }

  async #call(text: string | null, handle: () => unknown): Promise<unknown> {
    await new Promise<void>(resolve => this.#requests.push(resolve));
    const lost = new VerdalError('host-call-outcome-unknown');
    if (this.#random() < this.trouble) throw new Error('refused');
    if (this.#random() < this.trouble) {
      this.unheard.add(text);
      throw lost;
    }
    const result = await (async () => handle())().catch((error: unknown) => error);
    await this.#later();
    return this.#random() < this.trouble ? this.#lose(text, result, lost) : result;
  }

  #lose(text: string | null, result: unknown, lost: Error): Error {
    if (result === false || result instanceof Error) this.unheard.add(text);
    return lost;
  }

  async #start(id: string, text: string): Promise<ChatRecord> {
    const start = this.#starts.get(id) ?? { text, done: this.#create(id, text) };
    this.#starts.set(id, start);
    if (start.text !== text) throw new VerdalError('create-request-conflict');
    await start.done;
    return this.#chat(id).record;
  }

  async #create(id: string, text: string): Promise<void> {
    const made = this.chats.get(id) ?? { record: chat(id), feed: [], queue: [], stops: 0 };
    this.chats.set(id, made);
    this.#setStatus(id, 'idle');
    if (!(await this.#send(id, text))) throw new VerdalError('chat-start-cancelled');
  }

  async #send(id: string, text: string): Promise<boolean> {
    const { stops } = this.#chat(id);
    this.#setStatus(id, 'running');
    await this.#later();
    if (this.#chat(id).stops !== stops) return false;
    this.#add(id, question(`record of ${text}`, text));
    void this.#later().then(() => {
      if (this.#chat(id).stops !== stops) return;
      this.#add(id, answer(`answer to ${text}`, 'Done'));
      this.#setStatus(id, 'done');
    });
    return true;
  }

  #enqueue(id: string, text: string): unknown {
    this.#chat(id).queue.push(text);
    return { id: text };
  }

  #stop(id: string): void {
    this.#chat(id).stops++;
    this.#setStatus(id, 'stopped');
  }

  #add(chatId: string, message: MessageRecord): void {
    const { feed } = this.#chat(chatId);
    feed.push(message);
    if (this.#random() < 0.2) this.tell({ type: 'messages.reset', chatId, messages: [...feed] });
    else this.tell({ type: 'message.updated', chatId, message });
  }

  #setStatus(id: string, status: ChatRecord['status']): void {
    const known = this.#chat(id);
    known.record = { ...known.record, status, updatedAt: ++this.#clock };
    this.tell({ type: 'chat.updated', chat: known.record });
  }

  #chat(id: string): HostChat {
    const known = this.chats.get(id);
    if (!known) throw new VerdalError('unknown-chat');
    return known;
  }
}
