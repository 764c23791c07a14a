/** A page in a browser that leaves for its host's own pages: what it remembered goes with it. */
import { clearBootSnapshot } from '../boot-snapshot.ts';

export class Departure {
  #isLeaving = false;
  #signOuts = 0;
  #stopRemembering: () => void = () => {};

  /** Keeps the screens for the next start, unless the page is on its way out already. */
  remember(start: () => () => void): void {
    if (!this.#isLeaving) this.#stopRemembering = start();
  }

  leave(url: string): void {
    this.#isLeaving = true;
    this.#forget();
    location.assign(url);
  }

  /** For a host that wants a sign-in: a page that is leaving, or signing out, stays its course. */
  leaveUnlessGone(url: string): void {
    if (!this.#isLeaving && this.#signOuts === 0) this.leave(url);
  }

  async signOut(atHost: () => Promise<void>): Promise<void> {
    this.#forget();
    this.#signOuts++;
    try {
      await atHost();
    } finally {
      this.#signOuts--;
    }
  }

  get isLeaving(): boolean {
    return this.#isLeaving;
  }

  #forget(): void {
    this.#stopRemembering();
    this.#stopRemembering = () => {};
    clearBootSnapshot();
  }
}
