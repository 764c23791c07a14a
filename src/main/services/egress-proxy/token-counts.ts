/** How many of something each token holds at the moment. */
export class TokenCounts {
  readonly #counts = new Map<string, number>();

  of(token: string): number {
    return this.#counts.get(token) ?? 0;
  }

  /** Gives the way to let go of it again, once. */
  hold(token: string): () => void {
    this.#counts.set(token, this.of(token) + 1);
    return () => {
      const left = this.of(token) - 1;
      if (left > 0) this.#counts.set(token, left);
      else this.#counts.delete(token);
    };
  }
}
