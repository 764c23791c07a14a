/**
 * `real-desktop.ts` runs this as the user whose desktop it is: a display with a window manager, and
 * an unlocked keyring. Its keyboard writes Latin and Russian. All of it last as long as the process that asked for them.
 */
import { execFileSync } from 'node:child_process';
import { startPrivateKeyring } from '../../../src/shell/system/private-keyring.ts';
import { startVirtualDisplay } from '../../../src/shell/system/virtual-display.ts';
import { X11Connection } from '../../../src/shell/system/x11-connection.ts';

export interface DesktopSession {
  readonly display: string;
  readonly bus: string;
}

const [keyringFolder = '', onlooker = ''] = process.argv.slice(2);

const [{ display }, { bus }] = await Promise.all([
  startVirtualDisplay(),
  startPrivateKeyring(keyringFolder),
]);
// The tests look at the screen and use its keys and pointer from another account.
const connection = await X11Connection.open(display);
connection.admit(Number(onlooker));
// The server has done it when it answers what comes after.
await connection.readNumbers(connection.root, '_NET_WORKAREA');
connection.close();
execFileSync('setxkbmap', ['-layout', 'us,ru', '-option', 'grp:caps_toggle'], {
  env: { ...process.env, DISPLAY: display },
});
process.send?.({ display, bus } satisfies DesktopSession);
process.once('disconnect', () => process.exit());
