import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AuthState } from '../../domain/account/auth-state.ts';
import { EMPTY_QUEUE } from '../../domain/chats/message-queue.ts';
import type { StreamEvent } from '../../domain/ports/port-events.ts';
import { DEFAULT_TASK_SETTINGS } from '../../domain/tasks/task-settings.ts';
import { Emitter } from '../../shared/emitter.ts';
import type { PortEvent } from '../../shared/ipc.ts';
import { buildPortsApi } from '../../shared/ports-api.ts';
import { createPorts, type PortsOptions } from './create-ports.ts';
import { RESYNC_CHATS } from './tracked-chats.ts';

const out = (routerUrl: string): AuthState => ({ kind: 'signed-out', routerUrl });
const BALANCE = { balance: null, router: { kind: 'online' }, fetchedAt: null } as const;
const IDLE = { kind: 'idle' } as const;
const NO_UPDATE = { version: null, downloaded: false, installing: false, progress: null };

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

test('what is told before the first answer is newer than it', async () => {
  const host = new TestHost();
  const answer = host.hold('auth.state');
  const opening = host.open();
  host.tell({ port: 'auth', state: out('told') });
  answer.resolve(out('read'));
  const ports = await opening;
  expect(ports.auth.state()).toEqual(out('told'));
  expect(ports.sandbox.state()).toEqual(IDLE);
});

test('a window that can not learn the first states fails, and listens to nothing any more', async () => {
  const host = new TestHost({ 'balance.snapshot': new Error('no answer') });
  await expect(host.open()).rejects.toThrow('no answer');
  expect(host.events.size).toBe(0);
});

test('remembered states stand until the first answers come, or stay when none does', async () => {
  const warned = vi.spyOn(console, 'warn').mockReturnValue();
  const host = new TestHost({ 'balance.snapshot': new Error('no answer') });
  const answer = host.hold('auth.state');
  const balance = { ...BALANCE, fetchedAt: 1 };
  const ports = await host.open({ initial: { auth: out('remembered'), balance, sandbox: IDLE } });
  const heard = vi.fn();
  ports.auth.subscribe(heard);
  expect(ports.auth.state()).toEqual(out('remembered'));
  answer.resolve(out('read'));
  await vi.runAllTimersAsync();
  expect(heard.mock.calls).toEqual([[out('read')]]);
  expect(ports.balance.snapshot()).toEqual(balance);
  expect(warned.mock.calls).toEqual([['tarn: the first balance snapshot did not come']]);
});

test('a stream that changes during every read is read five times, and its events stand', async () => {
  const host = new TestHost();
  const ports = await host.open();
  const heard = vi.fn();
  ports.auth.subscribe(heard);
  const reads: number[] = [];
  const start = Date.now();
  host.answers['auth.state'] = () => {
    reads.push(Date.now() - start);
    host.tell({ port: 'auth', state: out('told') });
    return out('read');
  };
  host.resume();
  await vi.runAllTimersAsync();
  expect(reads).toEqual([0, 400, 1200, 2800, 6000]);
  expect(heard.mock.calls).toEqual(reads.map(() => [out('told')]));
});

test('after a lost connection chats are read again, and queues that ended meanwhile are told', async () => {
  const queue = { items: [], paused: 'stopped' } as const;
  const host = new TestHost({ 'agent.messages': [], 'agent.queues': { ended: queue } });
  const ports = await host.open();
  await ports.agent.queues();
  const ids = Array.from({ length: RESYNC_CHATS + 1 }, (_, index) => `chat-${index}`);
  for (const id of ids) await ports.agent.messages(id);
  host.tell({ port: 'agent', event: { type: 'chat.removed', chatId: 'chat-7' } });
  host.answers['agent.queues'] = { other: queue };
  const heard = vi.fn();
  ports.agent.subscribe(heard);
  host.resume();
  await vi.runAllTimersAsync();
  const told = heard.mock.calls.map(([event]) => event);
  expect(told.filter(({ type }) => type === 'queue.updated')).toEqual([
    { type: 'queue.updated', chatId: 'ended', queue: EMPTY_QUEUE },
    { type: 'queue.updated', chatId: 'other', queue },
  ]);
  const reread = told.filter(({ type }) => type === 'messages.reset').map(({ chatId }) => chatId);
  expect(reread).toEqual(ids.filter(id => id !== 'chat-0' && id !== 'chat-7'));
});

test('after a lost connection a chat that was started here is read as well', async () => {
  const host = new TestHost({ 'agent.startChat': {}, 'agent.messages': [] });
  const ports = await host.open();
  await ports.agent.startChat(DEFAULT_TASK_SETTINGS, 'Go', [], 'new');
  const heard = vi.fn();
  ports.agent.subscribe(heard);
  host.resume();
  await vi.runAllTimersAsync();
  expect(heard).toHaveBeenCalledWith({ type: 'messages.reset', chatId: 'new', messages: [] });
});

