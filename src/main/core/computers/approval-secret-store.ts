/** Where this computer keeps the secret that it shares with its owner's authenticator. */
import { RemoteError } from '../../../domain/computers/remote-error.ts';
import type { Vault } from '../../services/account/vault.ts';
import type { RemoteControlOptions } from '../../services/computers/service-options.ts';
import type { Store } from '../../services/store/store.ts';

const KEY = 'remoteControlApprovalSecret';

export function approvalSecretStore(
  store: Pick<Store, 'getSetting' | 'setSetting'>,
  vault: Vault,
): RemoteControlOptions['approvalSecret'] {
  return {
    async load() {
      const sealed = store.getSetting(KEY, null);
      if (typeof sealed !== 'string' || !(await vault.isAvailable())) return null;
      // A seal that doesn't open any more belongs to another keyring.
      return vault.decrypt(Buffer.from(sealed, 'base64')).catch(() => null);
    },
    async save(secret) {
      if (secret !== null && !(await vault.isAvailable())) {
        throw new RemoteError('remote-control-vault-unavailable');
      }
      const sealed = secret === null ? null : await vault.encrypt(secret);
      store.setSetting(KEY, sealed && Buffer.from(sealed).toString('base64'));
    },
  };
}
