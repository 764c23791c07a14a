import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RemoteAgentBindings } from '../agent-bindings.ts';
import { type ObservationServices, RemoteAgentObservation } from './remote-agent-observation.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** `chats` in the form "id@directory". Each directory has a stream that brings what is told there. */
function observed(chats: readonly string[], busy: readonly string[] = []) {
  const bindings = new RemoteAgentBindings();
  for (const chat of chats) {
    const [chatId = '', directory = ''] = chat.split('@');
    const scope = { connectionId: 'server', directory, environmentId: null, generation: 1 };
    bindings.set(chatId, { ...scope, chatId, sessionId: chatId });
  }
  const open = new Map<string, ReadableStreamDefaultController<unknown>>();
  const clients = vi.fn(async (_: string, _directory: string) => ({
    v2: { event: { subscribe } },
  }));
  const refreshed: string[] = [];
  const events: string[] = [];
  const subscribe = async (
    { directory }: { readonly directory: string },
    { signal }: { readonly signal: AbortSignal },
  ) => {
    const stream = new ReadableStream({
      start: controller => void open.set(directory, controller),
    });
    signal.addEventListener('abort', () => end(directory));
    return { stream };
  };
  function end(directory: string): void {
    open.get(directory)?.close();
    open.delete(directory);
  }
  const bindingOf = (chatId: string) => {
    const binding = bindings.get(chatId);
    if (!binding) throw new Error('unknown-remote-session');
    return binding;
  };
  const observation = new RemoteAgentObservation({
    connections: { clients } as unknown as ObservationServices['connections'],
    closed: () => false,
    busy: chatId => busy.includes(chatId),
    binding: bindingOf,
    lookup: chatId => bindings.get(chatId),
    bindingsInScope: (binding, wanted) => bindings.inScope(binding, wanted),
    event(chatId, event) {
      if (event === 'spoiled') throw new Error('the disk is full');
      events.push(`${chatId} ${event}`);
    },
    retired: () => {},
    refresh: chatId => void refreshed.push(chatId),
  });
  return {
    observation,
    attempts: () => clients.mock.calls.map(([, directory]) => directory.slice(1)),
    refreshed,
    events,
    streams: () => [...open.keys()],
    async tell(directory: string, event: string) {
      open.get(directory)?.enqueue(event);
      await vi.advanceTimersByTimeAsync(0);
    },
    pass: (ms: number) => vi.advanceTimersByTimeAsync(ms),
  };
}

test('chats of one directory share a stream, for as long as one of them is watched', async () => {
  const { observation, streams, events, refreshed, tell, pass } = observed([
    'a@/x',
    'b@/x',
    'c@/y',
  ]);
  for (const chatId of ['a', 'b', 'c']) observation.watch(chatId);
  await pass(0);
  expect(streams()).toEqual(['/x', '/y']);
  await tell('/x', 'one');
  expect(events).toEqual(['a one', 'b one']);
  await pass(250);
  expect(refreshed).toEqual(['a', 'b']);
  await tell('/x', 'two');
  await tell('/x', 'spoiled');
  await pass(250);
  expect(refreshed).toEqual(['a', 'b', 'a', 'b']);
  observation.unwatch('a');
  expect(streams()).toEqual(['/x', '/y']);
  observation.unwatch('b');
  expect(streams()).toEqual(['/y']);
  observation.retainConnections(new Set());
  expect(streams()).toEqual([]);
  observation.watch('c');
  await pass(0);
  expect(streams()).toEqual(['/y']);
  observation.close();
  expect([streams(), observation.wanted.size]).toEqual([[], 0]);
});

test('only chats at rest make room for others, and only as many streams are open as may be', () => {
  const ids = Array.from({ length: 66 }, (_, index) => `chat${index}`);
  const together = observed(
    ids.map(id => `${id}@/x`),
    ids.slice(0, 40),
  ).observation;
  for (const id of ids) together.watch(id);
  expect(together.wanted.size).toBe(64);
  expect([...together.wanted].slice(39, 42)).toEqual(['chat39', 'chat42', 'chat43']);
  together.close();

  const apart = observed(
    ids.map(id => `${id}@/${id}`),
    ids.slice(1),
  );
  for (const id of ids.slice(0, 34)) apart.observation.watch(id);
  expect(apart.observation.wanted.has('chat0')).toBe(false);
  expect(apart.attempts()).toEqual(ids.slice(0, 33));
  apart.observation.close();
});
