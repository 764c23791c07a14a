import {
  KNOWN_LANGUAGE_SERVERS,
  type KnownLanguageServer,
} from '../../../../domain/language-tools/known-language-servers.ts';
import { installedOnHost } from './installed-servers.ts';

const FRESH_FOR_MS = 5000;

/** Remembers for a moment which language servers are installed: finding out looks at many files. */
export class LanguageServerInventory {
  readonly #cache: { readonly cache: string };
  readonly #freshForMs: number;
  readonly #now: () => number;
  #found: { readonly ids: ReadonlySet<string>; readonly at: number } | null = null;

  constructor(
    cache: { readonly cache: string },
    freshForMs = FRESH_FOR_MS,
    now: () => number = () => performance.now(),
  ) {
    this.#cache = cache;
    this.#freshForMs = freshForMs;
    this.#now = now;
  }

  readonly installed = ({ id }: KnownLanguageServer): boolean => {
    const now = this.#now();
    if (!this.#found || now - this.#found.at >= this.#freshForMs) {
      const servers = KNOWN_LANGUAGE_SERVERS.filter(server => installedOnHost(server, this.#cache));
      this.#found = { ids: new Set(servers.map(server => server.id)), at: now };
    }
    return this.#found.ids.has(id);
  };

  /** After the engine's cache has changed. */
  invalidate(): void {
    this.#found = null;
  }
}
