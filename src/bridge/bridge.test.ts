import { expect, test, vi } from 'vitest';
import { Emitter } from '../shared/emitter.ts';
import { IPC, MOCK_PRELOAD_ARGUMENT } from '../shared/ipc.ts';
import type { PageHost } from '../shared/page-host.ts';
import { PORT_METHODS, type TarnApi } from '../shared/ports-api.ts';
import { createBridge } from './bridge.ts';

interface Message {
  readonly channel: string;
  readonly payload: unknown;
}

/** A shell in memory: it copies what it carries, as a real one does. */
function openWindow({
  answer = (_request: Message): unknown => undefined,
  pathOf = async (_file: File) => '',
  platform = 'linux',
  bridgeArguments = [] as readonly string[],
} = {}) {
  const emitters = new Map<string, Emitter<unknown>>();
  const emitterOf = (channel: string) => {
    const emitter = emitters.get(channel) ?? new Emitter<unknown>();
    emitters.set(channel, emitter);
    return emitter;
  };
  const sent: Message[] = [];
  const requests: Message[] = [];
  const host: PageHost = {
    platform,
    bridgeArguments,
    send: (channel, payload) => sent.push({ channel, payload: structuredClone(payload) }),
    async invoke(channel, payload) {
      const request = { channel, payload: structuredClone(payload) };
      requests.push(request);
      return answer(request);
    },
    relay: (channel, payload) => host.invoke(channel, payload),
    on: (channel, listener) => emitterOf(channel).subscribe(listener),
    pathOf,
    expose: () => {},
  };
  const tarn = createBridge(host);
  const tell = (channel: string, payload?: unknown) => emitterOf(channel).emit(payload);
  return { tarn, ports: portsOf(tarn), sent, requests, tell };
}

function portsOf({ ports }: TarnApi): NonNullable<TarnApi['ports']> {
  return ports ?? expect.fail('the window has no ports');
}

const microtasks = () => new Promise(resolve => setImmediate(resolve));

test('every port method is there, and sends its arguments as they are', async () => {
  const { ports, requests } = openWindow();
  const methods = Object.entries(PORT_METHODS).flatMap(([family, names]) =>
    names.map(name => [family, name] as const),
  );
  expect(new Set(methods.map(method => method.join('.'))).size).toBe(280);
  for (const [family, name] of methods) {
    expect(ports).toHaveProperty([family, name], expect.any(Function));
  }

  const args = [undefined, null, Number.NaN, Uint8Array.of(1, 2), undefined];
  await ports.terminal.write(...args);
  expect(requests).toStrictEqual([
    { channel: 'port:call', payload: { method: 'terminal.write', args, errorFormat: 'coded' } },
  ]);
});

test('menu commands wait for the first listener, which alone gets them after it subscribed', async () => {
  const { tarn, tell } = openWindow();
  const seen: string[] = [];
  tell(IPC.windowCommand, 'about');
  tell(IPC.windowOpenSettings);
  tell(IPC.windowCommand, 'new-task');
  tarn.window.onCommand(command => seen.push(`first ${command}`));
  tarn.window.onCommand(command => seen.push(`second ${command}`));
  expect(seen).toEqual([]);

  await microtasks();
  tarn.window.onOpenSettings(() => seen.push('open settings'));
  await microtasks();
  expect(seen).toEqual(['first about', 'first new-task', 'open settings']);

  tell(IPC.windowCommand, 'settings');
  expect(seen.slice(3)).toEqual(['first settings', 'second settings']);
});

test('a listener that left at once takes no held command with it; later ones are not held', async () => {
  const { tarn, tell } = openWindow();
  const listener = vi.fn();
  tell(IPC.windowCommand, 'about');
  tarn.window.onCommand(() => expect.fail('it has left'))();
  await microtasks();
  tell(IPC.windowCommand, 'settings');
  const leave = tarn.window.onCommand(listener);
  await microtasks();
  expect(listener.mock.calls).toEqual([['about']]);

  leave();
  tell(IPC.windowCommand, 'new-task');
  tarn.window.onCommand(listener);
  await microtasks();
  expect(listener).toHaveBeenCalledTimes(1);
});

