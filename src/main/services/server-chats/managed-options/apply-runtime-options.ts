/** Puts agents and language tools into the engine of a server that is connected directly. */
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { optionsUpdate, type RuntimeOptions } from '../../../../domain/servers/runtime-options.ts';
import { isRecord } from '../../../../shared/unknown-values.ts';
import type { RemoteClients } from '../../servers/connections/remote-clients.ts';
import { isServerAtWork } from '../../servers/connections/server-at-work.ts';
import { answered } from '../engine-answers.ts';
import { writeConfig } from './write-config.ts';

const BUSY = 'remote-managed-config-busy';
const UNAVAILABLE = 'remote-managed-config-unavailable';
const UNCONFIRMED = 'remote-managed-config-unconfirmed';

type Clients = Pick<RemoteClients, 'v2' | 'fetch' | 'baseUrl'>;

/**
 * A change ends all that the engine is doing, in every directory: its turns, its event streams and its
 * terminals. So only what differs is written, and only while no task works.
 */
export async function applyRuntimeOptions(
  clients: Clients,
  directory: string,
  options: RuntimeOptions,
  busy: () => boolean,
): Promise<void> {
  const config: unknown = await answered(clients.v2.global.config.get(), UNAVAILABLE);
  if (!isRecord(config)) throw new VerdalError(UNAVAILABLE);
  const update = optionsUpdate(config, options);
  if (update) {
    await assertIdle(clients, busy, UNAVAILABLE);
    if (update.cleared) {
      await writeConfig(clients, update.cleared, UNCONFIRMED);
      await assertIdle(clients, busy, BUSY);
    }
    await writeConfig(clients, update.config, UNCONFIRMED);
  }
  await verifyRuntimeOptions(clients, directory, options);
}

/** Fails unless the engine works by them in the directory. */
async function verifyRuntimeOptions(
  { v2 }: Pick<Clients, 'v2'>,
  directory: string,
  options: RuntimeOptions,
): Promise<void> {
  const config: unknown = await answered(v2.config.get({ directory }), UNCONFIRMED);
  if (!isRecord(config) || optionsUpdate(config, options)) throw new VerdalError(UNCONFIRMED);
}

async function assertIdle(clients: Clients, busy: () => boolean, unreadable: string) {
  const isAtWork = await isServerAtWork(clients).catch((cause: unknown) => {
    throw new VerdalError(unreadable, undefined, { cause });
  });
  if (isAtWork || busy()) throw new VerdalError(BUSY);
}
