/** A computer that signs in to the stand-in router. */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { AuthState } from '../../src/domain/account/auth-state.ts';
import {
  AuthService,
  type AuthServiceOptions,
} from '../../src/main/services/account/auth-service.ts';
import { CRED_FILE } from '../../src/main/services/account/key-file.ts';
import type { Vault } from '../../src/main/services/account/vault.ts';
import { type ExchangedKey, RouterClient } from '../../src/main/services/router/router-client.ts';
import type { StandInRouter } from '../../stand-ins/router/start.ts';
import { temporaryFolder } from './temporary-folder.ts';

/** Named places at which an operation waits; a test can let something happen there. */
export type Reached = (wait: string) => void | Promise<void>;

export interface SignInDeviceOptions extends Partial<AuthServiceOptions> {
  readonly reached?: Reached;
  /** Whether the user allows the device as soon as the browser opens. */
  readonly allows?: boolean;
}

export class SignInDevice {
  readonly auth: AuthService;
  readonly folder: string;
  readonly states: AuthState[] = [];
  readonly log: string[] = [];
  /** Every key that the router has ever given to this computer. */
  readonly issued: string[] = [];
  readonly #router: StandInRouter;

  constructor(router: StandInRouter, options: SignInDeviceOptions = {}) {
    const { reached = () => {}, allows = true, ...changes } = options;
    this.#router = router;
    this.folder = options.folder ?? temporaryFolder();
    const { issued } = this;
    class WatchedClient extends RouterClient {
      override async deviceExchange(code: string, verifier: string): Promise<ExchangedKey> {
        await reached('exchange');
        const answer = await super.deviceExchange(code, verifier);
        issued.push(answer.key);
        await reached('issued');
        return answer;
      }

      override async revokeKey(key: string): Promise<void> {
        await reached('revocation');
        return super.revokeKey(key);
      }
    }
    this.auth = new AuthService({
      folder: this.folder,
      vault: testVault(reached),
      routerUrl: router.url,
      async openExternal(url) {
        await reached('browser');
        if (allows) await router.authorize(url);
      },
      // Whatever address it is known by, only the stand-in is asked.
      clientFor: () => new WatchedClient({ baseUrl: router.url }),
      deviceName: 'desk',
      log: line => this.log.push(line),
      ...changes,
    });
    this.auth.subscribe(state => this.states.push(state));
  }

  get keyFile(): string {
    return join(this.folder, CRED_FILE);
  }

  get keepsKey(): boolean {
    return existsSync(this.keyFile);
  }

  /** The address of the page that the browser was sent to last. */
  get page(): string {
    const waiting = this.states.findLast(state => state.kind === 'waiting-browser');
    if (!waiting) throw new Error('no sign-in waits for the browser');
    return waiting.url;
  }

  /** Those of its keys that still open the account. */
  async goodKeys(): Promise<readonly string[]> {
    const client = new RouterClient({ baseUrl: this.#router.url });
    const good = await Promise.all(
      this.issued.map(key =>
        client.key(key).then(
          () => true,
          () => false,
        ),
      ),
    );
    return this.issued.filter((_, index) => good[index]);
  }
}

const secret = randomBytes(32);
const iv = randomBytes(16);

/** Seals for this process only. */
export function testVault(reached: Reached = () => {}): Vault {
  return {
    async isAvailable() {
      await reached('keyring');
      return true;
    },
    async encrypt(text) {
      await reached('sealing');
      const cipher = createCipheriv('aes-256-ctr', secret, iv);
      return Buffer.concat([cipher.update(text), cipher.final()]);
    },
    async decrypt(sealed) {
      await reached('unsealing');
      const decipher = createDecipheriv('aes-256-ctr', secret, iv);
      return Buffer.concat([decipher.update(sealed), decipher.final()]).toString();
    },
  };
}
