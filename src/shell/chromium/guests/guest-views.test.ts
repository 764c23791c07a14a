/** With the pointer and the keys of a real screen. */
import { execFile } from 'node:child_process';
import { promisify } from 'node:util';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { Screen } from '../../../../test/support/desktop/screen.ts';
import type { GuestPage, GuestPartition } from '../../guest-pages.ts';
import { startVirtualDisplay, type VirtualDisplay } from '../../system/virtual-display.ts';
import type { ChromiumWindow } from '../chromium-window.ts';
import {
  evaluate as inWindow,
  PAGE,
  startShell,
  type TestShell,
  WINDOW,
} from '../fixtures/shell.ts';

const FORM = `<!doctype html><meta charset="utf-8"><title>Form</title><body style="margin: 0">
  <style>body > * { position: fixed; left: 100px; width: 200px; height: 30px }</style>
  <input id="text" style="top: 0">
  <select id="list" style="top: 50px"><option>one<option>two<option>three</select>
  <button id="ask" style="top: 150px" onclick="text.value = confirm('Really?')">Ask</button>
  <p id="words" style="top: 200px; margin: 0">Words</p>`;
const VIEW = { x: 50, y: 40, width: 800, height: 600 };

let screen: VirtualDisplay;
let hands: Screen;
let running: TestShell;
let window: ChromiumWindow;
let partition: GuestPartition;
let page: GuestPage;

beforeAll(async () => {
  screen = await startVirtualDisplay();
  process.env.DISPLAY = screen.display;
  hands = new Screen(screen.display);
  running = await startShell(false);
  window = await running.shell.openWindow({
    ...WINDOW,
    textMenu: ({ can }) => [
      { kind: 'standard', action: 'select-all', label: 'Select all', enabled: can['select-all'] },
    ],
    menuStyle: '.menu { position: fixed; background: white }',
  });
  await window.load(PAGE);
  window.show();
  partition = running.shell.guestPartition({
    name: 'seen',
    stored: false,
    rules: { route: () => 'refused' },
    schemes: {
      own: async () => new Response(FORM, { headers: { 'Content-Type': 'text/html' } }),
    },
  });
  page = await partition.openPage({
    width: 400,
    height: 300,
    mayNavigate: () => true,
    onNewWindow: () => {},
  });
  page.attach(window, VIEW);
});

beforeEach(async () => {
  await page.load('own://form/');
  await expect.poll(() => evaluate('innerWidth')).toBe(VIEW.width);
});

afterAll(async () => {
  await running[Symbol.asyncDispose]();
  await screen.stop();
});

async function evaluate(expression: string): Promise<unknown> {
  const question = { expression, returnByValue: true, awaitPromise: true };
  const { result } = await page.devtools.send('Runtime.evaluate', question);
  return (result as { value: unknown }).value;
}

const run = promisify(execFile);
const xdotool = async (...args: string[]) => (await run('xdotool', args)).stdout.trim();

/** On the screen. */
async function cornerOfWindow(): Promise<[left: number, top: number]> {
  const corner = 'screenX + (outerWidth - innerWidth) / 2, screenY + outerHeight - innerHeight';
  return (await inWindow(window, `[${corner}]`)) as [number, number];
}

async function click(id: string, button = 1): Promise<void> {
  const [left, top] = await cornerOfWindow();
  const centre = `(({ x, y, height }) => [x + 10, y + height / 2])(${id}.getBoundingClientRect())`;
  const [x, y] = (await evaluate(centre)) as [number, number];
  await xdotool('mousemove', '--sync', `${left + VIEW.x + x}`, `${top + VIEW.y + y}`);
  // The window may not show the page there yet: the hand trembles until the page feels it.
  let step = 1;
  await expect
    .poll(async () => {
      step = -step;
      await xdotool('mousemove_relative', '--sync', '--', String(step), '0');
      const isFelt = await evaluate(`${id}.matches(':hover')`);
      // A list that the keys of an earlier test have opened once more has the pointer to itself.
      if (!isFelt) await xdotool('key', 'Escape');
      return isFelt;
    })
    .toBe(true);
  await xdotool('click', String(button));
}

