/** Puts agents and language tools into the engine of a server that is connected directly. */

import { languageToolsConfig } from '../../../../domain/language-tools/language-tools.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import {
  type RuntimeOptions,
  runtimeCanonicalJson,
  sameDefinition,
} from '../../../../domain/servers/runtime-options.ts';
import { isRecord, ownValue } from '../../../../shared/unknown-values.ts';
import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import { isServerAtWork } from '../../servers/connections/server-at-work.ts';

const BUSY = 'remote-managed-config-busy';
const UNAVAILABLE = 'remote-managed-config-unavailable';
const UNCONFIRMED = 'remote-managed-config-unconfirmed';

type Clients = Pick<RemoteClients, 'v2' | 'fetch' | 'baseUrl'>;
type Options = Pick<RuntimeOptions, 'definitions' | 'languageTools'>;
type Json = Readonly<Record<string, unknown>>;

/**
 * A change ends all that the engine is doing, in every directory: its turns, its event streams and its
 * terminals. So only what differs is written, and only while no task works.
 */
export async function applyRuntimeOptions(
  clients: Clients,
  directory: string,
  options: Options,
  busy: () => boolean,
): Promise<void> {
  const { data, error } = await clients.v2.global.config.get();
  const config: unknown = data;
  if (error || !isRecord(config)) throw new VerdalError(UNAVAILABLE);
  const missing = missingDefinitions(config, options);
  const tools = languageConfig(options);
  const differing = differingKeys(config, tools);
  if (missing.length > 0 || differing.length > 0) {
    await assertIdle(clients, busy, UNAVAILABLE);
    // An update only ever adds to an object, and the engine fails to put one in the place of a flag.
    const cleared = differing.filter(key => isRecord(tools[key]) && config[key] !== undefined);
    if (cleared.length > 0) {
      await update(clients, Object.fromEntries(cleared.map(key => [key, null])));
      await assertIdle(clients, busy, BUSY);
    }
    await update(clients, {
      ...(missing.length > 0 && { agent: Object.fromEntries(missing) }),
      ...tools,
    });
  }
  await verifyRuntimeOptions(clients, directory, options);
}

/** Fails unless the engine works by them in the directory. */
export async function verifyRuntimeOptions(
  { v2 }: Pick<Clients, 'v2'>,
  directory: string,
  options: Options,
): Promise<void> {
  const { data: config, error } = await v2.config.get({ directory });
  const holds =
    !error &&
    isRecord(config) &&
    missingDefinitions(config, options).length === 0 &&
    differingKeys(config, languageConfig(options)).length === 0;
  if (!holds) throw new VerdalError(UNCONFIRMED);
}

function missingDefinitions({ agent }: Json, { definitions }: Options) {
  const known = isRecord(agent) ? agent : {};
  return Object.entries(definitions).filter(
    ([name, definition]) => !sameDefinition(ownValue(known, name), definition),
  );
}

function languageConfig({ languageTools }: Options): Json {
  return languageTools ? { ...languageToolsConfig(languageTools) } : {};
}

function differingKeys(config: Json, wanted: Json): readonly string[] {
  return Object.keys(wanted).filter(
    key => runtimeCanonicalJson(config[key]) !== runtimeCanonicalJson(wanted[key]),
  );
}

async function assertIdle(clients: Clients, busy: () => boolean, unreadable: string) {
  const isAtWork = await isServerAtWork(clients).catch((cause: unknown) => {
    throw new VerdalError(unreadable, undefined, { cause });
  });
  if (isAtWork || busy()) throw new VerdalError(BUSY);
}

async function update({ v2 }: Clients, config: Json): Promise<void> {
  const { error } = await v2.global.config.update({ config });
  if (error) throw new VerdalError(UNCONFIRMED);
}
