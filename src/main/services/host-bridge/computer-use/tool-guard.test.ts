/** What the guard does between an action and the desktop, told by a desktop that only keeps notes. */
import { expect, onTestFinished, test, vi } from 'vitest';
import { startDesktopTools } from '../../../../../test/support/desktop/desktop-tools.ts';
import {
  type HostBackend,
  type ScreenState,
  type ScreenWindow,
  success,
} from '../backends/host-backend.ts';
import type { DesktopOptions } from '../host-bridge.ts';
import { DesktopLock } from './desktop-lock.ts';

const OWN = 7;
const EDITOR = windowOf('editor', 1);

test('what was allowed before a stop never runs', async () => {
  const answer = Promise.withResolvers<{ decision: 'allow' }>();
  const { backend, bridge, call } = await notedDesktop({ approve: () => answer.promise });
  const click = call('click', { x: 5, y: 5 });
  await expect.poll(() => backend.screenState).toHaveBeenCalled();
  bridge.stopDesktop();
  answer.resolve({ decision: 'allow' });
  expect(await click).toMatchObject({ failed: true, text: 'Запрос отменён' });
  expect(backend.click).not.toHaveBeenCalled();
});

test('another application that came there meanwhile is not clicked', async () => {
  const { call, show, backend } = await notedDesktop({
    async approve() {
      show(windowOf('mail', 2));
      return { decision: 'allow' };
    },
  });
  expect((await call('click', { x: 5, y: 5 })).text).toMatch(/сменилось \(теперь «mail»\)/);
  expect(backend.click).not.toHaveBeenCalled();
});

test('the user who allows it in our window finds the other one in front again', async () => {
  const { call, show, backend } = await notedDesktop({
    async approve() {
      show(windowOf('chromium', OWN), EDITOR);
      return { decision: 'allow' };
    },
  });
  backend.focusWindow.mockImplementation(async () => {
    show(EDITOR);
    return success('');
  });
  expect(await call('type', { text: 'hi' })).toMatchObject({ failed: false });
  expect(backend.focusWindow).toHaveBeenCalledWith({ window: EDITOR });
});

test('keys stop when another application comes forward between them', async () => {
  const { call, show, backend } = await notedDesktop();
  backend.key.mockImplementation(async () => {
    show(windowOf('mail', 2));
    return success('');
  });
  expect((await call('key', { keys: 'ctrl+a delete' })).text).toBe(
    'Нажато 1 из 2 сочетаний, затем остановлено: Активное окно сменилось на «mail»: ввод остановлен',
  );
  expect(backend.key.mock.calls).toEqual([[{ keys: 'ctrl+a' }]]);
});

test('a blank presses no key, and nobody is told that it did', async () => {
  const { call, show } = await notedDesktop();
  show(windowOf('editor', 1));
  expect(await call('key', { keys: ' ' })).toMatchObject({
    failed: true,
    text: 'Не указаны клавиши',
  });
});

test('the card tells what will happen, and a refusal comes back with the user’s words', async () => {
  const approve = vi.fn<DesktopOptions['approve']>(async () => ({ decision: 'deny', note: 'Нет' }));
  const { call, show } = await notedDesktop({ approve });
  show(windowOf('xterm', 1));
  const args = { x: 5.4, y: 5, count: 2 };
  expect((await call('click', args)).text).toBe('Действие отклонено пользователем: Нет');
  expect(approve.mock.calls[0]?.[1]).toEqual({
    kind: 'click',
    summary: 'Клик левой кнопкой в точке (5, 5) ×2 — xterm',
    detail: `⚠ Terminal access can run commands on the computer\n\n${JSON.stringify(args, null, 2)}`,
    args,
    app: 'xterm',
    grant: 'xterm · просмотр и нажатия',
    inEnglish: { summary: 'Click at (5, 5) ×2 — xterm', grant: 'xterm · viewing and clicking' },
  });
});

