import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { Vault } from '../../services/account/vault.ts';
import type { ConnectorServiceOptions } from '../../services/connectors/connector-options.ts';
import { readProfileSetting, saveProfileSetting } from '../../services/store/profile-settings.ts';
import type { Store } from '../../services/store/store.ts';

/** Keeps the credentials of connectors in the profile, sealed, each in a row of its own. */
export function sealedRows(
  store: Store,
  vault: Vault,
  kind: string,
  refusal: string,
): Pick<ConnectorServiceOptions, 'read' | 'write' | 'encrypt' | 'decrypt'> {
  const rowOf = (id: string) => `${kind}:${id}`;
  return {
    read(id) {
      const sealed = readProfileSetting(store, rowOf(id), null);
      return typeof sealed === 'string' ? sealed : null;
    },
    write: (id, sealed) => saveProfileSetting(store, rowOf(id), sealed),
    async encrypt(text) {
      if (!(await vault.isAvailable())) throw new VerdalError(refusal);
      return Buffer.from(await vault.encrypt(text)).toString('base64');
    },
    decrypt: sealed => vault.decrypt(Buffer.from(sealed, 'base64')),
  };
}
