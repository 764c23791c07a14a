import { eventMask, type XTree } from 'x11';
import { X11Connection } from './x11-connection.ts';

/**
 * Waits for the window whose WM_CLASS instance holds the token. What the search listens to ends
 * with its own connection, so that nobody's later windows wake us.
 */
export async function searchWindow(
  display: string,
  classToken: string,
  limitMs: number,
): Promise<number> {
  const connection = await X11Connection.open(display);
  const found = Promise.withResolvers<number>();
  const limit = setTimeout(
    () => found.reject(new Error(`no window of class "${classToken}" appeared`)),
    limitMs,
  );

  const look = async (window: number) => {
    try {
      const names = await connection.readProperty(window, 'WM_CLASS');
      const [instance = ''] = names.toString('latin1').split('\0');
      if (instance.includes(classToken)) found.resolve(window);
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

  try {
    connection.lost.subscribe(found.reject);
    connection.events.subscribe(({ name, wid, parent, atom }) => {
      if (wid === undefined) return;
      if (name === 'CreateNotify' && parent === connection.root) watch(wid);
      if (name === 'PropertyNotify' && atom === connection.atom('WM_CLASS')) void look(wid);
      // A window that is just getting its frame stands in neither place until it is listed.
      if (name === 'PropertyNotify' && atom === connection.atom('_NET_CLIENT_LIST')) watchPresent();
    });
    connection.listen(connection.root, eventMask.SubstructureNotify | eventMask.PropertyChange);
    watchPresent();
    return await found.promise;
  } finally {
    clearTimeout(limit);
    connection.close();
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
