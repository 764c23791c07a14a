/** How the servers of one source are told apart: for us by keys, for the user by names. */
import type { ImportSource } from '../../../../domain/connectors/connector-imports.ts';
import type { ImportedServer } from './imported-server.ts';

const NAME_MAX = 200;

/** They are the same on every reading of an unchanged file. */
export function importKeys(
  source: ImportSource,
  servers: readonly Pick<ImportedServer, 'name'>[],
): readonly string[] {
  const bases = servers.map(({ name }) => `${source}:${name}`);
  const reserved = new Set(bases);
  const used = new Set<string>();
  const counters = new Map<string, number>();
  return bases.map(base => {
    let key = base;
    while (used.has(key) || (key !== base && reserved.has(key))) {
      const count = (counters.get(base) ?? 1) + 1;
      counters.set(base, count);
      key = `${base}#${count}`;
    }
    used.add(key);
    return key;
  });
}

/** Servers of one name carry the name of their project. */
export function displayNames(
  servers: readonly Pick<ImportedServer, 'name' | 'project'>[],
): readonly string[] {
  const sameNames = Map.groupBy(servers, ({ name }) => name.trim());
  const labelled = new Map<string, number>();
  return servers.map(({ name, project }) => {
    const title = name.trim();
    if (project === undefined || sameNames.get(title)?.length === 1) return withSuffix(title, '');
    const place = JSON.stringify([title, project]);
    const count = (labelled.get(place) ?? 0) + 1;
    labelled.set(place, count);
    return withSuffix(title, count === 1 ? ` (${project})` : ` (${project} #${count})`);
  });
}

function withSuffix(title: string, suffix: string): string {
  return `${(title || 'MCP').slice(0, NAME_MAX - suffix.length)}${suffix}`;
}
