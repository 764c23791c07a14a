/** The managed cloud behind the router: one region, to which the router issues grants. */
import { z } from 'zod';
import type { Certificate } from '../certificate.ts';
import type { StandInServer } from '../server/start.ts';
import type { Accounts } from './accounts.ts';
import { HttpFailure } from './http-failure.ts';

const GRANT_MS = 10 * 60_000;
export const controlTokenSchema = z.strictObject({
  audience: z.literal('tarn-cloud-control'),
  region: z.string(),
});

export interface CloudOptions {
  readonly folder: () => string;
  readonly accounts: Accounts;
  /** Applications trust it as the router's, and a region has no other. */
  readonly certificate: () => Promise<Certificate>;
  readonly routerUrl: string;
}

export class Cloud implements AsyncDisposable {
  /** How long the next grants are in force. */
  grantMs = GRANT_MS;
  readonly #options: CloudOptions;
  #region: Promise<StandInServer> | undefined;

  constructor(options: CloudOptions) {
    this.#options = options;
  }

  /** Starts when somebody first wants to know of it. */
  region(): Promise<StandInServer> {
    this.#region ??= this.#start();
    return this.#region;
  }

  /** As it is shipped with an application. */
  async catalog() {
    const { id, name, endpoint } = await this.#describe();
    return { version: 1, qualified: true, regions: [{ id, name, endpoint }] };
  }

  async grant(region: string) {
    const { id, endpoint } = await this.#describe();
    if (region !== id) throw new HttpFailure({ refuse: 400, message: 'No such region' });
    const { issueGrant } = await import('../server/managed/grants.ts');
    const expiresAt = Date.now() + this.grantMs;
    const token = issueGrant((await this.region()).password, expiresAt);
    return { token, expiresAt, region, endpoint };
  }

  async [Symbol.asyncDispose](): Promise<void> {
    await (await this.#region)?.[Symbol.asyncDispose]();
  }

  async #describe() {
    const { CLOUD_REGION } = await import('../server/managed/cloud.ts');
    const { address } = (await this.region()).input;
    return { id: CLOUD_REGION, name: 'North', endpoint: address };
  }

  async #start(): Promise<StandInServer> {
    const { folder, accounts, certificate, routerUrl } = this.#options;
    const { startStandInServer } = await import('../server/start.ts');
    const { key } = accounts.issueKey({ name: 'Cloud', email: 'cloud@example.org' }, 'Cloud');
    return startStandInServer({
      folder: folder(),
      kind: 'cloud',
      certificate: await certificate(),
      router: { url: routerUrl, key },
    });
  }
}
