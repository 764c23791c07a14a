/** Wires the user's account: its routers, the keyring, and the sign-in with its profile. */
import { hostname } from 'node:os';
import { DEFAULT_ROUTER_URL } from '../../../shared/build-settings.ts';
import { developmentSwitches } from '../../development-switches.ts';
import { accountProfileId } from '../../services/account/account-identity.ts';
import { AuthService, type ProfileOfAccount } from '../../services/account/auth-service.ts';
import type { DeviceCredential } from '../../services/account/device-credential.ts';
import { profileBelongsTo } from '../../services/account/profiles.ts';
import type { Vault } from '../../services/account/vault.ts';
import { log } from '../../services/log/log.ts';
import { rememberSecret } from '../../services/log/secrets.ts';
import { CatalogService } from '../../services/models/catalog-service.ts';
import { BalanceService } from '../../services/router/balance-service.ts';
import { RouterClient } from '../../services/router/router-client.ts';
import type { Store } from '../../services/store/store.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import type { ShellPlatform } from '../shell-platform.ts';
import type { Account, AccountData } from './account.ts';
import { routerPages, trustDevelopmentRouter } from './development-router.ts';
import { systemBrowser } from './system-browser.ts';

export type AccountPlatform = Pick<
  ShellPlatform,
  'packaged' | 'version' | 'secrets' | 'openExternal' | 'switchProfile'
>;

export function createAccount(
  platform: AccountPlatform,
  settings: Pick<SettingsService, 'doc' | 'language'>,
  machineData: string,
  openedProfile = machineData,
): Account {
  const clients = new Map<string, RouterClient>();
  const clientFor = (routerUrl: string) => {
    const client =
      clients.get(routerUrl) ??
      new RouterClient({ baseUrl: routerUrl, userAgent: `TarnVerdal/${platform.version}` });
    clients.set(routerUrl, client);
    return client;
  };
  const { secrets } = platform;
  const vault = sealingVault(secrets);
  trustDevelopmentRouter(platform.packaged);
  const { routerUrl = settings.doc.routerUrl } = developmentSwitches(
    process.env,
    platform.packaged,
  );
  const auth = new AuthService({
    // One sign-in for the whole computer, whatever profile is open.
    folder: machineData,
    vault: {
      ...vault,
      unavailableReason: async () =>
        (await secrets.plaintext()) ? 'sign-in-secure-storage-required' : undefined,
    },
    routerUrl: routerUrl ?? DEFAULT_ROUTER_URL,
    openExternal: systemBrowser(platform),
    pagesOf: routerPages(platform.packaged),
    clientFor,
    language: settings.language,
    deviceName: hostname(),
    log,
    ...profileOf(platform, machineData, openedProfile),
  });
  return {
    vault,
    plaintextBackend: () => secrets.plaintext(),
    clientFor,
    auth,
    key() {
      const key = auth.key();
      if (key !== undefined) rememberSecret(key);
      return key;
    },
    client: () => clientFor(auth.routerUrl()),
  };
}

/** What the account shows of itself. A key that the router refuses to either ends the sign-in. */
export function createAccountData(store: Store, account: Account): AccountData {
  const { client, key, auth } = account;
  const options = { client, key, log, onUnauthenticated: () => auth.expire('revoked') };
  return {
    catalog: new CatalogService({ ...options, store }),
    balance: new BalanceService(options),
  };
}

/** A keyring that keeps plain text protects nothing, and is as good as none. */
function sealingVault(secrets: ShellPlatform['secrets']): Vault {
  return {
    isAvailable: async () => (await secrets.isAvailable()) && !(await secrets.plaintext()),
    encrypt: text => secrets.encrypt(text),
    decrypt: sealed => secrets.decrypt(sealed),
  };
}

function profileOf(
  { switchProfile }: AccountPlatform,
  machineData: string,
  openedProfile: string,
): { readonly profile?: ProfileOfAccount } {
  if (!switchProfile) return {};
  const idOf = ({ routerUrl, user }: DeviceCredential) => accountProfileId(routerUrl, user.email);
  return {
    profile: {
      accepts: credential => profileBelongsTo(machineData, openedProfile, idOf(credential)),
      elsewhere(credential) {
        log('account: another account signed in; opening its profile');
        switchProfile(idOf(credential));
      },
    },
  };
}
