/** The engine of a server, as far as its link to our router goes. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import { PROVIDER_ID } from '../../opencode/config/router-provider.ts';
import { SERVER_BUSY } from '../connections/collaborators.ts';
import type { RemoteConnections } from '../connections/remote-connections.ts';
import { isServerAtWork } from '../connections/server-at-work.ts';
import { isProvisioned, type Provisioning, surplusIn } from './provisioning.ts';

const UNCONFIRMED = 'remote-router-provisioning-unconfirmed';
const UNREADABLE = 'remote-router-config-unconfirmed';

/** Waits for a call, and fails when the link was interrupted meanwhile. */
export type Step = <T>(call: Promise<T>) => Promise<T>;

export class ServerEngine {
  readonly #servers: Pick<RemoteConnections, 'clients'>;
  readonly #id: string;

  constructor(servers: Pick<RemoteConnections, 'clients'>, connectionId: string) {
    this.#servers = servers;
    this.#id = connectionId;
  }

  /** What is saved for every directory. Secrets are filled in: never write it back. */
  globalConfig(): Promise<unknown> {
    return this.#ask('GET', '/global/config', UNREADABLE);
  }

  /** The configuration by which the engine works in the directory. */
  async configOf(directory: string): Promise<unknown> {
    const config = await this.#ask('GET', pathIn('/config', directory), UNREADABLE);
    if (!isRecord(config)) throw new VerdalError(UNREADABLE);
    return config;
  }

  /**
   * Any change of the configuration ends all that the engine is doing, as does the restart without
   * which it goes on with an old key. So only what differs is written, and only while it rests.
   */
  async provision(config: unknown, document: Provisioning, key: string, step: Step): Promise<void> {
    const surplus = surplusIn(config, document);
    const isNew = surplus !== null || !isProvisioned(config, document);
    if (isNew || (await step(this.keyInUse())) !== key) {
      if (await step(this.#isBusy())) throw new VerdalError(SERVER_BUSY);
      await step(this.#setKey(key));
      if (surplus) await step(this.#ask('PATCH', '/global/config', UNCONFIRMED, surplus));
      if (isNew) await step(this.#ask('PATCH', '/global/config', UNCONFIRMED, document));
      await step(this.#ask('POST', '/global/dispose', UNCONFIRMED));
    } else {
      await step(this.#setKey(key));
    }
  }

  async removeKey(): Promise<void> {
    await this.#ask('DELETE', `/auth/${PROVIDER_ID}`, 'remote-router-server-cleanup-required');
  }

  async #setKey(key: string): Promise<void> {
    await this.#ask('PUT', `/auth/${PROVIDER_ID}`, UNCONFIRMED, { type: 'api', key });
  }

  /** The engine reads its key when it begins to work in a directory, and then keeps to it. */
  async keyInUse(): Promise<unknown> {
    const told = await this.#ask('GET', pathIn('/config/providers', '/'), UNREADABLE);
    const providers = isRecord(told) && Array.isArray(told.providers) ? told.providers : [];
    return providers.find(provider => isRecord(provider) && provider.id === PROVIDER_ID)?.key;
  }

  async #isBusy(): Promise<boolean> {
    try {
      return await isServerAtWork(await this.#servers.clients(this.#id, '/'));
    } catch (error) {
      throw new VerdalError(UNREADABLE, undefined, { cause: error });
    }
  }

  async #ask(method: string, path: string, failure: string, body?: object): Promise<unknown> {
    try {
      const { fetch, baseUrl } = await this.#servers.clients(this.#id, '/');
      const answer = await fetch(baseUrl + path, {
        method,
        ...(body && {
          headers: { 'content-type': 'application/json' },
          body: JSON.stringify(body),
        }),
      });
      const text = await answer.text();
      if (!answer.ok) {
        throw new Error(`${method} ${path}: the engine answered ${answer.status}`);
      }
      return parsed(text);
    } catch (error) {
      throw new VerdalError(failure, undefined, { cause: error });
    }
  }
}

/** What a parser says would repeat the text, which can hold secrets of the server. */
function parsed(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    throw new Error('the engine answered without JSON');
  }
}

function pathIn(path: string, directory: string): string {
  return `${path}?${new URLSearchParams({ directory })}`;
}
