import type { TerminalEvent } from '../../../src/domain/terminals/terminal-tab.ts';

export type TerminalNews = Exclude<TerminalEvent, { type: 'opened' }>;

const PIECES_KEPT = 10_000;

/** Keeps what terminals tell from the moment they are listed until their views can take it. */
export class TerminalOutput {
  readonly #waiting = new Map<string, readonly TerminalNews[]>();
  readonly #views = new Map<string, (news: TerminalNews) => void>();

  tell(news: TerminalNews): void {
    const view = this.#views.get(news.id);
    if (view) view(news);
    else {
      const waiting = this.#waiting.get(news.id) ?? [];
      this.#waiting.set(news.id, [...waiting, news].slice(-PIECES_KEPT));
    }
  }

  /** A list has come: it holds all that was told before. */
  listed(): void {
    this.#waiting.clear();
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
