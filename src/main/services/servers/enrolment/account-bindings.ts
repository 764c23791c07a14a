/** Which saved server each server of an account has become on this computer. */
import { isRecord } from '../../../../shared/unknown-values.ts';
import {
  parseServerBindingKey,
  type ServerBinding as ServerReference,
  serverBindingKey,
} from '../../account/account-identity.ts';
import type { Store } from '../../store/store.ts';

const SETTING = 'enrolledServerConnections';

export type { ServerReference };

export interface AccountBinding {
  readonly connectionId: string;
  /** Of the certificate, as the account lists it. */
  readonly fingerprint: string;
  /** The user has removed the server from this computer: it doesn't come back by itself. */
  readonly ignored?: boolean;
  /** The server was seen working with its models. */
  readonly ready?: boolean;
}

/** Changes last once `save` has written them. */
export class AccountBindings {
  readonly #store: Store;
  readonly #bindings = new Map<string, ServerReference & { readonly binding: AccountBinding }>();
  /** What isn't understood is kept as it was. */
  readonly #others: Record<string, unknown> = {};

  constructor(store: Store) {
    this.#store = store;
    const saved = store.getSetting(SETTING, {});
    for (const [key, value] of Object.entries(isRecord(saved) ? saved : {})) {
      const reference = parseServerBindingKey(key);
      const binding = bindingIn(value);
      if (reference && binding) this.#bindings.set(key, { ...reference, binding });
      else this.#others[key] = value;
    }
  }

  get({ identity, serverId }: ServerReference): AccountBinding | undefined {
    return this.#bindings.get(serverBindingKey(identity, serverId))?.binding;
  }

  set({ identity, serverId }: ServerReference, binding: AccountBinding): void {
    this.#bindings.set(serverBindingKey(identity, serverId), { identity, serverId, binding });
  }

  delete({ identity, serverId }: ServerReference): void {
    this.#bindings.delete(serverBindingKey(identity, serverId));
  }

  /** By the id of the server. */
  forAccount(identity: string): ReadonlyMap<string, AccountBinding> {
    const own = [...this.#bindings.values()].filter(entry => entry.identity === identity);
    return new Map(own.map(({ serverId, binding }) => [serverId, binding]));
  }

  /** Of any account. */
  forConnection(connectionId: string) {
    return [...this.#bindings.values()].filter(
      ({ binding }) => binding.connectionId === connectionId,
    );
  }

  save(): void {
    const bindings = [...this.#bindings].map(([key, { binding }]) => [key, binding]);
    this.#store.setSetting(SETTING, { ...this.#others, ...Object.fromEntries(bindings) });
  }
}

function bindingIn(value: unknown): AccountBinding | null {
  if (!isRecord(value) || typeof value.connectionId !== 'string') return null;
  const { connectionId, fingerprint, ignored, ready } = value;
  return {
    connectionId,
    fingerprint: typeof fingerprint === 'string' ? fingerprint : '',
    ...(typeof ignored === 'boolean' && { ignored }),
    ...(typeof ready === 'boolean' && { ready }),
  };
}
