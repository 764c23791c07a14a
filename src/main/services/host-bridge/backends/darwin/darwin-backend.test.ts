import { expect, test } from 'vitest';
import type { ElementAction, ScreenWindow } from '../host-backend.ts';
import { formatChords } from '../shared/key-chords.ts';
import { createDarwinBackend } from './darwin-backend.ts';
import { MadeUpElement, MadeUpMac } from './fixtures/made-up-mac.ts';
import { parseDarwinChords } from './key-codes.ts';

function startMac(timeoutMs?: number) {
  const mac = new MadeUpMac();
  const findExecutable = async (name: string) => name;
  const options = { run: mac.run, findExecutable, ...(timeoutMs && { timeoutMs }) };
  return { mac, backend: createDarwinBackend(options) };
}

test.each([
  ['cmd+s enter', '55+1 36'],
  ['cmd+shift+4', '55+56+21'],
  ['Cmd++', '55+24'],
  ['F20 кнопка', 'Неизвестная клавиша «кнопка» в сочетании «кнопка»'],
  ['a+b+c+d+e+f+numlock', 'Некорректное сочетание клавиш «a+b+c+d+e+f+numlock»'],
  ['  ', 'Не указаны клавиши'],
  ['a '.repeat(33), 'Слишком много сочетаний клавиш за один вызов (максимум 32)'],
])('reads the keys %s', (keys, expected) => {
  const chords = parseDarwinChords(keys);
  expect(chords.ok ? formatChords(chords.value) : chords.error).toBe(expected);
});

test('presses modifiers around the key, and nothing stays down', async () => {
  const { mac, backend } = startMac();
  expect(await backend.key({ keys: 'cmd+shift+s enter' })).toEqual({
    ok: true,
    text: 'Pressed cmd+shift+s enter.',
  });
  expect(mac.events).toEqual([
    'down 55 flags 100000',
    'down 56 flags 120000',
    'down 1 flags 120000',
    'up 1 flags 120000',
    'up 56',
    'up 55',
    'down 36',
    'up 36',
  ]);
});

test('types any characters, whatever the keyboard layout', async () => {
  const { mac, backend } = startMac();
  expect(await backend.type({ text: 'Ж\t😀\r\nz' })).toEqual({
    ok: true,
    text: 'Typed 7 characters.',
  });
  expect(mac.events.filter(event => event.startsWith('down'))).toEqual([
    'down "Ж"',
    'down 48',
    'down "😀"',
    'down 36',
    'down "z"',
  ]);
});

test('stops typing in time to let go of the keys', async () => {
  const { mac, backend } = startMac(4000);
  const result = await backend.key({ keys: 'ctrl+a '.repeat(32) });
  expect(result).toEqual({
    ok: false,
    error: expect.stringMatching(/^Ошибка darwin-input.js: Введено \d+ из 32 аккордов: время/),
  });
  const pressed = mac.events.filter(event => event.startsWith('down')).length;
  expect(mac.events).toHaveLength(2 * pressed);
});

test('clicks and scrolls where it was told, and nowhere outside the displays', async () => {
  const { mac, backend } = startMac();
  mac.displays.push({ x: -1000, y: 0, width: 1000, height: 800, scale: 1 });
  await backend.screenshot({});
  expect(await backend.click({ x: -990, y: 5, button: 'right', count: 2 })).toEqual({
    ok: true,
    text: 'Clicked right button 2x at (-990, 5).',
  });
  await backend.scroll({ x: 1, y: 2, dx: 1, dy: -2 });
  expect(mac.events).toEqual([
    'mouse 5 button 0 at -990,5',
    'mouse 3 button 1 at -990,5 click 1',
    'mouse 4 button 1 at -990,5 click 1',
    'mouse 3 button 1 at -990,5 click 2',
    'mouse 4 button 1 at -990,5 click 2',
    'mouse 5 button 0 at 1,2',
    'wheel 6 -3',
  ]);
  expect(await backend.move({ x: 1512, y: 5 })).toEqual({
    ok: false,
    error: 'Точка (1512, 5) вне экрана [-1000, 0, 2512x982]',
  });
});

