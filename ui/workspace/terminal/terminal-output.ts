import type { TerminalEvent, TerminalTab } from '../../../src/domain/terminals/terminal-tab.ts';

export type TerminalNews = Exclude<TerminalEvent, { type: 'opened' }>;

/** Keeps what terminals tell from the moment they are known until their views can take it. */
export class TerminalOutput {
  readonly #waiting = new Map<string, TerminalNews[]>();
  readonly #views = new Map<string, (news: TerminalNews) => void>();

  /** What other chats' terminals tell is let go. */
  tell(news: TerminalNews): void {
    const view = this.#views.get(news.id);
    if (view) view(news);
    else this.#waiting.get(news.id)?.push(news);
  }

  /** Their views are about to come, and know already what was told before. */
  expect(tabs: readonly TerminalTab[]): void {
    for (const { id } of tabs) if (!this.#views.has(id)) this.#waiting.set(id, []);
  }

  /** The view gets at once what has waited. Gives the function that lets it go. */
  show(id: string, view: (news: TerminalNews) => void): () => void {
    const waiting = this.#waiting.get(id) ?? [];
    this.#waiting.delete(id);
    this.#views.set(id, view);
    for (const news of waiting) view(news);
    return () => {
      if (this.#views.get(id) === view) this.#views.delete(id);
    };
  }
}
