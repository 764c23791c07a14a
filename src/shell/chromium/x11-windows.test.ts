import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import type { Rectangle } from '../shell.ts';
import { startVirtualDisplay, type VirtualDisplay } from '../system/virtual-display.ts';
import type { ChromiumWindow } from './chromium-window.ts';
import { evaluate, PAGE, startShell, type TestShell, WINDOW } from './fixtures/shell.ts';

const { bounds } = WINDOW;
const TITLE = 'Fixture';

type Place = readonly [x: number, y: number];

let screen: VirtualDisplay;
let running: TestShell;
let window: ChromiumWindow;
let mayClose = false;
let closeRequests = 0;

beforeAll(async () => {
  screen = await startVirtualDisplay();
  process.env.DISPLAY = screen.display;
  running = await startShell(false);
  window = await running.shell.openWindow({
    ...WINDOW,
    mayNavigate: () => true,
    mayClose: () => {
      closeRequests += 1;
      return mayClose;
    },
  });
  await window.load(PAGE);
});

afterAll(async () => {
  await running[Symbol.asyncDispose]();
  await screen.stop();
});

test('a dialog goes with the window that it belongs to, cancelled', async () => {
  const owner = await running.shell.openWindow(WINDOW);
  await owner.load(PAGE);
  owner.show();
  const answer = running.shell.messageBox(
    { kind: 'question', title: 'Sure?', message: '', buttons: ['Yes', 'No'], cancelButton: 1 },
    owner,
  );
  const dialog = () => xdotool('search', '--onlyvisible', '--name', '^Sure\\?$');
  await expect.poll(dialog).not.toBe('');
  await gone(owner);
  expect(await answer).toBe(1);
  await expect.poll(dialog).toBe('');
});

test.each<[string, (owner: ChromiumWindow) => Promise<unknown>]>([
  [
    'Choose a file',
    owner => running.shell.openDialog({ title: 'Choose a file', select: 'files' }, owner),
  ],
  [
    'Sure\\?',
    owner =>
      running.shell.messageBox(
        { kind: 'question', title: 'Sure?', message: '', buttons: ['Yes', 'No'] },
        owner,
      ),
  ],
  ['Failure', () => running.shell.showErrorBox('Failure', '')],
])('the dialog "%s" stays above its window when the user clicks there', async (title, ask) => {
  const owner = await running.shell.openWindow({
    ...WINDOW,
    bounds: { x: 0, y: 0, width: 1900, height: 1000 },
  });
  await owner.load(PAGE);
  owner.show();
  await expect.poll(() => owner.state.visible).toBe(true);
  const answer = ask(owner);
  const search = () => xdotool('search', '--onlyvisible', '--name', `^${title}$`);
  await expect.poll(search).not.toBe('');
  const dialog = await search();
  const dialogFrame = await windowAt(950, 500);
  const heard = evaluate(owner, 'new Promise(heard => { onmousedown = () => heard(true) })');
  const ownerFrame = await windowAt(60, 900);
  await xdotool('click', '1');
  expect(await heard).toBe(true);
  expect(dialogFrame).not.toBe(ownerFrame);
  expect(await windowAt(950, 500)).toBe(dialogFrame);
  await xdotool('windowactivate', '--sync', dialog, 'key', 'Escape');
  await answer;
  await gone(owner);
});

test('a window is seen only when it is shown, then at its place and without a frame', async () => {
  expect(await visible()).toBe('');
  window.show();
  window.focus();
  await expect.poll(visible).not.toBe('');
  await expect.poll(() => xdotool('getactivewindow')).toBe(await visible());
  await expect.poll(placeOnScreen).toEqual(bounds);
  await expect.poll(() => window.state).toMatchObject({ bounds, focused: true, visible: true });
});

