import { VerdalError } from '../../../domain/ports/port-errors.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { accountBindingIdentity } from '../../services/account/account-identity.ts';
import type { IssuedCredential } from '../../services/account/device-credential.ts';
import { log } from '../../services/log/log.ts';
import { forgetSecret, rememberSecret } from '../../services/log/secrets.ts';
import { RouterError } from '../../services/router/router-error.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import type { Account } from './account.ts';

type AdoptingAccount = Pick<Account, 'auth' | 'clientFor'>;

/**
 * Takes over the key that a web client hands to the computer that serves it. A sign-in that still
 * holds is kept, and the client's key, which nobody needs then, is revoked.
 */
export async function adoptDeviceCredential(
  account: AdoptingAccount,
  settings: Pick<SettingsService, 'queued' | 'change'>,
  credential: IssuedCredential,
): Promise<'adopted' | 'kept'> {
  rememberSecret(credential.key);
  const { auth } = account;
  const state = auth.current();
  if (state.kind !== 'signed-in') {
    await auth.adoptCredential(credential);
    await settings.queued(() => settings.change({ routerUrl: credential.routerUrl }));
    return 'adopted';
  }

  const { routerUrl, user } = credential;
  const identity = accountBindingIdentity(auth.routerUrl(), state.user.email);
  if (identity !== accountBindingIdentity(routerUrl, user.email)) {
    throw new VerdalError('host-credential-account-mismatch');
  }
  const held = auth.key();
  if (held === credential.key) return 'kept';
  if (held !== undefined && (await isRevoked(account, routerUrl, held))) {
    // Somebody may have signed out meanwhile, and must stay so.
    if (auth.key() !== held) throw new VerdalError('operation-cancelled');
    await auth.adoptCredential(credential, true);
    return 'adopted';
  }
  await revokeSurplus(account, credential);
  return 'kept';
}

async function isRevoked(
  account: AdoptingAccount,
  routerUrl: string,
  key: string,
): Promise<boolean> {
  try {
    await account.clientFor(routerUrl).key(key);
    return false;
  } catch (error) {
    return error instanceof RouterError && error.status === 401;
  }
}

async function revokeSurplus(
  account: AdoptingAccount,
  credential: IssuedCredential,
): Promise<void> {
  try {
    await account.clientFor(credential.routerUrl).revokeKey(credential.key);
  } catch (error) {
    log(`host: the surplus web key was not revoked: ${messageOf(error)}`);
  }
  forgetSecret(credential.key);
}