test('a held command that fails does not lose the next one', async () => {
  const { tarn, tell } = openWindow();
  const report = vi.spyOn(console, 'error').mockReturnValue();
  const listener = vi.fn().mockImplementationOnce(() => {
    throw new Error('no such page');
  });
  tell(IPC.windowCommand, 'about');
  tell(IPC.windowCommand, 'settings');
  tarn.window.onCommand(listener);
  await microtasks();
  expect(listener).toHaveBeenCalledTimes(2);
  expect(report).toHaveBeenCalledOnce();
  report.mockRestore();
});

test('the newest unread settings reach the first listener at once', () => {
  const { tarn, tell } = openWindow();
  for (const theme of ['light', 'dark', 'system']) tell(IPC.windowSettingsChanged, { theme });
  const listener = vi.fn();
  tarn.window.onSettingsChanged(listener);
  expect(listener.mock.calls).toEqual([[{ theme: 'system' }]]);
  tarn.window.onSettingsChanged(() => expect.fail('handed over twice'));
});

test.each([
  ['settings that the page has read are not handed over again', { theme: 'dark' }, false, []],
  ['settings saved while the page was reading are', { theme: 'dark' }, true, ['light']],
  ['settings stay held when the page got none', null, false, ['system']],
])('%s', async (_, answer, changedMeanwhile, expected) => {
  const window = openWindow({
    answer() {
      if (changedMeanwhile) window.tell(IPC.windowSettingsChanged, { theme: 'light' });
      return answer;
    },
  });
  window.tell(IPC.windowSettingsChanged, { theme: 'system' });
  await window.ports.settings.load();
  const themes: unknown[] = [];
  window.tarn.window.onSettingsChanged(({ theme }) => themes.push(theme));
  expect(themes).toEqual(expected);
});

test('only a sign-in that succeeded is acknowledged, with the id of its call', async () => {
  let failure: Error | undefined;
  const { ports, sent, requests } = openWindow({
    answer() {
      if (failure) throw failure;
    },
  });
  await ports.auth.signIn('https://router.invalid');
  const id = expect.stringMatching(/^[0-9a-f-]{36}$/);
  expect(sent).toEqual([{ channel: IPC.profileReplyReceived, payload: id }]);
  expect(requests[0]?.payload).toMatchObject({
    method: 'auth.signIn',
    profileReplyId: sent[0]?.payload,
  });

  failure = new Error('application-closing');
  await expect(ports.auth.signIn('https://router.invalid')).rejects.toBe(failure);
  expect(sent).toHaveLength(1);
});

test('files go by path where they have one, else by their bytes', async () => {
  const refs = [{ id: 'att_1' }];
  const { ports, requests } = openWindow({
    answer: () => refs,
    pathOf: async ({ name }) => (name === 'report.pdf' ? '/home/user/report.pdf' : ''),
  });
  const dropped = [new File([], 'report.pdf'), 'no file' as never, new File(['png'], '')];
  expect(await ports.sandbox.attachFiles(dropped)).toEqual(refs);
  expect(requests).toEqual([
    {
      channel: IPC.attachFiles,
      payload: [
        { path: '/home/user/report.pdf' },
        { name: 'pasted.png', bytes: new Uint8Array(Buffer.from('png')) },
      ],
    },
  ]);
});

test('of 33 dropped files 32 are attached, with a warning; of none nothing is sent', async () => {
  const { ports, requests } = openWindow({ pathOf: async ({ name }) => `/${name}` });
  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  expect(await ports.sandbox.attachFiles([])).toEqual([]);
  expect(requests).toEqual([]);

  await ports.sandbox.attachFiles(Array.from({ length: 33 }, (_, at) => new File([], `${at}`)));
  expect(requests[0]?.payload).toHaveLength(32);
  expect(warn.mock.calls).toEqual([['tarn: 1 file(s) over the limit of 32 are not attached']]);
  warn.mockRestore();
});

test.each([
  ['darwin', 'darwin'],
  ['linux', 'linux'],
  ['freebsd', 'win32'],
])('on %s the page draws the window of %s', (platform, drawn) => {
  expect(openWindow({ platform }).tarn.platform).toBe(drawn);
});

test('a window opened for a page with its own ports gets none', () => {
  expect(() => openWindow({ bridgeArguments: [MOCK_PRELOAD_ARGUMENT] })).toThrow(
    'the window has no ports',
  );
});