test('takes a picture that says where to click, with closed windows painted over', async () => {
  const { mac, backend } = startMac();
  const mask = [
    { x: 10, y: 20, width: 100, height: 50 },
    { x: 2000, y: 0, width: 10, height: 10 },
  ];
  const result = await backend.screenshot({ mask });
  expect(result).toMatchObject({ ok: true, image: expect.any(Uint8Array) });
  expect(result.ok && result.text.split('\n')).toEqual([
    'Screenshot of display 0 of 1: captured area 1512x982 points at origin (0, 0).',
    'Image size 1568x1018, scale 1.03704 (image = screen * scale).',
    expect.stringContaining('x = 0 + round(ix / 1.03704)'),
    'Coordinates on macOS are logical points (Retina backing scale 2).',
  ]);
  // The bitmap counts its 1964 lines from below.
  expect(mac.painted).toEqual([[20, 1964 - 140, 200, 100]]);
});

test('gives no picture when it cannot hide what is closed', async () => {
  const { mac, backend } = startMac();
  mac.displays = [];
  expect(await backend.screenshot({ mask: [{ x: 0, y: 0, width: 9, height: 9 }] })).toEqual({
    ok: false,
    error: expect.stringContaining('снимок не сделан'),
  });
});

test('lists the windows from front to back, also what floats above them', async () => {
  const { mac, backend } = startMac();
  mac.processes = [{ pid: 7, name: 'Notes', titles: [] }];
  mac.frontPid = 7;
  const window = (id: number, more: object) => ({
    kCGWindowNumber: id,
    kCGWindowOwnerPID: 7,
    kCGWindowOwnerName: 'Notes',
    kCGWindowLayer: 0,
    kCGWindowAlpha: 1,
    kCGWindowBounds: { X: 0.4, Y: 25, Width: 300, Height: 200 },
    ...more,
  });
  mac.windowServer = [
    window(3, { kCGWindowLayer: 3 }),
    window(4, { kCGWindowLayer: 3, kCGWindowAlpha: 0 }),
    window(5, { kCGWindowName: 'List' }),
    window(6, { kCGWindowBounds: { X: 0, Y: 0, Width: 1, Height: 500 } }),
  ];
  const app = { pid: 7, name: 'Notes', bundleId: 'org.example.Notes' };
  const place = { x: 0, y: 25, width: 300, height: 200, foreground: true };
  expect(await backend.screenState()).toEqual({
    ordered: true,
    frontmost: app,
    windows: [
      { ...app, ...place, id: '3', title: '', aux: true },
      { ...app, ...place, id: '5', title: 'List' },
    ],
  });
  // An empty list would hide nothing.
  mac.windowServer = null;
  expect(await backend.screenState()).toBeNull();
});

function startForm() {
  const started = startMac();
  const fields = {
    name: new MadeUpElement({
      AXRole: 'AXTextField',
      AXTitle: 'Имя',
      AXValue: 'Анна',
      frame: [10.4, 20, 100, 22],
    }),
    password: new MadeUpElement({
      AXRole: 'AXTextField',
      AXSubrole: 'AXSecureTextField',
      AXTitle: 'Password',
      AXValue: 'secret',
    }),
    save: new MadeUpElement({
      AXRole: 'AXButton',
      AXTitle: 'Save',
      AXEnabled: false,
      actions: ['AXPress'],
    }),
    terms: new MadeUpElement({
      AXRole: 'AXCheckBox',
      AXTitle: 'Terms',
      AXValue: 0,
      actions: ['AXPress'],
    }),
  };
  const window = new MadeUpElement({
    AXRole: 'AXWindow',
    AXSubrole: 'AXStandardWindow',
    AXTitle: 'Форма',
    AXChildren: Object.values(fields),
  });
  const other = new MadeUpElement({ AXRole: 'AXWindow', AXTitle: 'Other' });
  const app = new MadeUpElement({ AXWindows: [other, window], AXMainWindow: window });
  started.mac.apps.set(7, app);
  return { ...started, app, window, other, fields };
}

