import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { killInTheMidst } from '../../../../../test/support/killed-process.ts';
import { chat, question } from '../../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { ChatStatus } from '../../../../domain/chats/chat-records.ts';
import { setLogConsole } from '../../log/log.ts';
import { Store } from '../../store/store.ts';
import type { MessageQueuesOptions } from './chat-queue.ts';
import { MessageQueues } from './message-queues.ts';
import { loadStoredQueues, saveStoredQueue } from './stored-queues.ts';

beforeEach(() => setLogConsole(false));

test('messages leave one by one, each when the chat is free again', async () => {
  const { queues, add, sent, pass } = queuedChat('running');
  add('one');
  add('two');
  await pass('awaiting');
  expect(sent).toEqual([]);
  await pass('done');
  expect(sent).toEqual(['one']);
  await pass('idle');
  expect(sent).toEqual(['one', 'two']);
  expect(queues.all()).toEqual({});

  await pass('done');
  add('to a free chat');
  expect(sent.at(-1)).toBe('to a free chat');
});

test.each(['stopped', 'error'] as const)(
  'a turn that ends as %s keeps what waits until the user goes on',
  async status => {
    const { queues, add, sent, texts, pass } = queuedChat('running');
    add('one');
    await pass(status);
    await pass(status);
    add('two');
    expect(queues.get('chat').paused).toBe(status);
    expect(texts()).toEqual(['one', 'two']);

    queues.manualSend('chat');
    expect(queues.get('chat').paused).toBeNull();
    await pass('running');
    await pass('done');
    expect(sent).toEqual(['one']);
    await pass('running');
    await pass(status);
    queues.resume('chat');
    expect(sent).toEqual(['one', 'two']);
  },
);

test('a message that the agent did not get waits again, before the others', async () => {
  const { queues, add, agent, texts, rows } = queuedChat('idle');
  agent.send = async () => {
    throw new Error('no connection');
  };
  add('one');
  add('two');
  await settled();
  expect(queues.get('chat')).toMatchObject({ paused: 'error', error: 'no connection' });
  expect(texts()).toEqual(['one', 'two']);

  agent.send = async () => false;
  queues.resume('chat');
  expect(texts()).toEqual(['two']);
  await settled();
  expect(queues.get('chat').paused).toBe('stopped');
  expect(texts()).toEqual(['one', 'two']);
  expect(rows()).toMatchObject([{ paused: 'stopped', items: [{ text: 'one' }, { text: 'two' }] }]);
});

test('a message that the agent may have got is sent again by the user alone', async () => {
  const { queues, add, agent, sent, texts, pass } = queuedChat('idle');
  const takeAtOnce = agent.send;
  agent.send = async () => {
    throw new Error('agent-prompt-outcome-unknown');
  };
  const { id } = add('one');
  add('two');
  await settled();
  expect(() => queues.resume('chat')).toThrow('queued-message-unconfirmed');
  queues.manualSend('chat');
  await pass('running');
  await pass('done');
  expect(sent).toEqual(['one']);
  expect(queues.get('chat')).toMatchObject({
    paused: 'error',
    error: 'agent-prompt-outcome-unknown',
  });
  expect(texts()).toEqual(['one', 'two']);

  agent.send = takeAtOnce;
  await queues.sendNow('chat', id);
  await pass('done');
  expect(sent).toEqual(['one', 'one', 'two']);
});

test('a message that the chat shows was sent, whatever its sending said', async () => {
  const { queues, add, agent, sent, texts, pass, store } = queuedChat('idle');
  const takeAtOnce = agent.send;
  agent.send = async () => {
    throw new Error('agent-prompt-outcome-unknown');
  };
  store.putMessage('chat', question('earlier', 'Go on', Date.now() - 1000));
  add('Go on');
  add('two');
  await settled();
  expect(texts()).toEqual(['Go on', 'two']);
  agent.send = takeAtOnce;
  store.putMessage('chat', question('echo', 'Go on', Date.now()));
  await pass('running');
  expect(queues.get('chat')).toMatchObject({ paused: null, items: [{ text: 'two' }] });
  await pass('done');
  expect(sent).toEqual(['Go on', 'two']);
});

test('a message that the agent may have got stays while its session cannot be read', async () => {
  const { queues, add, agent, sent, texts, store } = queuedChat('idle');
  agent.send = () => Promise.reject(new Error('agent-prompt-outcome-unknown'));
  const { id } = add('one');
  add('two');
  await settled();
  agent.readSession = () => Promise.reject(new Error('no engine'));
  await expect(queues.sendNow('chat', id)).rejects.toThrow('no engine');
  expect(texts()).toEqual(['one', 'two']);

  agent.readSession = async () => store.putMessage('chat', question('echo', 'one', Date.now()));
  await Promise.all([queues.sendNow('chat', id), queues.sendNow('chat', id)]);
  expect(sent).toEqual(['one', 'two']);
});

