import { spawn } from 'node:child_process';
import { readFileSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { HostBackend, ScreenWindow } from '../host-backend.ts';
import { pngOf } from '../shared/fixtures/png-of.ts';
import type { RunFile } from '../shared/run-file.ts';
import { createWin32Backend } from './win32-backend.ts';

const ELEMENT = { pid: 9, role: 'Edit', name: 'Имя', window: 'Form' };
const WINDOW: ScreenWindow = {
  id: '132456',
  pid: 9,
  name: 'notepad',
  title: 'Список',
  x: 5,
  y: 6,
  width: 100,
  height: 50,
  foreground: true,
};

const LISTING = [
  { hwnd: 132456, pid: 9, process: 'notepad', path: 'C:\\notepad.exe', title: 'Список' },
  { ok: true, count: 1, frontPid: 9, frontProcess: 'notepad', frontPath: 'C:\\notepad.exe' },
];

/** A Windows whose scripts answer `answer` and write a picture where they are asked for one. */
function startWindows(answer: object = { ok: true }) {
  const lines: string[] = [];
  const run: RunFile = async (_program, words) => {
    const [script = '', ...parameters] = words.slice(words.indexOf('-File') + 1);
    checkParameters(script, parameters);
    const picture = parameters[0] === '-Out' ? parameters[1] : undefined;
    if (picture) writeFileSync(picture, pngOf(1568, 882));
    const told = parameters.map(word => (word === picture ? 'FILE' : word));
    lines.push([basename(script), ...told].join(' '));
    return {
      code: 0,
      stdout: [answer]
        .flat()
        .map(line => JSON.stringify(line))
        .join('\r\n'),
      stderr: '',
    };
  };
  const findExecutable = async (name: string) => name;
  return { lines, run, findExecutable, backend: createWin32Backend({ run, findExecutable }) };
}

/** PowerShell refuses a name that the script doesn't declare. */
function checkParameters(script: string, words: readonly string[]) {
  const [declared = ''] = /^param\([\s\S]*?^\)/m.exec(readFileSync(script, 'utf8')) ?? [];
  const names = Array.from(declared.matchAll(/\[\w+\]\$(\w+)/g), match => `-${match[1]}`);
  expect(names).toEqual(expect.arrayContaining(words.filter(word => /^-[a-z]/i.test(word))));
}

const base64 = (text: string) => Buffer.from(text).toString('base64');

test.each<[string, (backend: HostBackend) => Promise<unknown>]>([
  [
    'input.ps1 -Action key -Chords 17+83 13 -BudgetMs 42000',
    pc => pc.key({ keys: 'ctrl+s enter' }),
  ],
  [
    'input.ps1 -Action key -Chords 165+135+96+187 -BudgetMs 42000',
    pc => pc.key({ keys: 'AltGr+F24+kp0++' }),
  ],
  [
    'input.ps1 -Action click -X -5 -Y 7 -Button left -Count 2',
    pc => pc.click({ x: -5, y: 7, count: 2 }),
  ],
  ['input.ps1 -Action scroll -X 1 -Y 2 -Dx 0 -Dy -3', pc => pc.scroll({ x: 1, y: 2, dy: -3 })],
  [
    `input.ps1 -Action type -TextBase64 ${base64('Привет')} -BudgetMs 42000`,
    pc => pc.type({ text: 'Привет' }),
  ],
  [
    'screenshot.ps1 -Out FILE -Display 0 -MaxSide 1568 -Hwnd 132456 -Mask 10,21,30,40;-5,0,1,1',
    pc =>
      pc.screenshot({
        window: WINDOW,
        region: { x: 0, y: 0, width: 5, height: 5 },
        mask: [
          { x: 10.4, y: 20.5, width: 30, height: 40 },
          { x: -5, y: 0, width: 1, height: 1 },
        ],
      }),
  ],
  [
    'screenshot.ps1 -Out FILE -Display 1 -MaxSide 1568 -RegionX -9 -RegionY 0 -RegionW 5 -RegionH 6',
    pc => pc.screenshot({ display: 1, region: { x: -9, y: 0, width: 5, height: 6 } }),
  ],
  [
    'uia-element.ps1 -Action snapshot -ProcessId 9 -Window -1 -Depth 30 -MaxNodes 800',
    pc => pc.snapshot({ pid: 9 }),
  ],
  [
    `uia-element.ps1 -Action act -ProcessId 9 -Path h132456.0.5 -RoleBase64 ${base64('Edit')} -NameBase64 ${base64('Имя')} -Do set_value -ValueBase64 `,
    pc => pc.elementAction({ ...ELEMENT, path: 'h132456.0.5', action: 'set_value', value: '' }),
  ],
  [
    `windows.ps1 -Action focus -TitleBase64 ${base64('Список')}`,
    pc => pc.focusWindow({ title: 'Список' }),
  ],
  ['windows.ps1 -Action focus -Hwnd 132456', pc => pc.focusWindow({ window: WINDOW })],
])('runs %s', async (line, act) => {
  const { lines, backend } = startWindows();
  expect(await act(backend)).toMatchObject({ ok: true });
  expect(lines).toEqual([line]);
});

test.each<[string, (backend: HostBackend) => Promise<unknown>]>([
  ['Слишком длинное сочетание клавиш «a+b+c+d+e+f+g»', pc => pc.key({ keys: 'a+b+c+d+e+f+g' })],
  ['Неизвестная клавиша «hyper» в сочетании «hyper+a»', pc => pc.key({ keys: 'hyper+a' })],
  [
    'Некорректный путь элемента',
    pc => pc.elementAction({ ...ELEMENT, path: 'w0.1', action: 'press' }),
  ],
  ['Некорректный идентификатор окна', pc => pc.focusWindow({ window: { ...WINDOW, id: '1;2' } })],
  [
    'Слишком много закрытых для агента окон на экране: сверните часть из них',
    pc => pc.screenshot({ mask: Array(65).fill({ x: 0, y: 0, width: 1, height: 1 }) }),
  ],
])('runs nothing and says: %s', async (error, act) => {
  const { lines, backend } = startWindows();
  expect(await act(backend)).toEqual({ ok: false, error });
  expect(lines).toEqual([]);
});

test('tells where a picture lies on the virtual screen, and clicks nowhere outside it', async () => {
  const { backend } = startWindows({
    ok: true,
    displays: 2,
    originX: 0,
    originY: 0,
    width: 3840,
    height: 2160,
    scale: 1568 / 3840,
    virtualX: -1920,
    virtualY: 0,
    virtualWidth: 5760,
    virtualHeight: 2160,
  });
  const result = await backend.screenshot({});
  expect(result.ok && result.text.split('\n')).toEqual([
    'Screenshot of display 0 of 2: captured area 3840x2160 physical pixels at origin (0, 0).',
    'Image size 1568x882, scale 0.40833 (image = screen * scale).',
    expect.any(String),
    'Virtual screen: origin (-1920, 0), size 5760x2160; displays: 2.',
  ]);
  expect(await backend.move({ x: -1920, y: 0 })).toMatchObject({ ok: true });
  expect(await backend.move({ x: 3840, y: 0 })).toMatchObject({ ok: false });
});

test('passes on why a script failed', async () => {
  const { backend } = startWindows({ ok: false, error: 'SetCursorPos failed' });
  expect(await backend.move({ x: 1, y: 1 })).toEqual({
    ok: false,
    error: 'Ошибка input.ps1: SetCursorPos failed',
  });
});

/** Answers each request with the next of `listings`, and with the last one from then on. */
function startLister(listings: readonly (readonly object[])[]) {
  const pc = startWindows(LISTING);
  const texts = listings.map(lines => lines.map(line => `${JSON.stringify(line)}\n`).join(''));
  const program = `
    const texts = ${JSON.stringify(texts)};
    process.stdin.on('data', () => process.stdout.write(texts.length > 1 ? texts.shift() : texts[0]));`;
  const started: ReturnType<typeof spawn>[] = [];
  const backend = createWin32Backend({
    run: pc.run,
    findExecutable: pc.findExecutable,
    spawnStateHelper: () => {
      const child = spawn(process.execPath, ['-e', program]);
      started.push(child);
      return child;
    },
  });
  onTestFinished(() => backend.close?.());
  return { lines: pc.lines, backend, started };
}

const STATE = {
  ordered: true,
  frontmost: { pid: 9, name: 'notepad', bundleId: 'C:\\notepad.exe' },
  windows: [expect.objectContaining({ id: '132456', title: 'Список' })],
};

test('reads the windows again and again from one process', async () => {
  const { backend, lines, started } = startLister([LISTING]);
  const states = await Promise.all([1, 2, 3].map(() => backend.screenState()));
  expect(states).toEqual([STATE, STATE, STATE]);
  expect([started.length, lines]).toEqual([1, []]);
});

test('believes no listing that lost a window', async () => {
  const { backend, lines, started } = startLister([LISTING.slice(1)]);
  expect(await backend.screenState()).toEqual(STATE);
  expect(lines).toEqual(['windows.ps1 -Action list']);
  expect(started[0]?.killed).toBe(true);
  await backend.screenState();
  expect(started).toHaveLength(2);
});

test('lists no windows once it is closed, not even for who waits', async () => {
  const { backend, lines, started } = startLister([[]]);
  const waiting = backend.screenState();
  await expect.poll(() => started.length).toBe(1);
  backend.close?.();
  expect(await waiting).toBeNull();
  expect(await backend.screenState()).toBeNull();
  expect([started.length, lines]).toEqual([1, []]);
});
