/** An X11 display that nobody sees, for machines without one and for tests. */
import { eventMask } from 'x11';
import { CompanionProcess } from './companion-process.ts';
import { X11Connection } from './x11-connection.ts';

export interface VirtualDisplay {
  /** What programs find in the variable DISPLAY. */
  readonly display: string;
  stop(): Promise<void>;
}

const SERVER_OPTIONS = [
  ...['-displayfd', '3'],
  ...['-screen', '0', '1920x1080x24'],
  ...['-nolisten', 'tcp'],
  '-noreset',
];

/** With a window manager. Both last until `stop`, or until this process ends in whatever way. */
export async function startVirtualDisplay(): Promise<VirtualDisplay> {
  const server = new CompanionProcess({ program: 'Xvfb', args: SERVER_OPTIONS });
  const companions = [server];
  const stop = async () => {
    for (const companion of companions.toReversed()) await companion.stop();
  };
  try {
    const display = `:${(await server.firstWords()).trim()}`;
    const connection = await X11Connection.open(display);
    connection.admitOnlyThisUser();
    const windowManager = new CompanionProcess({
      program: 'openbox',
      args: ['--sm-disable'],
      env: { DISPLAY: display },
    });
    companions.push(windowManager);
    await windowManager.whileItRuns(windowsAreManaged(connection));
    connection.close();
    return { display, stop };
  } catch (error) {
    await stop();
    throw error;
  }
}

function windowsAreManaged(connection: X11Connection): Promise<void> {
  return new Promise((resolve, reject) => {
    connection.lost.subscribe(reject);
    connection.events.subscribe(({ atom }) => {
      if (atom === connection.atom('_NET_SUPPORTING_WM_CHECK')) resolve();
    });
    connection.listen(connection.root, eventMask.PropertyChange);
  });
}