test('a message sent now stops the turn and goes first; the others stay', async () => {
  const { queues, add, agent, sent, texts, pass } = queuedChat('running');
  const ids = ['one', 'two', 'three'].map(text => add(text).id);
  const stopped = Promise.withResolvers<void>();
  agent.stop = () => stopped.promise;
  const sending = queues.sendNow('chat', ids[1] ?? '');
  await queues.sendNow('chat', ids[2] ?? '');
  expect(texts()).toEqual(['one', 'three']);
  await pass('stopped');
  expect(sent).toEqual([]);
  stopped.resolve();
  await sending;
  expect(sent).toEqual(['two']);
  expect(queues.get('chat').paused).toBeNull();
  expect(texts()).toEqual(['one', 'three']);
});

test('a turn that does not end holds up a message sent now for 15 seconds', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { queues, add, agent, sent, texts } = queuedChat('running');
  agent.send = async () => {
    throw new Error('still answering');
  };
  const sending = expect(queues.sendNow('chat', add('one').id)).rejects.toThrow('still answering');
  await vi.advanceTimersByTimeAsync(14_999);
  expect(sent).toEqual([]);
  await vi.advanceTimersByTimeAsync(1);
  await sending;
  expect(sent).toEqual(['one']);
  expect(texts()).toEqual(['one']);
});

test('a message overtaken on its way goes next, without a pause', async () => {
  const { queues, add, agent, sent, texts, pass } = queuedChat('idle');
  const takeAtOnce = agent.send;
  const first = Promise.withResolvers<boolean>();
  agent.send = () => first.promise;
  agent.stop = async () => {
    first.resolve(false);
    await pass('stopped');
  };
  add('slow');
  await pass('running');
  const urgent = add('urgent').id;
  agent.send = takeAtOnce;
  const sending = queues.sendNow('chat', urgent);
  expect(texts()).toEqual([]);
  await sending;
  expect(sent).toEqual(['slow', 'urgent']);
  expect(queues.get('chat')).toMatchObject({ paused: null, items: [{ text: 'slow' }] });
  await pass('done');
  expect(sent).toEqual(['slow', 'urgent', 'slow']);
});

test('what the user changes holds for the messages that wait', async () => {
  const { queues, add, sent, texts, pass } = queuedChat('running');
  const [one = '', two = '', three = ''] = ['one', 'two', 'three'].map(text => add(text).id);
  queues.move('chat', three, 0);
  queues.move('chat', one, Number.NaN);
  expect(texts()).toEqual(['three', 'two', 'one']);
  queues.edit('chat', two, '  ');
  queues.edit('chat', three, 'changed');
  queues.hold('chat', three, true);
  await pass('done');
  expect(sent).toEqual([]);
  queues.move('chat', one, 0);
  expect(sent).toEqual(['one']);
  queues.hold('chat', three, false);
  await pass('done');
  expect(sent).toEqual(['one', 'changed']);
});

test('a removal can be undone for a minute, and puts the message back in its place', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { queues, add, texts } = queuedChat('running');
  const [one = '', two = ''] = ['one', 'two'].map(text => add(text).id);
  const receipt = queues.remove('chat', one) ?? '';
  const late = queues.remove('chat', two) ?? '';
  expect(queues.remove('chat', two)).toBeNull();
  expect(() => queues.undoRemoval('chat', two, receipt)).toThrow('queue-removal-expired');
  vi.advanceTimersByTime(59_999);
  add('three');
  queues.undoRemoval('chat', one, receipt);
  queues.undoRemoval('chat', one, receipt);
  expect(texts()).toEqual(['one', 'three']);
  vi.advanceTimersByTime(1);
  expect(() => queues.undoRemoval('chat', two, late)).toThrow('queue-removal-expired');
});

test.each([
  ['stays paused as it was', false, 'stopped'],
  ['goes on when the user let it', true, null],
] as const)('a queue that comes back with its only message %s', async (_, isResumed, paused) => {
  const { queues, add, pass } = queuedChat('running');
  const { id } = add('one');
  await pass('stopped');
  const receipt = queues.remove('chat', id) ?? '';
  await pass('running');
  if (isResumed) queues.resume('chat');
  queues.undoRemoval('chat', id, receipt);
  expect(queues.get('chat')).toMatchObject({ paused, items: [{ text: 'one' }] });
});

test('what cannot be queued is refused', () => {
  const { queues, add } = queuedChat('running');
  expect(() => add(' \n')).toThrow('queued-message-empty');
  expect(() => add('x'.repeat(200_001))).toThrow('queued-message-too-long');
  const ids = Array.from({ length: 50 }, (_, index) => add(String(index)).id);
  expect(() => add('more')).toThrow('chat-queue-limit-reached');
  const receipt = queues.remove('chat', ids[0] ?? '') ?? '';
  add('in its place');
  expect(() => queues.undoRemoval('chat', ids[0] ?? '', receipt)).toThrow('limit-reached');
});

