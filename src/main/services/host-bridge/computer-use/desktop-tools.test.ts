import { execFileSync } from 'node:child_process';
import { inflateSync } from 'node:zlib';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import type { XGeometry, XTranslation } from 'x11';
import { DesktopProgram } from '../../../../../test/support/desktop/desktop-program.ts';
import { startDesktopTools } from '../../../../../test/support/desktop/desktop-tools.ts';
import { shortcutKeys } from '../../../../../test/support/desktop/keyboard-layouts.ts';
import { Screen } from '../../../../../test/support/desktop/screen.ts';
import { X11StopKey } from '../../../../shell/system/stop-key.ts';
import {
  startVirtualDisplay,
  type VirtualDisplay,
} from '../../../../shell/system/virtual-display.ts';
import { X11Connection } from '../../../../shell/system/x11-connection.ts';
import type { DesktopOptions } from '../host-bridge.ts';

let desktop: VirtualDisplay;
let screen: Screen;

beforeAll(async () => {
  desktop = await startVirtualDisplay();
  screen = new Screen(desktop.display);
  const env = { ...process.env, DISPLAY: desktop.display };
  execFileSync('setxkbmap', ['-layout', 'us,ru', '-option', 'grp:caps_toggle'], { env });
});
afterAll(() => desktop.stop());

test.each([
  ['the Latin layout', []],
  ['the Russian layout', ['CapsLock']],
  ['Caps Lock on', ['Shift+CapsLock']],
])('writes every sign with %s, and leaves the keyboard as it was', async (_, keys) => {
  const call = await tools();
  const press = () => screen.strike(keys.map(shortcutKeys));
  await press();
  const text = 'Привет, «мир» — Hello? №1 😀';
  expect(await writeInto(call, 'Editor', text)).toBe(text);
  const written = await writtenBy(() => screen.strike([shortcutKeys('a')]));
  await press();
  expect(written).toBe({ CapsLock: 'ф', 'Shift+CapsLock': 'A' }[keys[0] ?? ''] ?? 'a');
});

test('a terminal takes no text, and nobody is asked about it', async () => {
  const asked: string[] = [];
  const call = await tools({
    async approve(_, { kind }) {
      asked.push(kind);
      return { decision: 'allow' };
    },
  });
  await open('xterm', 'Shell');
  expect(await call('focus_window', { title: 'shell' })).toMatchObject({ failed: false });
  const refused = await call('type', { text: 'ls\n' });
  expect(refused).toMatchObject({
    failed: true,
    text: expect.stringMatching(/^desktop-access-terminal: xterm\n.*\(access: click\)$/),
  });
  expect(asked).toEqual(['focus_window']);
});

test('of a password manager nothing can be seen, its frame and its menus included', async () => {
  const call = await tools();
  // Light everywhere, so that only what is hidden is black.
  await open('paper', 'Paper', '--width=1900', '--height=1000');
  await open('keepassxc', 'Bank', '--entry-text=secret');
  const window = await screen.window('Bank');
  const place = await placeOf(window);
  await screen.strike([shortcutKeys('ContextMenu')]);
  const windows = async () =>
    (await screen.use('search', '--onlyvisible', '--class', 'keepassxc')).trim().split('\n');
  await expect.poll(windows).toHaveLength(2);

  const { text } = await call('window_list');
  expect(text).toContain('- keepassxc "(скрыто)"');
  expect(text).not.toContain('Bank');
  expect((await call('focus_window', { title: 'Bank' })).text).toMatch(/^Окно не найдено/);
  const region = { x: 0, y: 0, width: 1500, height: 1060 };
  const { image, text: caption } = await call('screenshot', { region });
  expect(caption).toContain('Image size 1500x1060, scale 1 ');
  const brightness = brightnessOf(image, region.width);
  for (const id of await windows()) {
    const { x, y, width, height } = await placeOf(id);
    for (const [left, top] of [
      [1, 1],
      [width - 2, 1],
      [1, height - 2],
      [width >> 1, height >> 1],
    ]) {
      expect(brightness(x + (left ?? 0), y + (top ?? 0))).toBe(0);
    }
  }
  // The bar with its title stands above the window.
  expect(brightness(place.x + place.width / 2, place.y - 8)).toBe(0);
  expect(brightness(place.x - 20, place.y)).toBeGreaterThan(200);
  const [menu = ''] = (await windows()).filter(id => id !== window);
  const { x, y } = await placeOf(menu);
  expect((await call('click', { x: x + 5, y: y + 5 })).text).toMatch(
    /^desktop-access-password-manager: keepassxc/,
  );
});

