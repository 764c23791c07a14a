/** What is kept of a connector between two runs, sealed by the system's keyring. */
import type {
  OAuthClientInformationMixed,
  OAuthTokens,
} from '@modelcontextprotocol/sdk/shared/auth.js';
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import type { HostedServer } from '../../../../domain/connectors/connector-imports.ts';
import type { ConnectorServiceOptions } from '../connector-options.ts';

/** A service with a sign-in has `client` and `tokens`, others `apiKey`, imported servers `server`. */
export interface ConnectorCredentials {
  readonly client?: OAuthClientInformationMixed | undefined;
  readonly tokens?: OAuthTokens | undefined;
  readonly apiKey?: string;
  readonly server?: HostedServer;
  /** What an imported command offered last: agents know its tools before it may start again. */
  readonly offered?: readonly Tool[];
}

type Storage = Pick<ConnectorServiceOptions, 'read' | 'write' | 'encrypt' | 'decrypt'>;

export class StoredCredentials {
  readonly #storage: Storage;

  constructor(storage: Storage) {
    this.#storage = storage;
  }

  has(id: string): boolean {
    return this.#storage.read(id) !== null;
  }

  async read(id: string): Promise<ConnectorCredentials> {
    const sealed = this.#storage.read(id);
    // Only this class writes the text, and nobody else can seal one.
    return sealed === null ? {} : JSON.parse(await this.#storage.decrypt(sealed));
  }

  /** Sealing may wait for the user: `assertWanted` is asked when the text is about to be stored. */
  async write(
    id: string,
    credentials: ConnectorCredentials,
    assertWanted: () => void,
  ): Promise<void> {
    const sealed = await this.#storage.encrypt(JSON.stringify(credentials));
    assertWanted();
    this.#storage.write(id, sealed);
  }

  forget(id: string): void {
    this.#storage.write(id, null);
  }
}
