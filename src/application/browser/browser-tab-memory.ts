/** Every chat finds its tabs again. They are forgotten with the window. */
import { type BrowserTabs, spareTabs, withoutPages } from './browser-tabs.ts';

const BROWSER_MEMORY_CHATS = 50;

export class BrowserTabMemory {
  /** By the key of the chat's draft. Those that were used last come last. */
  readonly #chats = new Map<string, BrowserTabs>();

  read(chatKey: string): BrowserTabs {
    const tabs = this.#chats.get(chatKey);
    return tabs ? withoutPages(tabs) : spareTabs();
  }

  remember(chatKey: string, tabs: BrowserTabs): void {
    this.#chats.delete(chatKey);
    this.#chats.set(chatKey, tabs);
    const [oldest] = this.#chats.keys();
    if (this.#chats.size > BROWSER_MEMORY_CHATS && oldest !== undefined) this.#chats.delete(oldest);
  }

  /** A new task has become a chat. */
  handOver(from: string, to: string): void {
    const tabs = this.#chats.get(from);
    if (!tabs) return;
    this.#chats.delete(from);
    this.remember(to, tabs);
  }
}
