/** Asks the router about the devices of the account that is signed in, and about nobody else's. */
import type { DevicePlatform, PeerDevice } from '../../../../domain/computers/devices.ts';
import { BodyTooLarge, collectResponseBody } from '../../../../shared/node/http-bodies.ts';
import { TARN_CLIENT_HEADER, tarnClient } from '../../../../shared/tarn-client.ts';
import type { AuthService } from '../../account/auth-service.ts';
import { sha256 } from '../channel/symmetric-state.ts';
import {
  answeredDeviceSchema,
  type DeviceList,
  listSchema,
  type RelayTicket,
  ticketSchema,
} from './registry-records.ts';
import { RouterApiError } from './router-api-error.ts';

const REMOTE = '/app/v1/remote';
const TIMEOUT_MS = 20_000;
const ROUTER_RESPONSE_MAX = 2 * 1024 * 1024;

const KEY_TAG_LABEL = 'tarn-verdal-remote-control-key-2';
const KEY_TAG_BYTES = 16;

const PLAIN_LOOPBACK = /^http:\/\/(?:127\.0\.0\.1|localhost)(?::\d+)?$/;

export interface RouterIdentity {
  /** The sign-in key. */
  readonly key: string;
  readonly keyTag: string;
  /** Without a slash at its end. */
  readonly routerUrl: string;
  /** The e-mail address in lower case. */
  readonly account: string;
  readonly name: string;
}

/** This device, as the account's others are to see it. */
export interface DeviceRegistration {
  readonly name: string;
  readonly platform: DevicePlatform;
  readonly staticKey: string;
  readonly hosting: boolean;
}

type SignIn = Pick<AuthService, 'current' | 'key' | 'routerUrl'>;

export class RemoteControlRouter {
  readonly #signIn: SignIn;

  constructor(signIn: SignIn) {
    this.#signIn = signIn;
  }

  /** Undefined when signed out, or when the router's address would show the key to others. */
  identity(): RouterIdentity | undefined {
    const state = this.#signIn.current();
    const key = this.#signIn.key();
    const routerUrl = this.#signIn.routerUrl().replace(/\/+$/, '');
    if (state.kind !== 'signed-in' || !key || !isSafeAddress(routerUrl)) return undefined;
    const { email, name } = state.user;
    return { key, keyTag: keyTag(key), routerUrl, account: email.toLowerCase(), name };
  }

  relayUrl(): string | undefined {
    const identity = this.identity();
    if (!identity) return undefined;
    const url = new URL(`${REMOTE}/relay`, identity.routerUrl);
    url.protocol = url.protocol === 'http:' ? 'ws:' : 'wss:';
    return url.href;
  }

  /** The name counts the first time only; later ones come from `rename`. */
  async register({ staticKey, ...device }: DeviceRegistration): Promise<PeerDevice> {
    const body = { ...device, static_key: staticKey };
    return answeredDeviceSchema.parse(await this.#ask('PUT', '/device', body)).device;
  }

  async devices(): Promise<DeviceList> {
    return listSchema.parse(await this.#ask('GET', '/devices'));
  }

  async rename(deviceId: string, name: string): Promise<PeerDevice> {
    const path = `/devices/${encodeURIComponent(deviceId)}`;
    return answeredDeviceSchema.parse(await this.#ask('PATCH', path, { name })).device;
  }

  /** Lets this device into the relay once. */
  async ticket(): Promise<RelayTicket> {
    return ticketSchema.parse(await this.#ask('POST', '/tickets', {}));
  }

  /** An answer that comes after the sign-in has changed is nobody's. */
  async #ask(method: string, path: string, body?: object): Promise<unknown> {
    const identity = this.identity();
    if (!identity) throw new RouterApiError('remote-control-sign-in-required', 401);
    const answer = await exchange(identity, method, path, body);
    if (!this.#isStill(identity)) {
      await answer.body?.cancel().catch(() => {});
      throw accountChanged();
    }
    if (answer.status === 204) return {};
    const bytes = await bodyOf(answer);
    if (!this.#isStill(identity)) throw accountChanged();
    if (!answer.ok) throw new RouterApiError(refusalOf(answer), answer.status);
    try {
      return JSON.parse(bytes.toString());
    } catch (cause) {
      throw new RouterApiError('remote-control-invalid-response', answer.status, { cause });
    }
  }

  #isStill({ key, routerUrl, account }: RouterIdentity): boolean {
    const now = this.identity();
    return now?.key === key && now.routerUrl === routerUrl && now.account === account;
  }
}

function isSafeAddress(address: string): boolean {
  return URL.parse(address)?.protocol === 'https:' || PLAIN_LOOPBACK.test(address);
}

function keyTag(key: string): string {
  const digest = sha256(Buffer.from(`${KEY_TAG_LABEL}\n${key}`));
  return digest.toString('hex', 0, KEY_TAG_BYTES);
}

async function exchange(
  { key, routerUrl }: RouterIdentity,
  method: string,
  path: string,
  body: object | undefined,
): Promise<Response> {
  try {
    return await fetch(routerUrl + REMOTE + path, {
      method,
      headers: {
        authorization: `Bearer ${key}`,
        accept: 'application/json',
        [TARN_CLIENT_HEADER]: tarnClient(),
        ...(body && { 'content-type': 'application/json' }),
      },
      ...(body && { body: JSON.stringify(body) }),
      cache: 'no-store',
      redirect: 'error',
      signal: AbortSignal.timeout(TIMEOUT_MS),
    });
  } catch (cause) {
    throw new RouterApiError('remote-control-router-unavailable', 0, { cause });
  }
}

async function bodyOf(answer: Response): Promise<Buffer> {
  try {
    return await collectResponseBody(answer, ROUTER_RESPONSE_MAX);
  } catch (error) {
    if (!(error instanceof BodyTooLarge)) throw error;
    throw new RouterApiError('remote-control-response-too-large', answer.status);
  }
}

function accountChanged(): RouterApiError {
  return new RouterApiError('remote-control-account-changed', 409);
}

const REFUSALS: Readonly<Record<number, string>> = {
  401: 'sign-in-required',
  403: 'forbidden',
  409: 'conflict',
  410: 'update-required',
  429: 'rate-limited',
};

function refusalOf({ status, headers }: Response): string {
  if (status >= 500) return 'remote-control-router-unavailable';
  if (status === 404) {
    // A router that knows remote control says what is missing; any other has no such path.
    const isJson = headers.get('content-type')?.includes('application/json');
    return `remote-control-${isJson ? 'not-found' : 'unsupported'}`;
  }
  return `remote-control-${REFUSALS[status] ?? 'request-failed'}`;
}
