/**
 * The regions of the managed cloud. Each is used with a grant of a few minutes, for which the router
 * is asked: the account's own key goes to nobody else.
 */
import { hash } from 'node:crypto';
import { z } from 'zod';
import { isRouterKey } from '../../../../domain/account/router-records.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import type { CloudRegion } from '../../../../domain/servers/cloud-records.ts';
import type { RemoteConnectionInfo } from '../../../../domain/servers/remote-connections.ts';
import { parseServerAddress } from '../../../../domain/servers/server-address.ts';
import { transferIdSchema } from '../../../../domain/servers/transfer-manifest.ts';
import { BodyTooLarge, collectResponseBody } from '../../../../shared/node/http-bodies.ts';
import { TARN_CLIENT_HEADER, tarnClient } from '../../../../shared/tarn-client.ts';
import type { AuthService } from '../../account/auth-service.ts';
import { forgetSecret, rememberSecret } from '../../log/secrets.ts';
import { isGrantWindow } from '../connections/cloud-grants.ts';
import type { CloudGrant } from '../connections/collaborators.ts';
import type { CloudGrantContext } from '../connections/credential.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';

const TIMEOUT_MS = 15_000;
const GRANT_BYTES_MAX = 64 * 1024;

const endpointSchema = z.string().transform((text, context) => {
  const endpoint = securedAddress(text);
  if (endpoint !== undefined) return endpoint;
  context.addIssue('invalid-cloud-endpoint');
  return z.NEVER;
});

const catalogSchema = z.strictObject({
  version: z.literal(1),
  /** Whether this build may offer the cloud at all. */
  qualified: z.boolean(),
  regions: z
    .array(
      z.strictObject({
        id: transferIdSchema,
        name: z.string().min(1).max(100),
        endpoint: endpointSchema,
      }),
    )
    .max(32),
});

const grantSchema = z.strictObject({
  token: z
    .string()
    .min(16)
    .max(4096)
    .regex(/^[^\s\p{Cc}]+$/u),
  expiresAt: z.number(),
  region: z.string(),
  endpoint: endpointSchema,
});

export interface RemoteCloudOptions {
  readonly auth: Pick<AuthService, 'current' | 'key'>;
  readonly connections: Pick<RemoteConnections, 'addScopedCloud' | 'setCloudRenewal'>;
  /** What was shipped with the application; fails where nothing was. */
  readonly readCatalog: () => Promise<unknown>;
}

/** What a grant is asked for. */
type GrantScope = Omit<CloudGrantContext, 'expiresAt'>;

export class RemoteCloudService {
  readonly #options: RemoteCloudOptions;

  constructor(options: RemoteCloudOptions) {
    this.#options = options;
    options.connections.setCloudRenewal(context => this.exchange(context));
  }

  async regions(): Promise<readonly CloudRegion[]> {
    const told = await this.#options.readCatalog().catch(() => undefined);
    const { data } = catalogSchema.safeParse(told);
    return data?.qualified ? data.regions : [];
  }

  async add(regionId: string): Promise<RemoteConnectionInfo> {
    const region = await this.#region(regionId);
    if (!region) throw new VerdalError('remote-cloud-not-qualified');
    const signIn = this.#signIn();
    if (!signIn) throw new VerdalError('remote-cloud-login-required');
    const { name, endpoint } = region;
    const scope = { region: regionId, endpoint, ...signIn.identity };
    const { token, expiresAt } = await this.exchange(scope);
    const server = {
      name: `Tarn Cloud · ${name}`,
      address: endpoint,
      username: 'cloud',
      password: token,
      kind: 'cloud',
    } as const;
    rememberSecret(token, server);
    try {
      return await this.#options.connections.addScopedCloud(server, scope, expiresAt);
    } finally {
      forgetSecret(token, server);
    }
  }

  /** Only for the router and the key with which the region was added. */
  async exchange(scope: GrantScope): Promise<CloudGrant> {
    const region = await this.#region(scope.region);
    const signIn = this.#signIn();
    const isSame =
      region !== undefined &&
      (scope.endpoint === undefined || scope.endpoint === region.endpoint) &&
      signIn?.identity.issuer === scope.issuer &&
      signIn.identity.deviceFingerprint === scope.deviceFingerprint;
    if (!isSame) throw new VerdalError('remote-cloud-login-or-catalog-required');
    const { key } = signIn;
    const grant = await askForGrant(scope, key);
    const [regionNow, signInNow] = [await this.#region(scope.region), this.#signIn()];
    const fits =
      regionNow?.endpoint === region.endpoint &&
      grant.region === scope.region &&
      grant.endpoint === region.endpoint &&
      grant.token !== key &&
      !isRouterKey(grant.token) &&
      isGrantWindow(grant.expiresAt) &&
      signInNow?.key === key &&
      signInNow.identity.issuer === scope.issuer;
    if (!fits) throw new VerdalError('remote-cloud-grant-scope-mismatch');
    return { token: grant.token, expiresAt: grant.expiresAt };
  }

  async #region(id: string): Promise<CloudRegion | undefined> {
    return (await this.regions()).find(region => region.id === id);
  }

  #signIn() {
    const { auth } = this.#options;
    const state = auth.current();
    const key = auth.key();
    if (state.kind !== 'signed-in' || !key) return undefined;
    const deviceFingerprint = hash('sha256', key);
    return { key, identity: { issuer: state.routerUrl, deviceFingerprint } };
  }
}

async function askForGrant({ issuer, region }: GrantScope, key: string) {
  const router = securedAddress(issuer);
  if (router === undefined) throw new VerdalError('remote-cloud-https-router-required');
  const answer = await fetch(`${router}/v1/cloud/control-token`, {
    method: 'POST',
    redirect: 'error',
    signal: AbortSignal.timeout(TIMEOUT_MS),
    headers: {
      authorization: `Bearer ${key}`,
      'content-type': 'application/json',
      [TARN_CLIENT_HEADER]: tarnClient(),
    },
    body: JSON.stringify({ audience: 'tarn-cloud-control', region }),
  });
  if (!answer.ok) {
    await answer.body?.cancel();
    const isMissing = answer.status === 404;
    throw new VerdalError(`remote-cloud-exchange-${isMissing ? 'not-available' : 'refused'}`);
  }
  if (!answer.body) throw new VerdalError('remote-cloud-empty-grant');
  const body = await collectResponseBody(answer, GRANT_BYTES_MAX).catch((error: unknown) => {
    throw error instanceof BodyTooLarge ? new VerdalError('remote-cloud-grant-limit') : error;
  });
  try {
    return grantSchema.parse(JSON.parse(body.toString()));
  } catch {
    // What a parser says would repeat the grant.
    throw new VerdalError('remote-cloud-grant-invalid');
  }
}

/** Elsewhere passwords may travel to this computer itself in the clear; here nothing may. */
function securedAddress(text: string): string | undefined {
  const { address } = parseServerAddress(text) ?? {};
  return address?.startsWith('https:') ? address : undefined;
}