test('a message still on its way when its queue is cleared touches nothing of the next', async () => {
  const { queues, add, agent, sent, texts, rows } = queuedChat('idle');
  const first = Promise.withResolvers<boolean>();
  agent.send = () => first.promise;
  add('old');
  queues.clear('chat');
  expect(rows()).toEqual([]);
  add('new');
  expect(sent).toEqual(['old']);
  agent.send = async () => true;
  first.reject(new Error('too late'));
  await settled();
  expect(sent).toEqual(['old', 'new']);
  expect(texts()).toEqual([]);
});

test('nothing is sent that could not be taken out of the stored queue', async () => {
  const { queues, add, disk, sent, texts, pass } = queuedChat('running');
  add('one');
  disk.isFull = true;
  expect(() => add('two')).toThrow('queue-profile-write-failed');
  await pass('done');
  expect(sent).toEqual([]);
  expect(queues.get('chat')).toMatchObject({
    paused: 'error',
    error: 'queue-profile-write-failed',
  });
  expect(texts()).toEqual(['one']);
  disk.isFull = false;
  queues.resume('chat');
  expect(sent).toEqual(['one']);
});

test('a queue outlives a sudden end, and waits for the user then', async () => {
  const folder = temporaryFolder();
  const output = await killInTheMidst(
    `import { Store } from '${import.meta.dirname}/../../store/store.ts';
    import { MessageQueues } from '${import.meta.dirname}/message-queues.ts';
    import { saveStoredQueue } from '${import.meta.dirname}/stored-queues.ts';
    const store = new Store(${JSON.stringify(folder)});
    store.putChat(${JSON.stringify(chat('chat'))}, null);
    const queues = new MessageQueues({
      send: () => new Promise(() => setInterval(() => {}, 1000)),
      status: id => store.getChat(id).status,
      persist: (id, queue) => saveStoredQueue(store, id, queue),
      changed() {},
    });
    for (const text of ['on its way', 'waiting']) queues.add('chat', text, [], []);
    console.log(queues.get('chat').items.length);`,
    () => {},
  );
  expect(output).toBe('1\n');
  using store = openStore(folder);
  const send = vi.fn<MessageQueuesOptions['send']>(async () => true);
  const queues = new MessageQueues(
    {
      send,
      stop: async () => {},
      status: () => 'idle',
      messages: id => store.listMessages(id),
      readSession: async () => {},
      persist() {},
      changed() {},
    },
    loadStoredQueues(store),
  );
  queues.statusChanged('chat', 'idle');
  expect(queues.get('chat')).toMatchObject({
    paused: 'restart',
    items: [{ text: 'on its way' }, { text: 'waiting' }],
  });
  expect(() => queues.resume('chat')).toThrow('queued-message-unconfirmed');
  expect(send).not.toHaveBeenCalled();
  store.putMessage('chat', question('echo', 'on its way', Date.now()));
  queues.resume('chat');
  expect(send.mock.calls).toMatchObject([['chat', { text: 'waiting' }]]);
});

/** One chat whose agent takes every message at once, unless a test says otherwise. */
function queuedChat(status: ChatStatus) {
  const { store, database } = openedStore();
  const sent: string[] = [];
  const takeAtOnce = async () => {
    turn('running');
    return true;
  };
  const agent = { send: takeAtOnce, stop: async () => {}, readSession: async () => {} };
  const disk = { isFull: false };
  const queues = new MessageQueues({
    send(_, { text }) {
      sent.push(text);
      return agent.send();
    },
    stop: () => agent.stop(),
    status: id => store.getChat(id)?.status ?? null,
    messages: id => store.listMessages(id),
    readSession: () => agent.readSession(),
    persist(id, queue) {
      if (disk.isFull) throw new Error('disk full');
      saveStoredQueue(store, id, queue);
    },
    changed() {},
  });
  const turn = (next: ChatStatus) => {
    store.putChat(chat('chat', { status: next }), null);
    queues.statusChanged('chat', next);
  };
  turn(status);
  return {
    store,
    queues,
    agent,
    disk,
    sent,
    add: (text: string) => queues.add('chat', text, [], []),
    texts: () => queues.get('chat').items.map(({ text }) => text),
    /** The chat goes through a status, and all that follows from it happens. */
    async pass(next: ChatStatus) {
      turn(next);
      await settled();
    },
    rows: () =>
      database
        .prepare("SELECT value FROM settings WHERE key LIKE 'messageQueue:%'")
        .all()
        .map((row): unknown => JSON.parse(String(row.value))),
  };
}

function settled(): Promise<void> {
  return new Promise(resolve => setImmediate(resolve));
}

function openStore(folder: string): Store & Disposable {
  const store = new Store(folder);
  return Object.assign(store, { [Symbol.dispose]: () => store.close() });
}
