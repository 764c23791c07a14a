import type { MessageSender, WindowChannels } from '../shell.ts';

type Listener = (sender: MessageSender, payload: unknown) => void;
type Handler = (sender: MessageSender, payload: unknown) => unknown;

/** Brings what the bridges say to those who listen. */
export class Channels implements WindowChannels {
  readonly #listeners = new Map<string, Listener[]>();
  readonly #handlers = new Map<string, Handler>();

  on(channel: string, listener: Listener): void {
    this.#listeners.set(channel, [...(this.#listeners.get(channel) ?? []), listener]);
  }

  handle(channel: string, handler: Handler): void {
    if (this.#handlers.has(channel)) throw new Error(`"${channel}" has a handler already`);
    this.#handlers.set(channel, handler);
  }

  tell(sender: MessageSender, channel: string, payload: unknown): void {
    for (const listener of this.#listeners.get(channel) ?? []) {
      try {
        listener(sender, payload);
      } catch (error) {
        console.error(`a listener of "${channel}" failed`, error);
      }
    }
  }

  async ask(sender: MessageSender, channel: string, payload: unknown): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`nobody answers "${channel}"`);
    return handler(sender, payload);
  }
}
