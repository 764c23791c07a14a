/** Connects a service of the catalogue, at its provider's address. */
import { UnauthorizedError } from '@modelcontextprotocol/sdk/client/auth.js';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StreamableHTTPClientTransport } from '@modelcontextprotocol/sdk/client/streamableHttp.js';
import type { FetchLike } from '@modelcontextprotocol/sdk/shared/transport.js';
import type { Tool } from '@modelcontextprotocol/sdk/types.js';
import { apiKeyRequest } from '../../../../domain/connectors/connector-api-key.ts';
import type { ConnectorCatalogEntry } from '../../../../domain/connectors/connector-catalog.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { ConnectorClientMetadata } from '../connector-options.ts';
import type { ConnectorCredentials } from '../credentials/connector-credentials.ts';
import { renewOnce } from '../sign-in/renew-once.ts';
import { SignInAttempt, type SignInServices } from '../sign-in/sign-in-attempt.ts';
import { type Attempt, assertCurrent } from './connector-connection.ts';
import { fetchOnlyFrom, fetchUntil } from './connector-fetch.ts';
import {
  CATALOG_TOOLS_TIMEOUT_MS,
  HTTP_CONNECT_TIMEOUT_MS,
  keepConnected,
  open,
} from './reach-connector.ts';

export interface CatalogueServices extends SignInServices {
  readonly newClient: () => Client;
  readonly fetch: FetchLike;
  readonly clientMetadata: ConnectorClientMetadata;
}

interface Endpoint {
  readonly url: URL;
  readonly headers: Readonly<Record<string, string>>;
  readonly fetch: FetchLike;
}

/** Gives its tools. */
export async function connectCatalogue(
  services: CatalogueServices,
  attempt: Attempt,
  entry: ConnectorCatalogEntry,
  credentials: ConnectorCredentials,
): Promise<readonly Tool[]> {
  const { client: registered, tokens } = credentials;
  services.secrets.add(tokens?.access_token, tokens?.refresh_token, registered?.client_secret);
  const endpoint = endpointOf(services, attempt, entry, credentials);
  if (entry.auth !== 'oauth') {
    try {
      return await reach(services, attempt, endpoint);
    } catch (error) {
      if (entry.auth !== 'api-key') throw error;
      // What the service says may quote the key.
      const code = 'connector-api-key-connect-failed';
      throw new VerdalError(code, code, { cause: error });
    }
  }
  const signIn = await SignInAttempt.prepare(
    services,
    attempt,
    credentials,
    services.clientMetadata,
    entry.oauthClient === 'metadata',
  );
  try {
    return await reach(services, attempt, endpoint, signIn);
  } finally {
    signIn.end();
  }
}

async function reach(
  services: CatalogueServices,
  attempt: Attempt,
  endpoint: Endpoint,
  signIn?: SignInAttempt,
): Promise<readonly Tool[]> {
  const { connection } = attempt;
  const begin = () => {
    const client = services.newClient();
    connection.cancel = () => client.close();
    const transport = transportTo(endpoint, signIn);
    return { client, transport, opened: open(client, transport, HTTP_CONNECT_TIMEOUT_MS) };
  };
  const first = begin();
  let { client } = first;
  try {
    try {
      await first.opened;
    } catch (error) {
      const code = await signIn?.authorizationCode();
      if (code === undefined) throw withoutBrowser(error);
      await first.transport.finishAuth(code);
      await client.close();
      assertCurrent(attempt);
      const second = begin();
      client = second.client;
      await second.opened;
    }
    return await keepConnected(attempt, client, CATALOG_TOOLS_TIMEOUT_MS);
  } catch (error) {
    await client.close().catch(() => {});
    throw error;
  } finally {
    delete connection.cancel;
  }
}

function withoutBrowser(error: unknown): unknown {
  return error instanceof UnauthorizedError
    ? new VerdalError('connector-reconnect-required', undefined, { cause: error })
    : error;
}

function transportTo({ url, headers, fetch }: Endpoint, signIn: SignInAttempt | undefined) {
  return new StreamableHTTPClientTransport(url, {
    requestInit: { headers },
    fetch,
    ...(signIn && { authProvider: signIn }),
  });
}

function endpointOf(
  { fetch, secrets }: CatalogueServices,
  { connection }: Attempt,
  entry: ConnectorCatalogEntry,
  { apiKey }: ConnectorCredentials,
): Endpoint {
  const ending = fetchUntil(connection.abort.signal, fetch);
  const url = new URL(entry.url);
  if (entry.auth !== 'api-key') return { url, headers: {}, fetch: renewOnce(ending) };
  if (!entry.apiKey || (apiKey === undefined && !entry.apiKey.optional)) {
    throw new VerdalError('connector-api-key-required');
  }
  const onlyHere = fetchOnlyFrom(url, ending);
  if (apiKey === undefined) return { url, headers: {}, fetch: onlyHere };
  const request = apiKeyRequest(entry, apiKey);
  secrets.add(...request.secrets);
  return { url: request.endpoint, headers: request.headers, fetch: onlyHere };
}