test('of two resumptions only the newer one tells what it read', async () => {
  const host = new TestHost({ 'catalog.list': [] });
  const ports = await host.open();
  const heard = vi.fn();
  ports.catalog.subscribe(heard);
  const older = host.hold('catalog.list');
  host.resume();
  host.answers['catalog.list'] = ['newer'];
  host.resume();
  await vi.runAllTimersAsync();
  older.resolve(['older']);
  await vi.runAllTimersAsync();
  expect(heard.mock.calls).toEqual([[['newer']]]);
});

test.each([
  [
    { enabled: true, version: '2.0.0' },
    { kind: 'available', version: '2.0.0' },
  ],
  [{ enabled: true, version: null }, { kind: 'latest' }],
  [
    { enabled: false, version: null, manual: { version: '2.0.0', url: 'https://get.test' } },
    { kind: 'manual', version: '2.0.0', url: 'https://get.test' },
  ],
  [{ enabled: false, version: null }, { kind: 'off' }],
])('a check that answers %j comes to %j', async (answer, outcome) => {
  const host = new TestHost({ 'update.check': { downloaded: false, ...answer } });
  const ports = await host.open();
  expect(await ports.updates.check()).toEqual(outcome);
  host.tell({ port: 'update', ...NO_UPDATE, manual: null });
  const heard = vi.fn();
  ports.updates.subscribe(heard);
  expect(heard).toHaveBeenCalledWith({ ...NO_UPDATE, manual: null, automatic: answer.enabled });
});

test('a default model that an earlier version stored unasked is shown and saved as automatic', async () => {
  const task = (modelId: string) => ({ defaultTask: { ...DEFAULT_TASK_SETTINGS, modelId } });
  const [automatic, stored, other] = [task(''), task('kimi-k3'), task('other')];
  const host = new TestHost({ 'settings.load': stored, 'settings.save': undefined });
  const { settings } = await host.open();
  expect(await settings.load()).toEqual(automatic);
  await settings.save({ ...automatic, theme: 'dark' }, automatic);
  const placeholder = { ...stored, legacyDefaultModelPlaceholder: true };
  expect(host.lastCall('settings.save')).toEqual([{ ...stored, theme: 'dark' }, placeholder]);

  await settings.save(other, automatic, 'selection');
  expect(host.lastCall('settings.save')).toEqual([other, placeholder, 'selection']);
  await settings.save(stored, other);
  expect(host.lastCall('settings.save')).toEqual([stored, other]);
  expect(await settings.load()).toEqual(stored);
});

test('a computer without the dialog for several files shows the one that it has', async () => {
  const picked = [{ id: '1', name: 'a.txt', kind: 'file', size: 1 }];
  const host = new TestHost({ 'sandbox.pickFiles': picked });
  const { files } = await host.open({ nativeFileDialog: true });
  expect(await files.pickFilesBatch?.(true)).toEqual({ attachments: picked, total: 1 });
  expect(host.lastCall('sandbox.pickFiles')).toEqual([true]);
});

/** A main process that answers as told, and knows no other method. */
class TestHost {
  readonly events = new Emitter<PortEvent>();
  readonly answers: Record<string, unknown>;
  resume = () => {};
  readonly #calls: { readonly method: string; readonly args: readonly unknown[] }[] = [];

  constructor(answers: Readonly<Record<string, unknown>> = {}) {
    this.answers = {
      'auth.state': out('first'),
      'balance.snapshot': BALANCE,
      'sandbox.state': IDLE,
      ...answers,
    };
  }

  open(options: PortsOptions = {}) {
    const call = async (method: string, args: readonly unknown[]) => {
      this.#calls.push({ method, args });
      if (!(method in this.answers)) throw new Error('unknown port method');
      const answer = this.answers[method];
      if (answer instanceof Error) throw answer;
      return typeof answer === 'function' ? answer() : answer;
    };
    const raw = buildPortsApi(call, {
      attachFiles: async () => [],
      onEvent: listener => this.events.subscribe(listener),
    });
    return createPorts(raw, {
      ...options,
      resumed: resync => {
        this.resume = resync;
      },
    });
  }

  tell(event: StreamEvent): void {
    this.events.emit(event);
  }

  /** The answer comes when the test says so. */
  hold(method: string) {
    const answer = Promise.withResolvers<unknown>();
    this.answers[method] = answer.promise;
    return answer;
  }

  lastCall(method: string): readonly unknown[] | undefined {
    return this.#calls.findLast(call => call.method === method)?.args;
  }
}