test('the whole screen comes small enough for a model, with the way back to it', async () => {
  const { image, text } = await (await tools())('screenshot');
  expect([image?.readUInt32BE(16), image?.readUInt32BE(20)]).toEqual([1568, 882]);
  expect(text).toContain('scale 0.81667');
});

test('Escape stops what is being typed, and meanwhile no other chat gets the desktop', async () => {
  const stopped: string[] = [];
  const { bridge, log, connect } = await server({
    stopKey: new X11StopKey(desktop.display),
    onStop: chat => stopped.push(chat),
    approve: async session => ({ decision: 'allow', holder: session }),
  });
  const [first, second] = [await connect('first'), await connect('second')];
  await open('editor', 'Editor');
  await first('focus_window', { title: 'Editor' });
  const typing = first('type', { text: 'a'.repeat(1500) });
  await expect.poll(() => log.join('\n')).toContain('type allowed');
  expect((await second('move', { x: 5, y: 5 })).text).toMatch(/управляет другая задача/);
  // Its own Escape is none.
  const holder = bridge.desktopHolder();
  await screen.strike([shortcutKeys('Escape')]);
  expect(await typing).toMatchObject({
    failed: true,
    text: expect.stringMatching(/^Введено \d+ из 1500 символов, затем остановлено: Управление ост/),
  });
  expect(stopped).toEqual([holder]);
  expect(bridge.desktopHolder()).toBeNull();
  expect(await second('move', { x: 5, y: 5 })).toMatchObject({ failed: false });
});

async function server(options?: Partial<DesktopOptions>) {
  const started = await startDesktopTools(desktop.display, options);
  onTestFinished(() => started[Symbol.asyncDispose]());
  return started;
}

async function tools(options?: Partial<DesktopOptions>) {
  return (await server(options)).connect();
}

async function open(name: string, title: string, ...options: string[]): Promise<DesktopProgram> {
  const program = new DesktopProgram(desktop.display, name, title, ...options);
  onTestFinished(() => program[Symbol.dispose]());
  const window = await screen.window(title);
  await expect.poll(() => screen.focused()).toBe(window);
  return program;
}

/** Gives what the program has read. */
async function writeInto(
  call: Awaited<ReturnType<typeof tools>>,
  title: string,
  text: string,
): Promise<string> {
  const program = await open('editor', title);
  expect(await call('type', { text })).toMatchObject({ failed: false });
  await call('key', { keys: 'enter' });
  return program.answer;
}

async function writtenBy(write: () => Promise<void>): Promise<string> {
  const program = await open('editor', 'By hand');
  await write();
  await screen.strike([shortcutKeys('Enter')]);
  return program.answer;
}

/** Without its frame. The tool for windows counts that twice. */
async function placeOf(id: string) {
  const connection = await X11Connection.open(desktop.display);
  const [{ width, height }, { destX: x, destY: y }] = await Promise.all([
    connection.ask<XGeometry>((client, answer) => client.GetGeometry(Number(id), answer)),
    connection.ask<XTranslation>((client, answer) =>
      client.TranslateCoordinates(Number(id), connection.root, 0, 0, answer),
    ),
  ]);
  connection.close();
  return { x, y, width, height };
}

/** Reads the pictures that the tools make, whose lines stand for themselves. */
function brightnessOf(png: Buffer | undefined, width: number) {
  if (!png) throw new Error('there is no picture');
  const data = png.indexOf('IDAT');
  const pixels = inflateSync(png.subarray(data + 4, data + 4 + png.readUInt32BE(data - 4)));
  return (x: number, y: number) => {
    const at = Math.round(y) * (width * 3 + 1) + 1 + Math.round(x) * 3;
    return Math.max(...pixels.subarray(at, at + 3));
  };
}