test('its state follows what the application does', async () => {
  const steps: readonly [() => void, Partial<typeof window.state>][] = [
    [() => window.maximize(), { maximized: true, normalBounds: bounds }],
    [() => window.minimize(), { minimized: true, focused: false }],
    [() => window.restore(), { minimized: false, maximized: true, normalBounds: bounds }],
    [() => window.unmaximize(), { maximized: false, bounds }],
    [() => window.hide(), { visible: false, focused: false }],
    [() => window.show(), { visible: true, bounds }],
    [() => window.hide(), { visible: false }],
    [() => showMaximized(), { maximized: true, normalBounds: bounds }],
    [() => window.unmaximize(), { maximized: false, bounds }],
  ];
  const showMaximized = () => {
    window.maximize();
    window.show();
  };
  for (const [step, state] of steps) {
    step();
    await expect.poll(() => window.state).toMatchObject(state);
  }
  window.focus();
  await expect.poll(() => window.state.focused).toBe(true);
});

test('the user moves it by its title, and resizes it by its edges down to the minimum', async () => {
  const drags: readonly [from: Place, to: Place, result: Rectangle][] = [
    [[500, 130], [600, 180], { ...bounds, x: 300, y: 150 }],
    [[1198, 400], [1250, 500], { ...bounds, width: 1052 }],
    [[201, 400], [1200, 400], { ...bounds, x: 800, width: 400 }],
  ];
  for (const [from, to, result] of drags) {
    await placeAt(bounds);
    await drag(from, to);
    await expect.poll(() => window.state.bounds).toEqual(result);
    await expect.poll(placeOnScreen).toEqual(result);
  }
});

test('the window manager lets nobody make it smaller than its minimum', async () => {
  await placeAt(bounds);
  await xdotool('mousemove', '1100', '700', 'keydown', 'alt', 'mousedown', '3');
  // A busy window manager takes several movements as one, and the first only begins the drag.
  const resize = async () => {
    await xdotool('mousemove', '900', '500', 'sleep', '0.1', 'mousemove', '300', '200');
    return placeOnScreen();
  };
  await expect.poll(resize).toMatchObject({ width: 400, height: 300 });
  await xdotool('mouseup', '3', 'keyup', 'alt');
  await expect.poll(() => window.state.bounds).toMatchObject({ width: 400, height: 300 });
});

test('a double click on the title maximises it, and a drag takes it out of that', async () => {
  await placeAt(bounds);
  await xdotool('mousemove', '700', '130', 'click', '--repeat', '2', '--delay', '50', '1');
  await expect.poll(() => window.state.maximized).toBe(true);
  await drag([960, 20], [960, 220]);
  await expect
    .poll(() => window.state)
    .toMatchObject({
      maximized: false,
      bounds: { ...bounds, x: 460, y: 200 },
    });
});

// By the numbers of the keys: for a name, xdotool would put the Latin letter on a spare key.
test.each([
  ['ru', { a: 38, c: 54, v: 55, p: 33 }],
  ['fr', { a: 24, c: 54, v: 55, p: 33 }],
  ['us dvorak', { a: 38, c: 31, v: 60, p: 27 }],
])('in the layout "%s" text is copied and pasted, and nothing is printed', async (layout, keys) => {
  await promisify(execFile)('setxkbmap', layout.split(' '));
  await evaluate(
    window,
    `document.body.innerHTML = '<textarea>${layout}</textarea>';
    document.querySelector('textarea').focus();
    onkeydown = event => { window.lastKey = event }`,
  );
  await xdotool('key', ...[keys.a, keys.c, keys.v, keys.v, keys.p].map(key => `37+${key}`));
  const seen = `[document.querySelector('textarea').value, window.lastKey?.defaultPrevented]`;
  await expect.poll(() => evaluate(window, seen)).toEqual([layout + layout, true]);
});

test('keys choose from the menu and change the size of the page, also in Russian', async () => {
  await promisify(execFile)('setxkbmap', ['ru']);
  let chosen = 0;
  const size = (action: 'zoom-in' | 'actual-size') =>
    ({ kind: 'standard', label: '', action }) as const;
  const run = () => {
    chosen += 1;
  };
  running.shell.setMenu([
    { kind: 'command', label: 'New', shortcut: 'CmdOrCtrl+Alt+N', run },
    { kind: 'menu', label: 'View', items: [size('zoom-in'), size('actual-size')] },
  ]);
  const [control, alt, n, equals, zero] = [37, 64, 57, 21, 19];
  await xdotool('key', `${control}+${n}`, `${control}+${alt}+${n}`);
  await expect.poll(() => chosen).toBe(1);
  await xdotool('key', `${control}+${equals}`);
  await expect.poll(() => evaluate(window, 'devicePixelRatio')).toBeCloseTo(1.1);
  await xdotool('key', `${control}+${zero}`);
  await expect.poll(() => evaluate(window, 'devicePixelRatio')).toBe(1);
});

