/**
 * What the window has read from servers, so that every screen shows it at once. It lasts as long as
 * the page. The service is the object through which the values were read: each computer has its own.
 */
import type { RemoteConnectionInfo } from '../../domain/servers/remote-connections.ts';
import { Emitter } from '../../shared/emitter.ts';

const valuesOf = new WeakMap<object, Map<string, unknown>>();
const stored = new Emitter<void>();

export function storeServerValue(service: object, key: string, value: unknown): void {
  const values = valuesOf.get(service) ?? new Map<string, unknown>();
  valuesOf.set(service, values.set(key, value));
  stored.emit();
}

/** Who stores under a key decides what lies there: a key begins with the name of its kind. */
export function readServerValue<Value>(service: object, key: string): Value | undefined {
  return valuesOf.get(service)?.get(key) as Value | undefined;
}

export function subscribeServerValues(listener: () => void): () => void {
  return stored.subscribe(listener);
}

/** Changes with all that can change what a server answers; part of the keys. */
export function serverConnectionKey(connection: RemoteConnectionInfo | undefined): string | null {
  if (!connection) return null;
  const { address, username, kind, status, router } = connection;
  const linked = [router?.status, router?.routerUrl, router?.user?.email];
  return JSON.stringify([address, username, kind, status, ...linked]);
}
