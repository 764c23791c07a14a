/** The names under which the engine knows the connectors. */
import { ownValue } from '../../../../shared/unknown-values.ts';
import type { ConnectorNames } from './engine-config.ts';

const NAME_MAX = 48;

/** The name of a connector's tool server; the permissions for its tools begin with it. */
export function connectorServer(id: string, names: ConnectorNames): string {
  return `connector_${ownValue(names, id) ?? sanitizeId(id)}`;
}

export function sanitizeId(id: string): string {
  return id.replace(/[^A-Za-z0-9_-]/gu, '_').slice(0, NAME_MAX);
}

/**
 * Adds names for the connectors that have none yet. An assigned name stays taken when its connector
 * is gone: nobody else gets what was allowed to it.
 */
export function sanitizeIds(ids: readonly string[], assigned: ConnectorNames = {}): ConnectorNames {
  const names = new Map(Object.entries(assigned));
  const taken = new Set(names.values());
  for (const id of ids) {
    if (names.has(id)) continue;
    const name = freeName(sanitizeId(id), taken);
    names.set(id, name);
    taken.add(name);
  }
  return Object.fromEntries(names);
}

function freeName(base: string, taken: ReadonlySet<string>): string {
  if (!taken.has(base)) return base;
  for (let number = 2; ; number += 1) {
    const name = `${base.slice(0, NAME_MAX - 2)}_${number}`;
    if (!taken.has(name)) return name;
  }
}