test('keys choose from the menu in a frame of another site, unless a page makes them up', async () => {
  const chosen: string[] = [];
  running.shell.setMenu(
    ['M', 'N'].map(key => ({
      kind: 'command',
      label: '',
      shortcut: `CmdOrCtrl+${key}`,
      run: () => chosen.push(key),
    })),
  );
  const page = `<script>
    onmousedown = () => {
      dispatchEvent(new KeyboardEvent('keydown', { key: 'm', code: 'KeyM', ctrlKey: true }));
      top.postMessage(typeof shellKeys, '*');
    };
  </script>`;
  const server = createServer((_, response) => response.end(page)).listen(0, 'localhost');
  onTestFinished(() => void server.close());
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  await evaluate(
    window,
    `document.body.innerHTML = '<iframe></iframe>';
    document.querySelector('iframe').src = 'http://localhost:${port}/';
    onmessage = ({ data }) => { window.heard = data; }`,
  );
  const { x, y } = window.state.bounds;
  // A click reaches the frame only once the browser has drawn it.
  const click = async () => {
    await xdotool('mousemove', `${x + 100}`, `${y + 100}`, 'click', '1');
    return evaluate(window, 'window.heard');
  };
  await expect.poll(click).toBe('undefined');
  await xdotool('key', '37+57');
  await expect.poll(() => chosen).toEqual(['N']);
});

test('the window manager cannot close it against the will of the application', async () => {
  await xdotool('key', 'alt+F4');
  await expect.poll(() => closeRequests).toBe(1);
  expect(await evaluate(window, 'document.title')).toBe(TITLE);
  mayClose = true;
  await xdotool('key', 'alt+F4');
  await expect.poll(() => window.closed).toBe(true);
});

async function drag(from: Place, to: Place): Promise<void> {
  const [begin, end] = [from, to].map(place => ['mousemove', ...place.map(String)]);
  const half = ['mousemove', ...from.map((at, axis) => String((at + (to[axis] ?? 0)) / 2))];
  await xdotool(...(begin ?? []), 'mousedown', '1', ...half, 'sleep', '0.1', ...(end ?? []));
  await xdotool('sleep', '0.1', 'mouseup', '1');
}

/** Until the window manager has done it, and with it all that it was asked for before. */
async function placeAt(bounds: Rectangle): Promise<void> {
  await window.setBounds(bounds);
  await expect.poll(placeOnScreen).toEqual(bounds);
}

/** The screen takes a moment to let go of a window. */
async function gone(owner: ChromiumWindow): Promise<void> {
  owner.destroy();
  await expect.poll(visible).toBe('');
}

async function visible(): Promise<string> {
  return xdotool('search', '--onlyvisible', '--name', `^${TITLE}$`);
}

/** The frame that the window manager has put around what is seen there, and the pointer on it. */
async function windowAt(x: number, y: number): Promise<string | undefined> {
  const place = await xdotool('mousemove', `${x}`, `${y}`, 'getmouselocation', '--shell');
  return /WINDOW=(\d+)/.exec(place)?.[1];
}

async function placeOnScreen(): Promise<Rectangle> {
  const geometry = await xdotool('getwindowgeometry', '--shell', await visible());
  const [x, y, width, height] = ['X', 'Y', 'WIDTH', 'HEIGHT'].map(name =>
    Number(new RegExp(`^${name}=(.*)$`, 'm').exec(geometry)?.[1]),
  ) as [number, number, number, number];
  return { x, y, width, height };
}

/** Nothing where it fails: a search does when there is nothing to be found. */
async function xdotool(...words: readonly string[]): Promise<string> {
  const { stdout } = await promisify(execFile)('xdotool', words).catch(() => ({ stdout: '' }));
  return stdout.trim();
}
