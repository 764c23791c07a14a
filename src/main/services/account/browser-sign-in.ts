/** One visit of the browser to the account's sign-in page, until it comes back with a code. */
import { BrowserCallback } from './browser-callback.ts';
import type { CallbackLanguage } from './callback-page.ts';
import { pkceChallenge, randomText } from './pkce.ts';

export interface BrowserSignInOptions {
  /** The address of the router's pages. */
  readonly pages: string;
  readonly clientId: string;
  readonly deviceName: string;
  readonly language: () => CallbackLanguage;
  readonly openExternal: (url: string) => Promise<void>;
}

export class BrowserSignIn {
  /** The page on which the user lets this device in. */
  readonly url: string;
  /** Proves to the router that the code comes back to whoever asked for it. */
  readonly verifier: string;
  readonly #callback: BrowserCallback;
  readonly #openExternal: (url: string) => Promise<void>;

  /** From now on this computer waits for the browser. */
  static async prepare(options: BrowserSignInOptions): Promise<BrowserSignIn> {
    const state = randomText(16);
    const callback = await BrowserCallback.listen(state, options.language);
    return new BrowserSignIn(options, state, callback);
  }

  private constructor(options: BrowserSignInOptions, state: string, callback: BrowserCallback) {
    this.verifier = randomText(32);
    this.#callback = callback;
    this.#openExternal = options.openExternal;
    // In the fragment, so that only the page itself reads it.
    const query = new URLSearchParams({
      client: options.clientId,
      device: options.deviceName,
      challenge: pkceChallenge(this.verifier),
      port: String(callback.port),
      state,
    });
    this.url = `${options.pages.replace(/\/+$/, '')}/#authorize?${query}`;
  }

  async open(): Promise<void> {
    try {
      await this.#openExternal(this.url);
    } catch {
      // Its message would quote the address, whose secrets belong in no log.
      throw new Error('the browser could not be opened');
    }
  }

  /** The one-time code; fails when the user refuses, takes too long or cancels. */
  get code(): Promise<string> {
    return this.#callback.code;
  }

  cancel(): void {
    this.#callback.cancel();
  }
}
