import type { XCrtc, XGeometry, XRandr, XScreenResources } from 'x11';
import type { Rectangle, Screens } from '../shell.ts';
import { type Monitors, type Strut, screensOf, strutsOf } from './work-areas.ts';
import type { X11Connection } from './x11-connection.ts';

export async function readScreens(connection: X11Connection): Promise<Screens> {
  const [monitors, freeDesktop, struts] = await Promise.all([
    readMonitors(connection),
    readFreeDesktop(connection),
    readStruts(connection),
  ]);
  return screensOf(monitors, freeDesktop, struts);
}

async function readMonitors(connection: X11Connection): Promise<Monitors> {
  const { root } = connection;
  const randr = await connection.ask<XRandr>((client, answer) => client.require('randr', answer));
  await connection.ask<readonly number[]>((_, answer) => randr.QueryVersion(1, 3, answer));
  const [geometry, resources, primaryOutput] = await Promise.all([
    connection.ask<XGeometry>((client, answer) => client.GetGeometry(root, answer)),
    connection.ask<XScreenResources>((_, answer) => randr.GetScreenResourcesCurrent(root, answer)),
    connection.ask<number>((_, answer) => randr.GetOutputPrimary(root, answer)),
  ]);
  const crtcs = await Promise.all(
    resources.crtcs.map(crtc =>
      connection.ask<XCrtc>((_, answer) =>
        randr.GetCrtcInfo(crtc, resources.config_timestamp, answer),
      ),
    ),
  );
  const lit = crtcs.filter(crtc => crtc.mode !== 0);
  const desktop = { x: 0, y: 0, width: geometry.width, height: geometry.height };
  const primary = lit.find(crtc => crtc.output.includes(primaryOutput)) ?? lit[0];
  return {
    desktop,
    all: lit.length > 0 ? withoutMirrors(lit.map(rectangleOf)) : [desktop],
    primary: primary === undefined ? desktop : rectangleOf(primary),
  };
}

function rectangleOf({ x, y, width, height }: XCrtc): Rectangle {
  return { x, y, width, height };
}

function withoutMirrors(monitors: readonly Rectangle[]): readonly Rectangle[] {
  return [...new Map(monitors.map(monitor => [JSON.stringify(monitor), monitor])).values()];
}

/** Null without a window manager that keeps panels free. */
async function readFreeDesktop(connection: X11Connection): Promise<Rectangle | null> {
  const { root } = connection;
  const [[current = 0], areas] = await Promise.all([
    connection.readNumbers(root, '_NET_CURRENT_DESKTOP'),
    connection.readNumbers(root, '_NET_WORKAREA'),
  ]);
  const [x, y, width, height] = areas.slice(current * 4);
  if (x === undefined || y === undefined || width === undefined || height === undefined)
    return null;
  return { x, y, width, height };
}

async function readStruts(connection: X11Connection): Promise<readonly Strut[]> {
  const windows = await connection.readNumbers(connection.root, '_NET_CLIENT_LIST');
  const struts = await Promise.all(
    windows.map(async window => {
      // A panel that closes meanwhile claims nothing.
      const numbers = await connection.readNumbers(window, '_NET_WM_STRUT_PARTIAL').catch(() => []);
      return strutsOf(numbers);
    }),
  );
  return struts.flat();
}
