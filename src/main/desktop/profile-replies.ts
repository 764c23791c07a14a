/** Lets a restart into another profile wait until the page holds the answer of its sign-in. */
import type { ShellWindow } from '../../shell/shell.ts';

const REPLY_WAIT_MS = 2000;
/** Enough for an answer that nobody confirms. */
const PLAIN_WAIT_MS = 50;

type SigningWindow = Pick<ShellWindow, 'closed' | 'events'>;

export interface SignInCall {
  readonly window: SigningWindow;
  /** What the page will confirm the answer with. */
  readonly profileReplyId: string | undefined;
}

interface Waiting {
  readonly window: SigningWindow;
  readonly done: () => void;
}

export class ProfileReplies {
  readonly #waiting = new Map<string, Waiting>();

  /** Never fails: a page that stays silent or goes away only ends the wait. */
  async awaitReply(call?: SignInCall): Promise<void> {
    const { promise, resolve: done } = Promise.withResolvers<void>();
    if (!call?.profileReplyId || call.window.closed) {
      setTimeout(done, PLAIN_WAIT_MS);
      return promise;
    }
    const { window, profileReplyId: id } = call;
    this.#waiting.set(id, { window, done });
    const timer = setTimeout(done, REPLY_WAIT_MS);
    const unsubscribe = window.events.subscribe(({ type }) => {
      if (type === 'closed') done();
    });
    await promise;
    unsubscribe();
    clearTimeout(timer);
    this.#waiting.delete(id);
  }

  /** Counts only from the window that signed in. */
  received(window: SigningWindow, id: unknown): void {
    const waiting = typeof id === 'string' ? this.#waiting.get(id) : undefined;
    if (waiting?.window === window) waiting.done();
  }
}
