/**
 * A small server in place of the model router and the account pages, for development and tests. It
 * listens on this computer only.
 */
import { join } from 'node:path';
import type { AccountUser } from '../../src/domain/account/auth-state.ts';
import { messageOf } from '../../src/shared/unknown-values.ts';
import { AccountServers, type EnrolledServer } from './account-servers.ts';
import { Accounts, type IssuedKey } from './accounts.ts';
import { builtInAnswer } from './built-in-agent.ts';
import { Cloud } from './cloud.ts';
import { AccountDevices } from './computers/account-devices.ts';
import { DeviceRelay } from './computers/device-relay.ts';
import { DeviceSignIns } from './device-sign-in.ts';
import {
  LOOPBACK,
  type LoopbackPlace,
  type LoopbackServer,
  listenOnLoopback,
} from './loopback-server.ts';
import { isTranscriptionModel, type ModelRecord, STAND_IN_MODELS } from './models.ts';
import { type ModelServer, modelsOf } from './pass-on.ts';
import { handleRequest, handleUpgrade } from './requests.ts';
import type { ReceivedRequest, RouterState } from './router-state.ts';
import { type ModelScript, playerOf } from './script.ts';
import { type Trouble, Troubles } from './troubles.ts';
import { Workspaces } from './workspaces.ts';

/** The folder also keeps the accounts and the digests of their keys. */
export interface StandInRouterOptions extends LoopbackPlace {
  /** What the models answer; without it a small agent that uses the tools it is offered. */
  readonly script?: ModelScript;
  readonly models?: readonly ModelRecord[];
  /** A real model answers in place of the script, and is paid for there. */
  readonly modelServer?: ModelServer;
  /** What a new account has. */
  readonly credits?: number;
  /** Milliseconds between two words of a streamed answer. */
  readonly pace?: number;
  /** Hears of every request, before it is answered. */
  readonly onRequest?: (request: ReceivedRequest) => void;
}

/** Well above what the application calls a low balance. */
const START_CREDITS = 500;
const TEST_USER: AccountUser = { name: 'Vera Test', email: 'vera@example.org' };

export async function startStandInRouter(
  options: StandInRouterOptions = {},
): Promise<StandInRouter> {
  return serveStandInRouter(await listenOnLoopback(options), options);
}

export function serveStandInRouter(
  server: LoopbackServer,
  options: StandInRouterOptions,
): StandInRouter {
  const accounts = new Accounts(options.folder, options.credits ?? START_CREDITS);
  const servers = new AccountServers({
    folder: options.folder,
    accounts,
    certificate: async () => (await server.certificate()).cert,
  });
  const workspaces = new Workspaces(options.folder, servers);
  const devices = new AccountDevices(options.folder, accounts);
  const state: RouterState = {
    accounts,
    devices,
    relay: new DeviceRelay(devices),
    servers,
    workspaces,
    cloud: new Cloud({
      folder: () => join(servers.root(), 'cloud'),
      accounts,
      certificate: () => server.certificate(),
      routerUrl: server.url,
    }),
    signIns: new DeviceSignIns(),
    troubles: new Troubles(),
    offer: offerOf(options),
    modelServer: options.modelServer ?? null,
    generations: new Map(),
    pace: options.pace ?? 0,
    play: playerOf(options.script ?? builtInAnswer),
    onRequest: options.onRequest ?? (() => {}),
  };
  server.answerWith((request, response) => void handleRequest(state, request, response));
  server.upgradeWith((request, socket, head) => handleUpgrade(state, request, socket, head));
  servers
    .start()
    .then(() => workspaces.start())
    .catch(error => console.error(`The account's stand-in servers fail: ${messageOf(error)}`));
  return new StandInRouter(server, state);
}

export class StandInRouter implements AsyncDisposable {
  readonly url: string;
  /** The same over TLS, with the router's own certificate. */
  readonly secureUrl: string;
  readonly port: number;
  readonly #server: LoopbackServer;
  readonly #state: RouterState;

  constructor(server: LoopbackServer, state: RouterState) {
    this.url = server.url;
    this.secureUrl = server.secureUrl;
    this.port = server.port;
    this.#server = server;
    this.#state = state;
  }

  /** The certificate as PEM. */
  async certificate(): Promise<string> {
    return (await this.#server.certificate()).cert;
  }

  /** A key as a sign-in would give it, without the browser. */
  issueKey(user: AccountUser = TEST_USER, device = 'test'): IssuedKey {
    return this.#state.accounts.issueKey(user, device);
  }

  /** A server of the account, as if an administrator had enrolled it there. */
  enrolServer(user: AccountUser = TEST_USER): Promise<EnrolledServer> {
    return this.#state.servers.enrol(user);
  }

  /** Of the account's cloud workspace. */
  putWorkspace(state: 'sleeping' | 'failed', user: AccountUser = TEST_USER): Promise<void> {
    return this.#state.workspaces.put(user.email, state);
  }

  /** The region of the managed cloud, and how long its grants are in force. */
  get cloud(): Cloud {
    return this.#state.cloud;
  }

  /** What the account's computers say to one another goes through it, and can be spoiled there. */
  get relay(): DeviceRelay {
    return this.#state.relay;
  }

  /** From now on every key is refused with 401. */
  revokeKeys(): void {
    this.#state.accounts.revokeAll();
    this.#state.relay.endRevoked();
  }

  /** Of every account. */
  setBalance(balance: number): void {
    this.#state.accounts.setBalance(balance);
  }

  setModels(models: readonly ModelRecord[]): void {
    this.#state.offer = async () => models;
  }

  /** What the models answer from now on. */
  setScript(script: ModelScript): void {
    this.#state.play = playerOf(script);
  }

  /** Spoils the next requests: a status in place of an answer, a delay, a broken body. */
  cause(trouble: Trouble): void {
    this.#state.troubles.add(trouble);
  }

  /**
   * Does what the user does in the browser on an authorization page: allows the device, or refuses.
   * Gives the answer of the application's callback page.
   */
  async authorize(
    page: string,
    { user = TEST_USER, allow = true }: { user?: AccountUser; allow?: boolean } = {},
  ): Promise<Response> {
    const asked = new URLSearchParams(new URL(page).hash.replace('#authorize?', ''));
    const [device, challenge] = [asked.get('device') ?? '', asked.get('challenge') ?? ''];
    const callback = new URL(`http://${LOOPBACK}:${asked.get('port')}/callback`);
    callback.searchParams.set('state', asked.get('state') ?? '');
    if (allow) {
      const code = this.#state.signIns.allow({ user, device, challenge });
      callback.searchParams.set('code', code);
    } else {
      callback.searchParams.set('error', 'access_denied');
    }
    return fetch(callback);
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await this.#server[Symbol.asyncDispose]();
    await this.#state.cloud[Symbol.asyncDispose]();
    await this.#state.servers[Symbol.asyncDispose]();
  }
}

function offerOf({ modelServer, models = STAND_IN_MODELS }: StandInRouterOptions) {
  return async () =>
    modelServer
      ? [...(await modelsOf(modelServer)), ...models.filter(isTranscriptionModel)]
      : models;
}
