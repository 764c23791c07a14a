/** Gives an application started from its source a keyring where the desktop has none for it. */
import { join } from 'node:path';
import { messageOf } from '../src/shared/unknown-values.ts';
import { type PrivateKeyring, startPrivateKeyring } from '../src/shell/system/private-keyring.ts';
import { dataFolderOf } from './application-data.ts';

/** Undefined where the user's own keyring serves. */
export async function placeKeyring(
  applicationArguments: readonly string[],
): Promise<PrivateKeyring | undefined> {
  const { DISPLAY, DBUS_SESSION_BUS_ADDRESS } = process.env;
  // Without a display nobody could unlock the user's own.
  const hasDesktop = DISPLAY && DBUS_SESSION_BUS_ADDRESS;
  if (process.platform !== 'linux' || hasDesktop) return undefined;
  // Beside the data that it protects: whoever is signed in there stays so.
  const folder = join(dataFolderOf(applicationArguments), 'development-keyring');
  try {
    return await startPrivateKeyring(folder);
  } catch (error) {
    console.error(`Nobody can sign in, because no keyring starts: ${messageOf(error)}`);
    return undefined;
  }
}
