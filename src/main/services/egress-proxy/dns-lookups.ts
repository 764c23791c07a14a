import { lookup } from 'node:dns/promises';
import { HeldCounts } from './held-counts.ts';

export type Resolve = (host: string) => Promise<readonly string[]>;

/** Asks the operating system, which also knows the names of the local network. */
export async function systemResolve(host: string): Promise<readonly string[]> {
  const found = await lookup(host, { all: true, order: 'verbatim' });
  return found.map(({ address }) => address);
}

/** Look-ups of names on behalf of tokens. One that nobody waits for any longer still counts. */
export class ProxyDnsLookups {
  readonly #resolve: Resolve;
  readonly #limit: number;
  readonly #timeoutMs: number;
  readonly #outstanding = new HeldCounts<string>();

  /** The limit is that of one token. */
  constructor(resolve: Resolve, limit: number, timeoutMs: number) {
    this.#resolve = resolve;
    this.#limit = limit;
    this.#timeoutMs = timeoutMs;
  }

  hasCapacity(token: string): boolean {
    return this.#outstanding.of(token) < this.#limit;
  }

  async wait(token: string, host: string): Promise<readonly string[]> {
    const release = this.#outstanding.hold(token);
    const answer = Promise.try(this.#resolve, host).finally(release);
    const late = Promise.withResolvers<never>();
    const timer = setTimeout(() => {
      late.reject(new Error(`dns timeout after ${this.#timeoutMs} ms`));
    }, this.#timeoutMs).unref();
    return Promise.race([answer, late.promise]).finally(() => clearTimeout(timer));
  }
}