test('reads the elements of the main window, and no password', async () => {
  const { backend } = startForm();
  expect(await backend.snapshot({ pid: 7 })).toEqual({
    ok: true,
    truncated: false,
    window: 'Форма',
    elements: [
      { path: 'w1', depth: 0, role: 'Window', name: 'Форма', actions: [] },
      {
        path: 'w1.0',
        depth: 1,
        role: 'TextField',
        name: 'Имя',
        value: 'Анна',
        x: 10,
        y: 20,
        width: 100,
        height: 22,
        actions: ['focus'],
        settable: true,
      },
      {
        path: 'w1.1',
        depth: 1,
        role: 'TextField:SecureTextField',
        name: 'Password',
        actions: ['focus'],
      },
      { path: 'w1.2', depth: 1, role: 'Button', name: 'Save', actions: ['press'], enabled: false },
      {
        path: 'w1.3',
        depth: 1,
        role: 'CheckBox',
        name: 'Terms',
        value: '0',
        actions: ['press', 'toggle'],
      },
    ],
  });
  const short = await backend.snapshot({ pid: 7, maxNodes: 3 });
  expect([short.elements.length, short.truncated]).toEqual([3, true]);
});

test('acts on the element that the snapshot showed, and on no other', async () => {
  const { backend, app, window, other, fields } = startForm();
  const seen = { pid: 7, window: 'Форма' };
  const terms = { ...seen, path: 'w1.3', role: 'CheckBox', name: 'Terms' };
  expect(await backend.elementAction({ ...terms, action: 'toggle' })).toEqual({
    ok: true,
    text: 'Done: toggle.',
  });
  expect(fields.terms.done).toEqual(['AXPress']);
  const name = { ...seen, path: 'w1.0', role: 'TextField', name: 'Имя' };
  expect(await backend.elementAction({ ...name, action: 'set_value', value: 'Олег' })).toEqual({
    ok: true,
    text: 'Value set; the element now reads "Олег".',
  });

  const refused = async (element: typeof terms, action: ElementAction) => {
    const result = await backend.elementAction({ ...element, action });
    return result.ok || result.error;
  };
  const password = { ...seen, path: 'w1.1', role: 'TextField:SecureTextField', name: 'Password' };
  expect(await refused(password, 'focus')).toContain('агент не вводит пароли');
  const save = { ...seen, path: 'w1.2', role: 'Button', name: 'Save' };
  expect(await refused(save, 'press')).toContain('element is disabled');
  expect(await refused({ ...terms, path: 'w1.2' }, 'press')).toContain(
    'element changed: now Button "Save"',
  );
  app.attributes.AXWindows = [window, other];
  expect(await refused(terms, 'press')).toContain('the window changed');
  expect(fields.terms.done).toEqual(['AXPress']);
});

test('brings the window of the very title forward before one that only contains it', async () => {
  const { mac, backend } = startMac();
  mac.processes = [
    { pid: 7, name: 'Browser', titles: ['Web mail'] },
    { pid: 8, name: 'Letters', titles: ['Mail'] },
  ];
  expect(await backend.focusWindow({ title: 'mail' })).toEqual({
    ok: true,
    text: 'Focused window "Mail" (pid 8).',
  });
  const window = { title: 'Web mail', pid: 7 } as ScreenWindow;
  expect(await backend.focusWindow({ title: 'Mail', window })).toEqual({
    ok: true,
    text: 'Focused window "Web mail" (pid 7).',
  });
});

test('tells which permission is missing, whatever it was to do', async () => {
  const { mac, backend } = startForm();
  mac.isTrusted = false;
  mac.processes = [{ pid: 7, name: 'Notes', titles: ['List'] }];
  const element = { pid: 7, path: 'w1.3', role: 'CheckBox', name: 'Terms', window: 'Форма' };
  const answers = await Promise.all([
    backend.move({ x: 1, y: 1 }),
    backend.snapshot({ pid: 7 }),
    backend.elementAction({ ...element, action: 'press' }),
    backend.focusWindow({ title: 'List' }),
  ]);
  for (const answer of answers) {
    expect(answer).toMatchObject({
      ok: false,
      error: expect.stringContaining('Нет разрешения «Универсальный доступ»'),
    });
  }
  expect(mac.events).toEqual([]);
});
