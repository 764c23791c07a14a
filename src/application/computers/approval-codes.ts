/** Asks the user for the authenticator codes that driven computers want, one question at a time. */

export interface CodeQuestion {
  readonly id: number;
  /** The name of the computer on which the authenticator was set up. */
  readonly computer: string;
}

interface OpenQuestion extends CodeQuestion {
  readonly resolve: (code: string | null) => void;
}

export class ApprovalCodes {
  readonly #show: (question: CodeQuestion | null) => void;
  readonly #open: OpenQuestion[] = [];
  #lastId = 0;
  #live = true;

  /** `show` puts a question before the user, or takes it away. */
  constructor(show: (question: CodeQuestion | null) => void) {
    this.#show = show;
  }

  activate(): void {
    this.#live = true;
  }

  /** Null when the user won't give one. */
  ask(computer: string): Promise<string | null> {
    if (!this.#live) return Promise.resolve(null);
    const { promise, resolve } = Promise.withResolvers<string | null>();
    const id = ++this.#lastId;
    this.#open.push({ id, computer, resolve });
    if (this.#open.length === 1) this.#showFirst();
    return promise;
  }

  /** Only the question that is shown can be answered. */
  answer(id: number, code: string | null): void {
    if (this.#open[0]?.id !== id) return;
    this.#open.shift()?.resolve(code);
    this.#showFirst();
  }

  dispose(): void {
    this.#live = false;
    for (const { resolve } of this.#open.splice(0)) resolve(null);
    this.#showFirst();
  }

  #showFirst(): void {
    this.#show(this.#open[0] ?? null);
  }
}
