import type { AuthService } from '../../services/account/auth-service.ts';
import type { Vault } from '../../services/account/vault.ts';
import type { CatalogService } from '../../services/models/catalog-service.ts';
import type { BalanceService } from '../../services/router/balance-service.ts';
import type { RouterClient } from '../../services/router/router-client.ts';

/** What the other services know of the user's account; there is one for the running application. */
export interface Account {
  /** Available only where nothing is kept as plain text. */
  readonly vault: Vault;
  /** Whether this computer could keep secrets only as plain text. */
  plaintextBackend(): Promise<boolean>;
  clientFor(routerUrl: string): RouterClient;
  readonly auth: AuthService;
  /** The router key while signed in. Whoever reads it has it masked in every log line. */
  key(): string | undefined;
  /** Of the router that issued the key, or that would. */
  client(): RouterClient;
}

export interface AccountData {
  readonly catalog: CatalogService;
  readonly balance: BalanceService;
}
