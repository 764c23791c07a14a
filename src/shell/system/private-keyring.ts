/** An unlocked keyring apart from the user's, for machines without one and for tests. */
import { chmodSync, mkdirSync } from 'node:fs';
import { CompanionProcess } from './companion-process.ts';
import { startPrivateBus } from './private-bus.ts';
import { runProgram } from './run-program.ts';

export interface PrivateKeyring {
  /** What programs find in the variable DBUS_SESSION_BUS_ADDRESS. */
  readonly bus: string;
  stop(): Promise<void>;
}

/** Everybody can read it here: such a keyring protects nothing that is worth something. */
const PASSWORD = 'development';
const SERVICE = 'org.freedesktop.secrets';
const START_LIMIT_S = 10;

/**
 * On a session bus of its own. Both last until `stop`, or until this process ends in whatever way;
 * what the keyring holds stays in the folder.
 */
export async function startPrivateKeyring(folder: string): Promise<PrivateKeyring> {
  mkdirSync(folder, { recursive: true });
  // The service distrusts a folder that others can read.
  chmodSync(folder, 0o700);
  const { address: bus, stop: stopBus } = await startPrivateBus();
  const companions: CompanionProcess[] = [];
  const stop = async () => {
    for (const companion of companions) await companion.stop();
    await stopBus();
  };
  try {
    const env = { DBUS_SESSION_BUS_ADDRESS: bus };
    const service = new CompanionProcess({
      program: 'gnome-keyring-daemon',
      args: ['--foreground', '--components=secrets', '--control-directory=.', '--unlock'],
      // Its socket lies in the folder, whose whole path can be too long for one.
      folder,
      env: { ...env, XDG_DATA_HOME: folder },
      input: PASSWORD,
    });
    companions.push(service);
    const args = ['wait', '--session', '--timeout', String(START_LIMIT_S), SERVICE];
    const { code, complaints } = await service.whileItRuns(
      runProgram({ program: 'gdbus', args, env }),
    );
    if (code !== 0) throw new Error(`the keyring does not answer: ${complaints.trim()}`);
    return { bus, stop };
  } catch (error) {
    await stop();
    throw error;
  }
}
