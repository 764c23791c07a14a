/** Takes pictures of an X11 screen, of a part of it or of one window. */
import type { XGeometry, XImage } from 'x11';
import type { X11Connection } from '../../../../../shell/system/x11-connection.ts';
import type { ScreenRect, ScreenWindow } from '../host-backend.ts';
import { blacken, type Picture } from './picture.ts';
import { readScreen } from './x11-windows.ts';

const PIXMAP = 2;
const ALL_PLANES = 0xffffff;
const BYTES = 4;
const LINES_AT_ONCE = 64;

export interface Capture {
  readonly picture: Picture;
  /** What the picture shows, on the screen. */
  readonly area: ScreenRect;
}

/** The part of the screen inside `region`, or all of it. */
export async function captureScreen(
  connection: X11Connection,
  region?: ScreenRect,
): Promise<Capture> {
  const { width, height } = await screenSize(connection);
  const screen = { x: 0, y: 0, width, height };
  return captureArea(connection, connection.root, region ? common(region, screen) : screen);
}

/**
 * A compositor keeps the whole of every window. Without one there is only the screen, where what
 * stands before the window is none of it.
 */
export async function captureWindow(
  connection: X11Connection,
  { id }: ScreenWindow,
): Promise<Capture & { readonly covered: boolean }> {
  const { windows } = await readScreen(connection);
  const index = windows.findIndex(window => window.id === id);
  const window = windows[index];
  if (!window) throw new Error('окно закрыто или свёрнуто');
  if (await hasCompositor(connection)) {
    const capture = await captureArea(connection, window.frame, window);
    return { ...capture, covered: false };
  }
  const { picture, area } = await captureScreen(connection, window);
  const covering = windows
    .slice(0, index)
    .map(above => ({ ...above, x: above.x - area.x, y: above.y - area.y }))
    .filter(above => above.x + above.width > 0 && above.x < area.width)
    .filter(above => above.y + above.height > 0 && above.y < area.height);
  blacken(picture, covering);
  return { picture, area, covered: covering.length > 0 };
}

async function hasCompositor(connection: X11Connection): Promise<boolean> {
  const compositor = connection.atom('_NET_WM_CM_S0');
  const owner = await connection.ask<number>((client, answer) =>
    client.GetSelectionOwner(compositor, answer),
  );
  return owner !== 0;
}

async function screenSize(connection: X11Connection): Promise<XGeometry> {
  return connection.ask((client, answer) => client.GetGeometry(connection.root, answer));
}

/** `area` is where it lies on the screen. */
async function captureArea(
  connection: X11Connection,
  drawable: number,
  area: ScreenRect,
): Promise<Capture> {
  const { x, y, width, height } = area;
  if (width <= 0 || height <= 0) throw new Error('эта область лежит вне экрана');
  const { xPos, yPos, borderWidth } = await connection.ask<XGeometry>((client, answer) =>
    client.GetGeometry(drawable, answer),
  );
  const pixels = Buffer.allocUnsafeSlow(width * height * BYTES);
  const takeLines = async (line: number) => {
    const lines = Math.min(LINES_AT_ONCE, height - line);
    const { data } = await connection.ask<XImage>((client, answer) => {
      const [left, top] = [x - xPos - borderWidth, y - yPos - borderWidth + line];
      client.GetImage(PIXMAP, drawable, left, top, width, lines, ALL_PLANES, answer);
    });
    if (data.length !== width * lines * BYTES) {
      throw new Error('глубина цвета этого экрана не поддерживается');
    }
    data.copy(pixels, line * width * BYTES);
  };
  // In one piece a large picture costs several times as much.
  const parts = Math.ceil(height / LINES_AT_ONCE);
  await Promise.all(Array.from({ length: parts }, (_, part) => takeLines(part * LINES_AT_ONCE)));
  return { picture: { width, height, pixels }, area: { x, y, width, height } };
}

function common(one: ScreenRect, other: ScreenRect): ScreenRect {
  const [x, y] = [Math.max(one.x, other.x), Math.max(one.y, other.y)];
  return {
    x,
    y,
    width: Math.min(one.x + one.width, other.x + other.width) - x,
    height: Math.min(one.y + one.height, other.y + other.height) - y,
  };
}
