import { eventMask, type XTree } from 'x11';
import type { AtomName, X11Connection } from './x11-connection.ts';

/** What tells a window from all others. */
export interface WindowMark {
  readonly description: string;
  /** Whenever one of these changes, the window is looked at again. */
  readonly properties: readonly AtomName[];
  isOn(connection: X11Connection, window: number): Promise<boolean>;
}

/** On windows whose WM_CLASS instance holds the token. */
export function classMark(token: string): WindowMark {
  return {
    description: `class "${token}"`,
    properties: ['WM_CLASS'],
    async isOn(connection, window) {
      const names = await connection.readProperty(window, 'WM_CLASS');
      const [instance = ''] = names.toString('latin1').split('\0');
      return instance.includes(token);
    },
  };
}

/** On the windows that a program shows, and not on those that it only works with. */
export function programMark(pid: number): WindowMark {
  return {
    description: `program ${pid}`,
    properties: ['_NET_WM_PID', '_NET_WM_WINDOW_TYPE'],
    async isOn(connection, window) {
      const [[program], [type]] = await Promise.all([
        connection.readNumbers(window, '_NET_WM_PID'),
        connection.readNumbers(window, '_NET_WM_WINDOW_TYPE'),
      ]);
      return program === pid && type !== undefined;
    },
  };
}

/**
 * Waits for the first window with the mark. What the search listens to ends only with the
 * connection, so that is best one of its own.
 */
export async function searchWindow(
  connection: X11Connection,
  mark: WindowMark,
  limitMs: number,
): Promise<number> {
  const atoms = mark.properties.map(name => connection.atom(name));
  const found = Promise.withResolvers<number>();
  const limit = setTimeout(
    () => found.reject(new Error(`no window of ${mark.description} appeared`)),
    limitMs,
  );

  const look = async (window: number) => {
    try {
      if (await mark.isOn(connection, window)) found.resolve(window);
    } catch (error) {
      connection.report(error);
    }
  };
  const watch = (window: number) => {
    connection.listen(window, eventMask.PropertyChange);
    void look(window);
  };
  const watchPresent = () => {
    presentWindows(connection).then(windows => windows.forEach(watch), found.reject);
  };

  let stopListening = () => {};
  try {
    connection.lost.subscribe(found.reject);
    stopListening = connection.events.subscribe(({ name, wid, parent, atom }) => {
      if (wid === undefined) return;
      if (name === 'CreateNotify' && parent === connection.root) watch(wid);
      if (name === 'PropertyNotify' && atoms.includes(atom ?? 0)) void look(wid);
      // A window that is just getting its frame stands in neither place until it is listed.
      if (name === 'PropertyNotify' && atom === connection.atom('_NET_CLIENT_LIST')) watchPresent();
    });
    connection.listen(connection.root, eventMask.SubstructureNotify | eventMask.PropertyChange);
    watchPresent();
    return await found.promise;
  } finally {
    clearTimeout(limit);
    stopListening();
  }
}

/** The root holds windows without a frame; the window manager lists those that have one. */
async function presentWindows(connection: X11Connection): Promise<readonly number[]> {
  const [{ children }, framed] = await Promise.all([
    connection.ask<XTree>((client, answer) => client.QueryTree(connection.root, answer)),
    connection.readNumbers(connection.root, '_NET_CLIENT_LIST'),
  ]);
  return [...children, ...framed];
}
