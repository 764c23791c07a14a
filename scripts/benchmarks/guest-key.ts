/** How long a page of the web lets people wait for what they type. */
import { execFile } from 'node:child_process';
import { setTimeout as pause } from 'node:timers/promises';
import { promisify } from 'node:util';
import { createClient, type XClient, type XDisplay } from 'x11';
import { evaluate, PAGE, startShell, WINDOW } from '../../src/shell/chromium/fixtures/shell.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const KEYS = 60;
const LOOK_AGAIN_MS = 2;
const Z_PIXMAP = 2;
const ALL_PLANES = 0xffffffff;
/** Each key changes what is seen. */
const BLINK = `document.documentElement.style.background = 'white';
  onkeydown = () => {
    const { style } = document.documentElement;
    style.background = style.background === 'white' ? 'black' : 'white';
  };`;
const VIEW = { x: 100, y: 100, width: 800, height: 500 };

export const guestKey: Benchmark = {
  name: 'a key in a guest page until its pixel (at most 50 ms more)',
  reference: 'a key in the window itself',
  async measure(display) {
    process.env.DISPLAY = display;
    const x11 = await new Promise<XDisplay>((resolve, reject) => {
      createClient({ display, disableBigRequests: true, shm: false }, (error, found) =>
        error ? reject(error) : resolve(found),
      );
    });
    await using running = await startShell(false);
    const window = await running.shell.openWindow(WINDOW);
    await window.load(PAGE);
    window.show();
    await evaluate(window, BLINK);
    const corner = '[screenX + (outerWidth - innerWidth) / 2, screenY + outerHeight - innerHeight]';
    const [left, top] = (await evaluate(window, corner)) as [number, number];
    const [x, y] = [left + VIEW.x + VIEW.width / 2, top + VIEW.y + VIEW.height / 2];
    await press('mousemove', '--sync', String(x), String(y), 'click', '1');
    const plain = await keyTimes(x11, x, y);

    const partition = running.shell.guestPartition({
      name: 'measured',
      stored: false,
      rules: { route: () => 'refused' },
      schemes: {},
    });
    const page = await partition.openPage({
      ...VIEW,
      mayNavigate: () => true,
      onNewWindow: () => {},
    });
    await page.devtools.send('Runtime.evaluate', { expression: BLINK });
    page.attach(window, VIEW);
    await pixelIs(x11, x, y, colour => colour === WHITE);
    await press('click', '1');
    const seen = await keyTimes(x11, x, y);
    x11.client.terminate();
    return seen.map((ours, index) => ({ ours, reference: plain[index] ?? Number.NaN }) as Sample);
  },
};

const WHITE = 0xffffff;

const press = (...args: string[]) => promisify(execFile)('xdotool', args);

async function keyTimes({ client, screen }: XDisplay, x: number, y: number): Promise<number[]> {
  const display = { client, screen } as XDisplay;
  const times: number[] = [];
  while (times.length < KEYS) {
    const before = await pixel(display, x, y);
    times.push(
      await timeOf(async () => {
        const pressed = press('key', 'a');
        await pixelIs(display, x, y, colour => colour !== before);
        await pressed;
      }),
    );
  }
  return times.toSorted((a, b) => a - b);
}

async function pixelIs(
  display: XDisplay,
  x: number,
  y: number,
  isRight: (colour: number) => boolean,
): Promise<void> {
  // The shell shares this process: looking without a pause would keep it from its work.
  while (!isRight(await pixel(display, x, y))) await pause(LOOK_AGAIN_MS);
}

function pixel({ client, screen }: XDisplay, x: number, y: number): Promise<number> {
  return new Promise((resolve, reject) => {
    const root = screen[0]?.root ?? 0;
    const done = (error: unknown, image: { data: Buffer }) =>
      error ? reject(error) : resolve(image.data.readUInt32LE(0) & WHITE);
    (client as XClient & Images).GetImage(Z_PIXMAP, root, x, y, 1, 1, ALL_PLANES, done);
  });
}

interface Images {
  GetImage(
    format: number,
    drawable: number,
    x: number,
    y: number,
    width: number,
    height: number,
    planes: number,
    done: (error: unknown, image: { data: Buffer }) => void,
  ): void;
}
