/** Asks the router for the account's servers and its cloud workspace. */
import { z } from 'zod';
import type { AccountUser } from '../../../../domain/account/auth-state.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  type AccountServer,
  accountServerSchema,
  type CloudWorkspace,
  cloudWorkspaceSchema,
} from '../../../../domain/servers/account-servers.ts';
import type { RemoteConnectionInfo } from '../../../../domain/servers/remote-connections.ts';
import { BodyTooLarge, collectResponseBody } from '../../../../shared/node/http-bodies.ts';
import { OperationEpochs } from '../../../../shared/operation-epochs.ts';
import { InFlight } from '../../../../shared/single-flight.ts';
import { TARN_CLIENT_HEADER, tarnClient } from '../../../../shared/tarn-client.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { accountBindingIdentity } from '../../account/account-identity.ts';
import type { AuthService } from '../../account/auth-service.ts';
import { forgetSecret, rememberSecret } from '../../log/secrets.ts';
import {
  assertServerAddress,
  assertServerCertificate,
  type EnrolledCredential,
  serverCredentialSchema,
} from './server-credential.ts';

const TIMEOUT_MS = 20_000;
const ANSWER_BYTES_MAX = 64 * 1024;
const SERVERS = '/app/v1/servers';
const WORKSPACES = '/app/v1/workspaces';

export const SIGN_IN_REQUIRED = 'remote-enrollment-sign-in-required';
export const IMPORT_CANCELLED = 'remote-enrollment-import-cancelled';
const ALREADY_REMOVED = 'remote-enrollment-already-removed';
const INVALID = 'remote-enrollment-invalid-response';
const UNAVAILABLE = 'remote-enrollment-unavailable';

const serverListSchema = z.strictObject({ data: z.array(accountServerSchema).max(100).readonly() });
const workspaceListSchema = z.strictObject({ data: z.array(cloudWorkspaceSchema).max(1) });
const idSchema = z.uuid();

interface Identity {
  readonly key: string;
  readonly routerUrl: string;
  readonly user: AccountUser;
}

export interface EnrollmentOptions {
  readonly auth: Pick<AuthService, 'current' | 'key'>;
  /** Saves the server here; `isWanted` turns false when that is no longer to happen. */
  readonly importCredential: (
    credential: EnrolledCredential,
    isWanted: () => boolean,
  ) => Promise<RemoteConnectionInfo>;
  readonly fetch?: typeof fetch;
}

/** An answer for somebody who has signed out, or for another account, counts as none. */
export class RemoteServerEnrollment {
  readonly #options: EnrollmentOptions;
  readonly #imports = new InFlight<RemoteConnectionInfo>();
  readonly #cancellations = new OperationEpochs(IMPORT_CANCELLED);

  constructor(options: EnrollmentOptions) {
    this.#options = options;
  }

