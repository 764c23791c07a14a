import type { CheckedUpdate } from '../../domain/ports/contracts/update.ts';
import type { PortClient } from '../../domain/ports/port-contract.ts';
import { portErrorCode } from '../../domain/ports/port-errors.ts';
import type { UpdateState } from '../../domain/updates/update-state.ts';
import type { UpdateCheckOutcome, UpdatesPort } from './app-ports.ts';
import type { PortStreams } from './port-streams.ts';

/** A computer that doesn't know updates, or doesn't let this window see them, has none to tell. */
const NOTHING_TO_TELL = new Set([
  'unknown-port-method',
  'remote-control-version',
  'remote-control-method-unavailable',
  'forbidden',
]);

export function updatesPort(host: PortClient<'update'>, streams: PortStreams): UpdatesPort {
  return {
    install: host.install,
    setChannel: host.setChannel,
    async check() {
      const known = streams.countOf('update');
      const checked = await host.check();
      if (streams.countOf('update') === known) streams.tellUpdate(stateOf(checked));
      return outcomeOf(checked);
    },
    subscribe(listener) {
      const unsubscribe = streams.updates.subscribe(listener);
      if (streams.updates.latest) listener(streams.updates.latest);
      return unsubscribe;
    },
  };
}

export async function readUpdateState(host: PortClient<'update'>): Promise<UpdateState | null> {
  try {
    return await host.state();
  } catch (error) {
    if (NOTHING_TO_TELL.has(portErrorCode(error) ?? '')) return null;
    throw error;
  }
}

/** Earlier versions tell less of what they found. */
export function stateOf(checked: CheckedUpdate): UpdateState {
  const { version, downloaded, enabled, channel } = checked;
  return {
    version,
    downloaded,
    installing: checked.installing ?? false,
    progress: checked.progress ?? null,
    manual: checked.manual ?? null,
    automatic: enabled,
    ...(channel !== undefined && { channel }),
  };
}

function outcomeOf({ enabled, version, manual }: CheckedUpdate): UpdateCheckOutcome {
  if (enabled) return version === null ? { kind: 'latest' } : { kind: 'available', version };
  return manual ? { kind: 'manual', ...manual } : { kind: 'off' };
}
