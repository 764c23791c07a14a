/** Lists what stands on an X11 screen, from the front to the back. */
import type { XAttributes, XClientId, XGeometry, XResources, XTree } from 'x11';
import type { X11Connection } from '../../../../../shell/system/x11-connection.ts';
import { appOf, type ScreenRect, type ScreenState, type ScreenWindow } from '../host-backend.ts';
import { programNames } from './program-names.ts';

const INPUT_ONLY = 2;
const VIEWABLE = 2;
const LOCAL_PROCESS = 2;
/** Frames hold the window of a program directly, or in one more window. */
const FRAME_DEPTH = 3;

interface X11Window extends ScreenWindow {
  /** The outermost window, with the frame. */
  readonly frame: number;
}

export interface X11Screen extends ScreenState {
  readonly windows: readonly X11Window[];
}

export async function readScreen(connection: X11Connection): Promise<X11Screen> {
  const { root } = connection;
  const [frames, [active]] = await Promise.all([
    childrenOf(connection, root),
    connection.readNumbers(root, '_NET_ACTIVE_WINDOW'),
  ]);
  const owners = new Owners(connection);
  const found = await Promise.all(
    frames.toReversed().map(frame =>
      // Any window may close meanwhile.
      readWindow(connection, frame, active, owners).catch(() => null),
    ),
  );
  const windows = found.filter(window => window !== null);
  const front = windows.find(({ foreground }) => foreground);
  return { windows, frontmost: front ? appOf(front) : null, ordered: true };
}

async function readWindow(
  connection: X11Connection,
  frame: number,
  active: number | undefined,
  owners: Owners,
): Promise<X11Window | null> {
  const attributes = await connection.ask<XAttributes>((client, answer) =>
    client.GetWindowAttributes(frame, answer),
  );
  if (attributes.mapState !== VIEWABLE || attributes.klass === INPUT_ONLY) return null;
  const managed = await managedWithin(connection, frame);
  const id = managed ?? frame;
  const [bounds, title, pid, classes] = await Promise.all([
    boundsOf(connection, frame, id),
    titleOf(connection, id),
    owners.processOf(id),
    connection.readProperty(id, 'WM_CLASS'),
  ]);
  const classNames = classes.toString('latin1').split('\0').filter(Boolean).toReversed();
  const [name = title, ...otherNames] = [
    ...new Set([...(await owners.namesOf(pid)), ...classNames]),
  ];
  return {
    id: String(id),
    frame,
    pid,
    name,
    ...(otherNames.length > 0 && { otherNames }),
    title,
    ...bounds,
    foreground: id === active,
    // Menus, tooltips and the like, which no window manager looks after.
    ...((title === '' || managed === null) && { aux: true }),
  };
}

/** The window that a program gave to the window manager, which marks it so. */
async function managedWithin(
  connection: X11Connection,
  window: number,
  depth = FRAME_DEPTH,
): Promise<number | null> {
  if ((await connection.readNumbers(window, 'WM_STATE')).length > 0) return window;
  if (depth === 1) return null;
  for (const child of (await childrenOf(connection, window)).toReversed()) {
    const managed = await managedWithin(connection, child, depth - 1).catch(() => null);
    if (managed !== null) return managed;
  }
  return null;
}

/** Without the shadows that some programs draw around themselves. */
async function boundsOf(connection: X11Connection, frame: number, id: number): Promise<ScreenRect> {
  const [{ xPos, yPos, width, height, borderWidth }, shadows] = await Promise.all([
    connection.ask<XGeometry>((client, answer) => client.GetGeometry(frame, answer)),
    connection.readNumbers(id, '_GTK_FRAME_EXTENTS'),
  ]);
  const [left = 0, right = 0, top = 0, bottom = 0] = shadows;
  return {
    x: xPos + left,
    y: yPos + top,
    width: width + 2 * borderWidth - left - right,
    height: height + 2 * borderWidth - top - bottom,
  };
}

async function titleOf(connection: X11Connection, window: number): Promise<string> {
  const modern = await connection.readProperty(window, '_NET_WM_NAME');
  if (modern.length > 0) return textOf(modern, 'utf8');
  return textOf(await connection.readProperty(window, 'WM_NAME'), 'latin1');
}

function textOf(bytes: Buffer, encoding: 'utf8' | 'latin1'): string {
  return bytes.toString(encoding).replaceAll('\0', ' ').trim();
}

async function childrenOf(connection: X11Connection, window: number): Promise<readonly number[]> {
  const tree = await connection.ask<XTree>((client, answer) => client.QueryTree(window, answer));
  return tree.children;
}

/**
 * Tells whose a window is. The server knows it of its connections; what a window itself says may be
 * missing, or wrong, as in a container.
 */
class Owners {
  readonly #connection: X11Connection;
  readonly #resources: Promise<XResources | null>;
  readonly #names = new Map<number, Promise<readonly string[]>>();

  constructor(connection: X11Connection) {
    this.#connection = connection;
    this.#resources = connection
      .ask<XResources>((client, answer) => client.require('res', answer))
      .catch(() => null);
  }

  async processOf(window: number): Promise<number> {
    const resources = await this.#resources;
    const question = [{ client: window, mask: LOCAL_PROCESS }];
    const [known] = resources
      ? await this.#connection.ask<readonly XClientId[]>((_, answer) =>
          resources.QueryClientIds(question, answer),
        )
      : [];
    const [told = 0] = known?.value ?? (await this.#connection.readNumbers(window, '_NET_WM_PID'));
    return told;
  }

  namesOf(pid: number): Promise<readonly string[]> {
    const names = this.#names.get(pid) ?? (pid > 0 ? programNames(pid) : Promise.resolve([]));
    this.#names.set(pid, names);
    return names;
  }
}