  async list(): Promise<readonly AccountServer[]> {
    return serverListSchema.parse(await this.#request('GET', SERVERS)).data;
  }

  /** Two who want the same server get it with one request. */
  async importServer(serverId: string): Promise<RemoteConnectionInfo> {
    idSchema.parse(serverId);
    const identity = this.#identity();
    const version = this.#cancellations.version(serverId);
    const run = JSON.stringify([identity.routerUrl, identity.key, serverId, version]);
    return this.#imports.run(run, () => this.#import(serverId, identity));
  }

  /** The router revokes the server's own key. */
  async remove(serverId: string): Promise<void> {
    this.cancelImport(serverId);
    await this.#delete(SERVERS, serverId);
  }

  /** Creates the workspace, or wakes it. */
  async ensureWorkspace(): Promise<CloudWorkspace> {
    return cloudWorkspaceSchema.parse(await this.#request('POST', WORKSPACES));
  }

  async currentWorkspace(): Promise<CloudWorkspace | null> {
    const [workspace] = workspaceListSchema.parse(await this.#request('GET', WORKSPACES)).data;
    return workspace ?? null;
  }

  async removeWorkspace(workspaceId: string): Promise<void> {
    await this.#delete(WORKSPACES, workspaceId);
  }

  cancelImport(serverId: string): void {
    this.#cancellations.advance(serverId);
  }

  async #import(serverId: string, identity: Identity): Promise<RemoteConnectionInfo> {
    const assertWanted = this.#cancellations.capture(serverId);
    const answer = await this.#request('POST', `${SERVERS}/${serverId}/redeem`, identity);
    assertWanted();
    const server = serverCredentialSchema.parse(answer);
    if (server.id !== serverId) throw new VerdalError('remote-enrollment-server-mismatch');
    assertServerAddress(server.address);
    assertServerCertificate(server);
    const { routerUrl, user } = identity;
    const credential = { ...server, routerUrl, user };
    const secrets = [server.password, server.tarnKey];
    for (const secret of secrets) rememberSecret(secret, credential);
    try {
      const assertStill = () => {
        this.#assertUnchanged(identity);
        assertWanted();
      };
      const imported = await this.#options.importCredential(credential, () => holds(assertStill));
      assertStill();
      return imported;
    } finally {
      for (const secret of secrets) forgetSecret(secret, credential);
    }
  }

  async #delete(path: string, id: string): Promise<void> {
    try {
      await this.#request('DELETE', `${path}/${idSchema.parse(id)}`);
    } catch (error) {
      if (messageOf(error) !== ALREADY_REMOVED) throw error;
    }
  }

  async #request(method: string, path: string, identity = this.#identity()): Promise<unknown> {
    const { fetch: send = fetch } = this.#options;
    try {
      const answer = await send(identity.routerUrl + path, {
        method,
        redirect: 'error',
        cache: 'no-store',
        signal: AbortSignal.timeout(TIMEOUT_MS),
        headers: {
          Authorization: `Bearer ${identity.key}`,
          Accept: 'application/json',
          [TARN_CLIENT_HEADER]: tarnClient(),
        },
      });
      const value = await readAnswer(method, answer);
      this.#assertUnchanged(identity);
      return value;
    } catch (error) {
      if (messageOf(error).startsWith('remote-enrollment-')) throw error;
      throw new VerdalError(UNAVAILABLE, undefined, { cause: error });
    }
  }

  #identity(): Identity {
    const { auth } = this.#options;
    const state = auth.current();
    const key = auth.key();
    if (state.kind !== 'signed-in' || key === undefined || !/^https:/i.test(state.routerUrl)) {
      throw new VerdalError(SIGN_IN_REQUIRED);
    }
    return { key, routerUrl: state.routerUrl.replace(/\/+$/, ''), user: state.user };
  }

  #assertUnchanged({ key, routerUrl, user }: Identity): void {
    const now = this.#identity();
    const isSame =
      now.key === key &&
      accountBindingIdentity(now.routerUrl, now.user.email) ===
        accountBindingIdentity(routerUrl, user.email);
    if (!isSame) throw new VerdalError('remote-enrollment-account-changed');
  }
}

async function readAnswer(method: string, answer: Response): Promise<unknown> {
  if (!answer.ok) {
    await answer.body?.cancel();
    throw new VerdalError(refusalCode(method, answer));
  }
  if (!answer.body) throw new VerdalError(INVALID);
  const body = await collectResponseBody(answer, ANSWER_BYTES_MAX).catch((error: unknown) => {
    if (!(error instanceof BodyTooLarge)) throw error;
    throw new VerdalError('remote-enrollment-response-too-large');
  });
  try {
    return JSON.parse(body.toString());
  } catch {
    // What a parser says would repeat the password.
    throw new VerdalError(INVALID);
  }
}

function refusalCode(method: string, { status, headers }: Response): string {
  const isJson = /^application\/(?:[a-z.+-]+\+)?json\b/i.test(headers.get('content-type') ?? '');
  if (method === 'DELETE' && status === 404 && isJson) return ALREADY_REMOVED;
  if (status === 503 || status === 404) return UNAVAILABLE;
  if (status === 401 || status === 403) return SIGN_IN_REQUIRED;
  return 'remote-enrollment-request-failed';
}

function holds(assertion: () => void): boolean {
  try {
    assertion();
    return true;
  } catch {
    return false;
  }
}
