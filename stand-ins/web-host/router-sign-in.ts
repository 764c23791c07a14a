/** Signs the user in at the account's pages, and takes the key that the core works with. */
import type { IssuedCredential } from '../../src/main/services/account/device-credential.ts';
import { pkceChallenge, randomText } from '../../src/main/services/account/pkce.ts';
import { RouterClient } from '../../src/main/services/router/router-client.ts';

export interface RouterAddresses {
  /** Where the core reaches it. */
  readonly url: string;
  /** Where a browser opens its pages. */
  readonly pages: string;
}

export class RouterSignIn {
  readonly #router: RouterAddresses;
  /** What proves each visit of the account's pages, by its state. */
  readonly #visits = new Map<string, string>();

  constructor(router: RouterAddresses) {
    this.#router = router;
  }

  /** The page that lets the host in; it comes back to `/callback` on this port. */
  begin(port: number): string {
    const state = randomText(16);
    const verifier = randomText(32);
    this.#visits.set(state, verifier);
    const query = new URLSearchParams({
      client: 'tarn-verdal-web',
      device: 'Tarn Verdal in the browser',
      challenge: pkceChallenge(verifier),
      port: String(port),
      state,
    });
    return `${this.#router.pages}/#authorize?${query}`;
  }

  /** Null for a visit that wasn't begun here, or that the user ended. */
  async finish(query: URLSearchParams): Promise<IssuedCredential | null> {
    const state = query.get('state') ?? '';
    const verifier = this.#visits.get(state);
    this.#visits.delete(state);
    const code = query.get('code');
    if (!verifier || !code) return null;
    const { url } = this.#router;
    const issued = await new RouterClient({ baseUrl: url }).deviceExchange(code, verifier);
    return { routerUrl: url, ...issued };
  }
}