async function clickText(): Promise<void> {
  await click('text');
  await expect.poll(() => evaluate('document.activeElement.id')).toBe('text');
}

test('people write there in their own layout', async () => {
  await clickText();
  await xdotool('type', "a.-$'");
  await expect.poll(() => evaluate('text.value')).toBe("a.-$'");
  await run('setxkbmap', ['ru']);
  onTestFinished(async () => {
    await run('setxkbmap', ['us']);
  });
  // By their places on the keyboard: the letters there are Russian now.
  for (const code of ['42', '43', '44']) await xdotool('key', code);
  await expect.poll(() => evaluate('text.value')).toBe("a.-$'про");
});

test('what other programs copied can be pasted, and the other way round', async () => {
  await run('sh', ['-c', 'printf Ёлка | xclip -in -selection clipboard > /dev/null 2>&1']);
  await clickText();
  await xdotool('key', 'ctrl+v');
  await expect.poll(() => evaluate('text.value')).toBe('Ёлка');
  await xdotool('type', '!');
  await xdotool('key', 'ctrl+a', 'ctrl+c');
  const copied = () => run('xclip', ['-out', '-selection', 'clipboard', '-target', 'UTF8_STRING']);
  await expect.poll(async () => (await copied()).stdout).toBe('Ёлка!');
});

test('a page that copies late leaves the focus where people write by then', async () => {
  await clickText();
  await xdotool('type', 'late');
  await expect.poll(() => evaluate('text.value')).toBe('late');
  await inWindow(window, `document.body.append(document.createElement('input'))`);
  await inWindow(window, `document.body.lastElementChild.focus()`);
  const copy = { expression: `text.select(); document.execCommand('copy')`, userGesture: true };
  await page.devtools.send('Runtime.evaluate', copy);
  const copied = () => run('xclip', ['-out', '-selection', 'clipboard', '-target', 'UTF8_STRING']);
  await expect.poll(async () => (await copied()).stdout).toBe('late');
  expect(await inWindow(window, 'document.activeElement.tagName')).toBe('INPUT');
});

test('a drop-down list opens and takes a choice', async () => {
  await click('list');
  await expect.poll(() => inWindow(window, 'document.hasFocus()')).toBe(true);
  await expect
    .poll(async () => {
      await xdotool('key', 'Down', 'Return');
      return evaluate('list.value');
    })
    .not.toBe('one');
});

test('the user answers the questions of a page', async () => {
  await click('ask');
  await hands.press(await hands.window('form'), 'Return');
  await expect.poll(() => evaluate('text.value')).toBe('true');
});

test('a text there has the menu of the window', async () => {
  await click('words', 3);
  await expect
    .poll(async () => {
      await xdotool('key', 'Down', 'Return');
      return evaluate('String(getSelection())');
    })
    .toContain('Words');
});

test('a window that loads its page again has let go of the guest', async () => {
  await window.load(PAGE);
  page.attach(window, { ...VIEW, width: 500 });
  await expect.poll(() => evaluate('innerWidth')).toBe(500);
  page.attach(window, VIEW);
  await clickText();
  await xdotool('type', 'here');
  await expect.poll(() => evaluate('text.value')).toBe('here');
});

test('a page that gets another size feels the pointer in its right place from the first moment on', async () => {
  page.park();
  page.resize(400, 300);
  await expect.poll(() => evaluate('innerWidth')).toBe(400);
  await evaluate(`felt = []; addEventListener('mousemove', ({ x }) => felt.push(x))`);
  const [left, top] = await cornerOfWindow();
  const [x, y] = [left + VIEW.x + 600, top + VIEW.y + 400];
  // A busy window gives the page its size late.
  const work = 'const end = performance.now() + 500; while (performance.now() < end);';
  await inWindow(window, `void setTimeout(() => { ${work} })`);
  page.attach(window, VIEW);
  const trembles = async () => {
    await hands.point({ x, y: y + 1 }, { x, y });
    return evaluate('innerWidth === 800 && felt.length > 20');
  };
  await expect.poll(trembles, { interval: 0 }).toBe(true);
  expect(await evaluate('[...new Set(felt)]')).toEqual([600]);
});
