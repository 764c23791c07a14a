import { appendFileSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { killInTheMidst } from '../../../../test/support/killed-process.ts';
import { chat, question } from '../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { MessageRecord } from '../../../domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { setLogConsole } from '../log/log.ts';
import { Store } from '../store/store.ts';
import { type ChatStartSteps, ChatStarts } from './chat-starts.ts';

const ID = `chat_req_${'0a'.repeat(16)}`;
const DAY_MS = 24 * 60 * 60 * 1000;

const request = (text = 'Hello') => ({
  requestId: ID,
  settings: DEFAULT_TASK_SETTINGS,
  message: question(`start_${ID}`, text, 10),
});

beforeEach(() => setLogConsole(false));

test.each([
  { point: 'before the chat was created', again: 'started', sent: 1 },
  { point: 'when the chat was created', again: 'started', sent: 1 },
  { point: 'before the agent took the message', again: 'chat-start-outcome-unknown', sent: 0 },
  { point: 'when the agent had taken the message', again: 'chat-start-outcome-unknown', sent: 1 },
  { point: 'when the start was over', again: 'started', sent: 1 },
])('killed $point, a start that is asked for again: $again', async ({ point, again, sent }) => {
  const folder = temporaryFolder();
  const taken = join(folder, 'taken');
  writeFileSync(taken, '');
  const output = await killInTheMidst(
    `import { appendFileSync } from 'node:fs';
    import { Store } from '${import.meta.dirname}/../store/store.ts';
    import { ChatStarts } from '${import.meta.dirname}/chat-starts.ts';
    const store = new Store(${JSON.stringify(folder)});
    const chat = ${JSON.stringify(chat(ID))};
    const reached = async point => {
      if (point !== ${JSON.stringify(point)}) return;
      console.log('reached');
      await new Promise(() => setInterval(() => {}, 1000));
    };
    await new ChatStarts(store).start(${JSON.stringify(request())}, {
      async create() {
        await reached('before the chat was created');
        store.putChat(chat, null);
        await reached('when the chat was created');
        return chat;
      },
      async send() {
        await reached('before the agent took the message');
        appendFileSync(${JSON.stringify(taken)}, 'x');
        await reached('when the agent had taken the message');
        return true;
      },
      cancel() {},
    });
    await reached('when the start was over');`,
    () => {},
  );
  expect(output).toBe('reached\n');

  const store = new Store(folder);
  onTestFinished(() => store.close());
  const starts = new ChatStarts(store);
  starts.sweep();
  expect(starts.messages(ID, [])).toEqual([request().message]);
  const resent = starts.start(request(), {
    create: () => stored(store),
    async send() {
      appendFileSync(taken, 'x');
      return true;
    },
    cancel() {},
  });
  expect(await outcomeOf(resent)).toBe(again);
  expect(readFileSync(taken, 'utf8')).toHaveLength(sent);
});

test('a start that is asked for again joins the first, and then finds its chat', async () => {
  const { starts, start, steps } = profile();
  const sending = Promise.withResolvers<boolean>();
  steps.send.mockReturnValue(sending.promise);
  const first = start();
  const second = start();
  expect(await outcomeOf(start('Other words'))).toBe('create-request-conflict');
  sending.resolve(true);
  expect(await Promise.all([first, second, start()])).toEqual([chat(ID), chat(ID), chat(ID)]);
  expect(steps.create).toHaveBeenCalledOnce();
  expect(steps.send).toHaveBeenCalledOnce();
  expect(await outcomeOf(start('Other words'))).toBe('create-request-conflict');
  expect(await outcomeOf(starts.start({ ...request(), requestId: 'chat_1' }, steps))).toBe(
    'invalid-chat-request-id',
  );
});

test.each([
  ['the engine refuses it', () => Promise.reject(new Error('model unavailable'))],
  ['the chat no longer wants it', async () => false],
])('a message that was surely not sent may be sent again, changed or not: %s', async (_, send) => {
  const { starts, start, steps } = profile();
  steps.send.mockImplementationOnce(send);
  expect(await outcomeOf(start())).not.toBe('started');
  expect(starts.messages(ID, [])).toEqual([]);
  expect(await outcomeOf(start('Other words'))).toBe('started');
});

test('a message that may have been sent is shown until the agent shows it, and never sent again', async () => {
  const { starts, start, steps } = profile();
  steps.send.mockRejectedValue(new Error('agent-prompt-outcome-unknown'));
  expect(await outcomeOf(start())).toBe('agent-prompt-outcome-unknown');
  expect(await outcomeOf(start())).toBe('chat-start-outcome-unknown');
  expect(starts.messages(ID, [])).toEqual([request().message]);
  const feed = [question('engine', 'Hello', 20)];
  expect(starts.messages(ID, feed)).toBe(feed);
  expect(await outcomeOf(start())).toBe('started');
  expect(steps.send).toHaveBeenCalledOnce();
});

test('a message that the agent shows was sent, whatever its sending says', async () => {
  const { starts, start, steps } = profile();
  steps.send.mockImplementation(async () => {
    starts.messages(ID, [question('engine', 'Hello', 20)], true);
    throw new Error('connection lost');
  });
  expect(await outcomeOf(start())).toBe('started');
  expect(await outcomeOf(start())).toBe('started');
  expect(steps.send).toHaveBeenCalledOnce();
});

test('a message is not sent again when its arrival could not be saved', async () => {
  const { start, steps, database } = profile();
  database.exec(`CREATE TRIGGER full BEFORE UPDATE ON settings
    WHEN NEW.value LIKE '%accepted%' OR NEW.value LIKE '%failed%'
    BEGIN SELECT RAISE(FAIL, 'database or disk is full'); END`);
  expect(await outcomeOf(start())).toBe('started');
  expect(await outcomeOf(start())).toBe('chat-start-outcome-unknown');
  expect(steps.send).toHaveBeenCalledOnce();
});

test.each(['stop', 'remove', 'purge'] as const)(
  'a chat whose start is called off while it is created is taken back: %s',
  async mode => {
    const { starts, start, steps } = profile();
    const { create } = steps;
    const creating = Promise.withResolvers<void>();
    steps.create = vi.fn(() => creating.promise.then(create));
    const started = start();
    expect(starts.cancel(ID, mode)).toBe(true);
    expect(() => starts.assertActive(ID)).toThrow('chat-start-cancelled');
    creating.resolve();
    expect(await outcomeOf(started)).toBe('chat-start-cancelled');
    expect(steps.cancel).toHaveBeenCalledExactlyOnceWith(chat(ID), mode);
    expect(steps.send).not.toHaveBeenCalled();
    expect(await outcomeOf(start())).toBe('chat-start-cancelled');
  },
);

test('only a purge calls off what has started', async () => {
  const { starts, start } = profile();
  await start();
  expect(starts.cancel(ID, 'remove')).toBe(false);
  expect(await outcomeOf(start())).toBe('started');
  expect(starts.cancel(ID, 'purge')).toBe(true);
  expect(await outcomeOf(start())).toBe('chat-start-cancelled');
  expect(starts.cancel('chat_of_another_kind')).toBe(false);
});

test.each<[string, feed: readonly MessageRecord[], shown: readonly string[]]>([
  ['stands in an empty feed', [], ['Hello']],
  ['takes the place of an empty one', [question('blank', '', 20)], ['Hello']],
  ['comes before what was said later', [question('next', 'Next', 20)], ['Hello', 'Next']],
  ['is shown once', [question('engine', 'Hello', 20)], ['Hello']],
])('a first message that was taken %s', async (_, feed, shown) => {
  const { starts, start } = profile();
  await start();
  expect(starts.messages(ID, feed).map(textOf)).toEqual(shown);
});

test.each(['stop', 'remove'] as const)(
  'a message that may have been sent outlasts the stop of what came later: %s',
  async mode => {
    const { starts, start, steps } = profile();
    steps.send.mockImplementation(async () => {
      starts.cancel(ID, 'stop');
      throw new Error('agent-prompt-outcome-unknown');
    });
    expect(await outcomeOf(start())).toBe('agent-prompt-outcome-unknown');
    expect(starts.cancel(ID, mode)).toBe(false);
    expect(starts.messages(ID, [])).toEqual([request().message]);
    expect(await outcomeOf(start())).toBe('chat-start-outcome-unknown');
    expect(starts.cancel(ID, 'purge')).toBe(true);
    expect(starts.messages(ID, [])).toEqual([]);
  },
);

test('a window that was shown the first message early gets the whole feed once more', async () => {
  const { starts, start } = profile();
  await start();
  starts.messages(ID, []);
  const feed = [question('engine', 'Hello', 20)];
  starts.messages(ID, feed);
  expect(starts.needsHistoryMerge(ID)).toBe(true);
  starts.messages(ID, feed, true);
  expect(starts.needsHistoryMerge(ID)).toBe(false);
});

test('after 30 days a start is forgotten, but never what only it knows of its chat', () => {
  const { store, starts } = profile();
  const at = Date.now() - 31 * DAY_MS;
  const { message } = request();
  const ids = ['1', '2', '3', '4'].map(id => `chat_req_${id.padStart(32, '0')}`);
  const [creating = '', unknown = '', shown = '', kept = ''] = ids;
  store.putChat(chat(shown), null);
  store.putChat(chat(kept), null);
  for (const [id, receipt] of [
    [creating, { phase: 'creating', message }],
    [unknown, { phase: 'unknown', message }],
    [shown, { phase: 'accepted' }],
    [kept, { phase: 'accepted', message }],
  ] as const) {
    store.setSetting(`chatStart:${id}`, { digest: 'd', at, ...receipt });
  }
  starts.sweep();
  expect(store.settingKeys('chatStart:')).toEqual([`chatStart:${unknown}`, `chatStart:${kept}`]);
  expect(store.getSetting(`chatStart:${unknown}`, null)).toEqual({
    digest: 'd',
    phase: 'unknown',
    at,
  });
  expect(starts.messages(kept, [])).toEqual([message]);
});

/** A profile in which one chat can be started. */
function profile() {
  const { store, database } = openedStore();
  const starts = new ChatStarts(store);
  const steps = {
    create: vi.fn<ChatStartSteps['create']>(() => stored(store)),
    send: vi.fn<ChatStartSteps['send']>(async () => true),
    cancel: vi.fn<ChatStartSteps['cancel']>(),
  };
  return {
    store,
    database,
    starts,
    steps,
    start: (text?: string) => starts.start(request(text), steps),
  };
}

function stored(store: Store) {
  store.putChat(chat(ID), null);
  return chat(ID);
}

function outcomeOf(started: Promise<unknown>): Promise<string> {
  return started.then(
    () => 'started',
    error => error.message,
  );
}

function textOf(message: MessageRecord): string {
  if (message.role === 'user') return message.text;
  return message.parts.map(part => (part.type === 'text' ? part.markdown : '')).join('');
}
