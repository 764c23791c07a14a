/** Searches the messages of all chats, and brings what was found on the screen. */
import type { ControllerDeps } from '../app/controller-deps.ts';

type SearchDeps = Pick<ControllerDeps, 'store' | 'ports' | 'toasts' | 'selectChat'>;

export class SearchController {
  readonly #core: SearchDeps;
  /** The answer of an older search is of no use. */
  #newest = 0;

  constructor(core: SearchDeps) {
    this.#core = core;
  }

  /** The store holds what was found for the newest query only. */
  async searchMessages(text: string): Promise<void> {
    const { store, ports, toasts } = this.#core;
    this.#newest += 1;
    const own = this.#newest;
    const query = text.trim();
    store.patch({ messageHits: [] });
    if (query === '') return;
    try {
      const messageHits = await ports.agent.search(query);
      if (own === this.#newest) store.patch({ messageHits });
    } catch (error) {
      if (own === this.#newest) toasts.report(error);
    }
  }

  /** Also to the message that was asked for last. */
  jumpToMessage(chatId: string, messageId: string): void {
    this.#core.selectChat(chatId);
    this.#core.store.patch(({ ui }) => ({
      ui: { ...ui, searchJump: { chatId, messageId, seq: (ui.searchJump?.seq ?? 0) + 1 } },
    }));
  }

  dispose(): void {
    this.#newest += 1;
  }
}
