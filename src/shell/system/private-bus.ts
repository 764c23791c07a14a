/** A session bus apart from the user's, for machines without one and for tests. */
import { randomUUID } from 'node:crypto';
import { join } from 'node:path';
import { CompanionProcess } from './companion-process.ts';

export interface PrivateBus {
  /** What programs find in the variable DBUS_SESSION_BUS_ADDRESS. */
  readonly address: string;
  stop(): Promise<void>;
}

/** Lasts until `stop`, or until this process ends in whatever way. */
export async function startPrivateBus(): Promise<PrivateBus> {
  const address = `unix:abstract=tarn-verdal-${randomUUID()}`;
  const config = join(import.meta.dirname, 'private-bus.conf');
  const server = new CompanionProcess({
    program: 'dbus-daemon',
    args: [
      ...[`--config-file=${config}`, `--address=${address}`],
      ...['--nofork', '--nopidfile', '--nosyslog', '--print-address=3'],
    ],
  });
  const stop = () => server.stop();
  try {
    await server.firstWords();
    return { address, stop };
  } catch (error) {
    await stop();
    throw error;
  }
}
