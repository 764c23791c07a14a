/**
 * One sign-in to a connector: what the protocol's library asks for while it authorizes, and the wait
 * for the user's browser. It goes on to hold the tokens of the connection that it made.
 */
import { randomBytes } from 'node:crypto';
import type { OAuthClientProvider } from '@modelcontextprotocol/sdk/client/auth.js';
import type {
  OAuthClientInformationMixed,
  OAuthTokens,
} from '@modelcontextprotocol/sdk/shared/auth.js';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { type Attempt, assertCurrent, cancelled } from '../connections/connector-connection.ts';
import type { ConnectorClientMetadata } from '../connector-options.ts';
import type {
  ConnectorCredentials,
  StoredCredentials,
} from '../credentials/connector-credentials.ts';
import type { KnownSecrets } from '../credentials/known-secrets.ts';
import type { CallbackServer } from './callback-server.ts';

const STATE_BYTES = 32;
const OAUTH_CALLBACK_TIMEOUT_MS = 3 * 60_000;

export interface SignInServices {
  readonly callbacks: CallbackServer;
  readonly stored: StoredCredentials;
  readonly secrets: KnownSecrets;
  readonly openExternal: (url: string) => Promise<void>;
}

export class SignInAttempt implements OAuthClientProvider {
  readonly clientMetadataUrl?: string;
  readonly #services: SignInServices;
  readonly #attempt: Attempt;
  readonly #metadata: ConnectorClientMetadata;
  readonly #state = randomBytes(STATE_BYTES).toString('base64url');
  #credentials: ConnectorCredentials;
  #verifier: string | undefined;
  #code: Promise<string> | undefined;
  #timer: NodeJS.Timeout | undefined;
  /** The user expects no browser any more. */
  #isOver = false;

  /** With a browser the way back from it comes first: without that nobody could sign in. */
  static async prepare(
    services: SignInServices,
    attempt: Attempt,
    credentials: ConnectorCredentials,
    metadata: ConnectorClientMetadata,
    namesMetadata: boolean,
  ): Promise<SignInAttempt> {
    if (attempt.connection.interactive) await services.callbacks.ensure();
    assertCurrent(attempt);
    return new SignInAttempt(services, attempt, credentials, metadata, namesMetadata);
  }

  private constructor(
    services: SignInServices,
    attempt: Attempt,
    credentials: ConnectorCredentials,
    metadata: ConnectorClientMetadata,
    namesMetadata: boolean,
  ) {
    this.#services = services;
    this.#attempt = attempt;
    this.#credentials = credentials;
    this.#metadata = metadata;
    if (namesMetadata && metadata.client_id) this.clientMetadataUrl = metadata.client_id;
  }

  get redirectUrl(): string {
    return this.#services.callbacks.redirectUrl;
  }

  get clientMetadata() {
    const { client_id: _, ...metadata } = this.#metadata;
    return {
      ...metadata,
      redirect_uris: [this.redirectUrl],
      token_endpoint_auth_method: 'none',
    };
  }

  state(): string {
    return this.#state;
  }

  clientInformation(): OAuthClientInformationMixed | undefined {
    return this.#credentials.client;
  }

  async saveClientInformation(client: OAuthClientInformationMixed): Promise<void> {
    this.#services.secrets.add(client.client_secret);
    await this.#keep({ ...this.#credentials, client });
  }

  tokens(): OAuthTokens | undefined {
    return this.#credentials.tokens;
  }

  async saveTokens(tokens: OAuthTokens): Promise<void> {
    this.#services.secrets.add(tokens.access_token, tokens.refresh_token);
    await this.#keep({ ...this.#credentials, tokens });
  }

  codeVerifier(): string {
    if (this.#verifier === undefined) throw new Error('connector sign-in without a verifier');
    return this.#verifier;
  }

  saveCodeVerifier(verifier: string): void {
    this.#services.secrets.add(verifier);
    this.#verifier = verifier;
  }

  async invalidateCredentials(
    scope: 'all' | 'client' | 'tokens' | 'verifier' | 'discovery',
  ): Promise<void> {
    const { client, tokens, ...others } = this.#credentials;
    if (scope === 'all' || scope === 'verifier') this.#forgetVerifier();
    await this.#keep({
      ...others,
      ...(scope !== 'all' && scope !== 'client' && { client }),
      ...(scope !== 'all' && scope !== 'tokens' && { tokens }),
    });
  }

  async redirectToAuthorization(address: URL): Promise<void> {
    const { callbacks, openExternal } = this.#services;
    const { connection, isCurrent } = this.#attempt;
    if (!connection.interactive || this.#isOver || this.#code || !isCurrent()) {
      throw new VerdalError('connector-reconnect-required');
    }
    if (address.protocol !== 'https:') throw new VerdalError('connector-oauth-https-required');
    await callbacks.ensure();
    assertCurrent(this.#attempt);
    this.#code = callbacks.waitFor(this.#state);
    const closeClient = connection.cancel;
    connection.cancel = async () => {
      callbacks.giveUp(this.#state, cancelled());
      await closeClient?.();
    };
    this.#timer = setTimeout(() => {
      callbacks.giveUp(this.#state, new VerdalError('connector-sign-in-timeout'));
    }, OAUTH_CALLBACK_TIMEOUT_MS).unref();
    try {
      await openExternal(address.href);
    } catch (error) {
      callbacks.giveUp(this.#state, error instanceof Error ? error : new Error(String(error)));
      throw error;
    }
  }

  /** The code with which the browser came back; undefined when none had to open. */
  async authorizationCode(): Promise<string | undefined> {
    const code = await this.#code;
    assertCurrent(this.#attempt);
    this.#services.secrets.add(code);
    return code;
  }

  /** The connection stands, or never will. Its tokens are still renewed here. */
  end(): void {
    this.#isOver = true;
    clearTimeout(this.#timer);
    this.#services.callbacks.giveUp(this.#state, cancelled());
    this.#forgetVerifier();
  }

  async #keep(credentials: ConnectorCredentials): Promise<void> {
    assertCurrent(this.#attempt);
    this.#credentials = credentials;
    const { stored } = this.#services;
    await stored.write(this.#attempt.id, credentials, () => assertCurrent(this.#attempt));
  }

  #forgetVerifier(): void {
    this.#services.secrets.forget(this.#verifier);
    this.#verifier = undefined;
  }
}