test('elements are acted on by what a snapshot has told, as long as it is kept', async () => {
  const { call, backend } = await notedDesktop();
  const group = { path: 'w0', depth: 0, role: 'Group', name: '', actions: [] };
  const save = {
    ...group,
    path: 'w0.1',
    depth: 1,
    role: 'Button',
    name: 'Save',
    actions: ['press'],
  };
  const elements = [group, { ...save, x: 1, y: 2, width: 3, height: 4 }];
  backend.snapshot.mockResolvedValue({ ok: true, elements, truncated: false, window: 'Letter' });
  const { text } = await call('snapshot', { app: 'Editor' });
  expect(text).toContain('Snapshot s1 of «editor» (pid 1), window «Letter»: 1 elements.');
  expect(text).toContain('\n  [s1:e1] Button "Save" [1,2,3x4] actions: press');
  await call('click_element', { ref: ' s1:e1 ' });
  const known = { pid: 1, path: 'w0.1', role: 'Button', name: 'Save', window: 'Letter' };
  expect(backend.elementAction).toHaveBeenCalledWith({ ...known, action: 'press' });
  for (let count = 0; count < 8; count += 1) await call('snapshot');
  expect((await call('click_element', { ref: 's1:e1' })).text).toMatch(/^Снимок s1 устарел/);
  expect((await call('click_element', { ref: 's9:e2' })).text).toBe('В снимке s9 нет элемента e2');
});

test('without a list of windows nothing is shown or touched', async () => {
  const { call, backend } = await notedDesktop();
  backend.screenState.mockResolvedValue(null);
  const calls = [
    ['screenshot', {}],
    ['click', { x: 1, y: 1 }],
    ['type', { text: 'a' }],
    ['focus_window', { pid: 1 }],
  ] as const;
  for (const [name, input] of calls) {
    expect(await call(name, input)).toMatchObject({ failed: true, image: undefined });
  }
  for (const touch of [backend.screenshot, backend.click, backend.type, backend.focusWindow]) {
    expect(touch).not.toHaveBeenCalled();
  }
});

test('the desktop goes to another chat once its holder has been idle', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const stopKey = { arm: vi.fn(async () => true), disarm: vi.fn(async () => {}) };
  const lock = new DesktopLock({ log() {}, stopKey });
  expect(await lock.acquire('one')).toBeNull();
  vi.advanceTimersByTime(89_000);
  expect(await lock.acquire('two')).toMatch(/другая задача/);
  lock.touch();
  vi.advanceTimersByTime(89_000);
  expect(lock.holder).toBe('one');
  vi.advanceTimersByTime(1000);
  expect(lock.holder).toBeNull();
  expect(stopKey.disarm).toHaveBeenCalledOnce();
  expect(await lock.acquire('two')).toBeNull();
  expect(stopKey.arm).toHaveBeenCalledTimes(2);
});

async function notedDesktop(options: Partial<DesktopOptions> = {}) {
  let state: ScreenState;
  const show = (...windows: readonly ScreenWindow[]) => {
    state = { windows, frontmost: windows[0] ?? null, ordered: true };
  };
  show(EDITOR);
  const done = async () => success('');
  const backend = {
    platform: 'darwin' as const,
    permissions: vi.fn<HostBackend['permissions']>(),
    screenState: vi.fn<HostBackend['screenState']>(async () => state),
    snapshot: vi.fn<HostBackend['snapshot']>(),
    screenshot: vi.fn<HostBackend['screenshot']>(done),
    click: vi.fn<HostBackend['click']>(done),
    move: vi.fn<HostBackend['move']>(done),
    type: vi.fn<HostBackend['type']>(done),
    key: vi.fn<HostBackend['key']>(done),
    scroll: vi.fn<HostBackend['scroll']>(done),
    elementAction: vi.fn<HostBackend['elementAction']>(done),
    focusWindow: vi.fn<HostBackend['focusWindow']>(done),
  };
  const ownProcesses = async () => [OWN];
  const tools = await startDesktopTools('', { backend, ownProcesses, ...options });
  onTestFinished(() => tools[Symbol.asyncDispose]());
  return { backend, bridge: tools.bridge, call: await tools.connect(), show };
}

function windowOf(name: string, pid: number): ScreenWindow {
  const place = { x: 0, y: 0, width: 100, height: 100 };
  return { id: String(pid), pid, name, title: name, foreground: true, ...place };
}
