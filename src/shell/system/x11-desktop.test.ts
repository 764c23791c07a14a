import { type ChildProcess, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { eventMask, type XGeometry, type XTree } from 'x11';
import { PATIENCE_MS } from '../../../test/support/patience.ts';
import { findBrowserProgram } from './browser-program.ts';
import { startVirtualDisplay, type VirtualDisplay } from './virtual-display.ts';
import { X11Connection } from './x11-connection.ts';
import { X11Desktop } from './x11-desktop.ts';
import type { X11Window } from './x11-window.ts';

const PAGE = `<title>blank</title><script>
  requestAnimationFrame(() => requestAnimationFrame(() => { document.title = 'drawn'; }));
</script>`;

let screen: VirtualDisplay;
let desktop: X11Desktop;
let observer: X11Connection;
let profile: string;
let browser: ChildProcess;
let window: X11Window;
const appeared: unknown[] = [];

beforeAll(async () => {
  screen = await startVirtualDisplay();
  desktop = await X11Desktop.connect(screen.display);
  observer = await X11Connection.open(screen.display);
  observer.events.subscribe(event => {
    if (event.name === 'MapNotify') appeared.push(event);
  });
  observer.listen(observer.root, eventMask.SubstructureNotify);

  profile = await mkdtemp(join(tmpdir(), 'x11-desktop-'));
  const found = desktop.findWindow('x11_desktop_test');
  browser = startBrowser(`data:text/html,x11_desktop_test${PAGE}`);
  window = await found;
  void window.removeFrame();
  await window.hide();
});

afterAll(async () => {
  browser.kill('SIGKILL');
  await once(browser, 'exit');
  desktop.close();
  observer.close();
  await screen.stop();
  await rm(profile, { recursive: true, maxRetries: 5 });
});

test('a new window draws without anything on the screen, then stands there without a frame', async () => {
  // The search itself fails when any window goes meanwhile.
  await expect.poll(() => xdotool('search', '--name', '^drawn')).toBeTruthy();
  expect(await observer.readNumbers(observer.root, '_NET_CLIENT_LIST')).toEqual([]);
  expect(appeared).toEqual([]);

  void window.show();
  await window.activate();
  await expect.poll(() => xdotool('getactivewindow')).toBe(`${window.id}`);
  await expect.poll(() => placeOf(window)).toEqual([300, 100, 1000, 700]);
  await expect.poll(() => frameOf(window)).toMatchObject({ width: 1000, height: 700 });
});

test('a maximised window comes back maximised, and still knows its normal place', async () => {
  changeMaximised('add');
  await expect.poll(() => placeOf(window)).toEqual([0, 0, 1920, 1080]);

  for (let round = 0; round < 3; round++) {
    void window.hide();
    await window.show();
  }
  await expect.poll(() => placeOf(window)).toEqual([0, 0, 1920, 1080]);

  changeMaximised('remove');
  await expect.poll(() => placeOf(window)).toEqual([300, 100, 1000, 700]);
});

test('activating brings a minimised window back, and its changes are heard', async () => {
  let changes = 0;
  const stopListening = window.changed.subscribe(() => changes++);
  xdotool('windowminimize', '--sync', `${window.id}`);
  await expect.poll(() => changes).toBeGreaterThan(0);
  await window.activate();
  await expect.poll(() => xdotool('getactivewindow')).toBe(`${window.id}`);
  stopListening();
});

test('the loss of the X server fails what waits for an answer, and nothing else', async () => {
  const lost = await startVirtualDisplay();
  const lostDesktop = await X11Desktop.connect(lost.display);
  const screens = { x: 0, y: 0, width: 1920, height: 1080 };
  expect(await lostDesktop.screens()).toEqual({ workAreas: [screens], primary: screens });
  const search = expect(lostDesktop.findWindow('never')).rejects.toThrow();

  await lost.stop();

  await search;

  await expect(lostDesktop.screens()).rejects.toThrow();
  lostDesktop.close();
});

test('a window is found that was getting its frame when the search began', async () => {
  const frame = observer.createUnseenWindow();
  const list = Buffer.alloc(4);
  observer.send(client => {
    const framed = client.AllocID();
    list.writeUInt32LE(framed);
    client.CreateWindow(framed, frame, 0, 0, 1, 1, 0, 0, 0, 0, {});
    const name = Buffer.from('late_frame\0');
    client.ChangeProperty(0, framed, observer.atom('WM_CLASS'), observer.atom('STRING'), 8, name);
  });
  const found = desktop.findWindow('late_frame', PATIENCE_MS);
  // On a slow machine the search may begin later: then this shows nothing, and fails nothing.
  await pause(300);
  observer.send(client => {
    const name = observer.atom('_NET_CLIENT_LIST');
    client.ChangeProperty(0, observer.root, name, observer.atom('CARDINAL'), 32, list);
  });
  expect((await found).id).toBe(list.readUInt32LE());
});

function startBrowser(address: string): ChildProcess {
  const options = ['--no-first-run', '--ozone-platform=x11', `--user-data-dir=${profile}`];
  const place = ['--window-position=300,100', '--window-size=1000,700'];
  const asRoot = process.getuid?.() === 0 ? ['--no-sandbox', '--test-type'] : [];
  return spawn(
    findBrowserProgram({ os: 'linux', env: process.env }),
    [...options, ...place, ...asRoot, `--app=${address}`],
    { stdio: 'ignore', env: { ...process.env, DISPLAY: screen.display } },
  );
}

function changeMaximised(change: 'add' | 'remove'): void {
  const both = ['_NET_WM_STATE_MAXIMIZED_VERT', '_NET_WM_STATE_MAXIMIZED_HORZ'] as const;
  const request = [change === 'add' ? 1 : 0, ...both.map(state => observer.atom(state))];
  observer.send(client =>
    client.SendClientMessage(observer.root, window.id, observer.atom('_NET_WM_STATE'), 32, request),
  );
}

function xdotool(...command: readonly string[]): string {
  const env = { ...process.env, DISPLAY: screen.display };
  return execFileSync('xdotool', command, { env, encoding: 'utf8', timeout: PATIENCE_MS }).trim();
}

function placeOf({ id }: X11Window): readonly number[] {
  const geometry = xdotool('getwindowgeometry', '--shell', `${id}`);
  return ['X', 'Y', 'WIDTH', 'HEIGHT'].map(name =>
    Number(new RegExp(`^${name}=(.*)$`, 'm').exec(geometry)?.[1]),
  );
}

async function frameOf({ id }: X11Window): Promise<XGeometry> {
  const { parent } = await observer.ask<XTree>((client, answer) => client.QueryTree(id, answer));
  return await observer.ask((client, answer) => client.GetGeometry(parent, answer));
}
