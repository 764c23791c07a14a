import { expect, test, vi } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { answer, chat, question } from '../../../../test/support/records/chat-records.ts';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import type { ChatRecord, ChatStatus } from '../../../domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { RouterClient } from '../router/router-client.ts';
import { ChatTitles, type ChatTitlesOptions } from './chat-titles.ts';
import { titleCompletion } from './title-completion.ts';

const TASK = 'Count the files.';

test('a chat is named once, after the first turn that ends well', async () => {
  const { pass, say, title, complete } = namedChat();
  await pass('running');
  say(question('1', TASK));
  await pass('error');
  expect(title()).toBe(TASK);
  await pass('running');
  say(question('2', 'Again'), answer('3', 'There are 3'));
  await pass('done');
  expect(title()).toBe('Number of files');
  await pass('running');
  await pass('done');
  expect(complete).toHaveBeenCalledOnce();
});

test.each<[string, Partial<ChatRecord>, title: string]>([
  ['renamed', { title: 'Mine', titleLabel: null }, 'Mine'],
  ['renamed to what it was called', { titleLabel: null }, TASK],
  ['deleted', { deletedAt: 1 }, TASK],
])('a chat that was %s while the model thinks keeps its title', async (_, change, kept) => {
  const { pass, say, title, complete, update } = namedChat();
  await pass('running');
  say(question('1', TASK), answer('2', 'There are 3'));
  complete.mockImplementation(async () => {
    update(change);
    return 'Number of files';
  });
  await pass('done');
  expect(complete).toHaveBeenCalledOnce();
  expect(title()).toBe(kept);
});

test('a chat that was answered before, or runs elsewhere, is not named', async () => {
  const earlier = namedChat();
  earlier.say(question('1', TASK), answer('2', 'There are 3'));
  await earlier.pass('running');
  await earlier.pass('done');
  expect(earlier.complete).not.toHaveBeenCalled();

  const elsewhere = namedChat({ localMessages: () => null });
  elsewhere.say(question('1', TASK), answer('2', 'There are 3'));
  await elsewhere.pass('running');
  await elsewhere.pass('done');
  expect(elsewhere.complete).not.toHaveBeenCalled();
  elsewhere.titles.watch('chat');
  await elsewhere.pass('done');
  expect(elsewhere.title()).toBe('Number of files');
});

test("the chat's own model is asked, and thinks as little as it can", async () => {
  const asked: unknown[] = [];
  await using router = await startStandInRouter({
    script({ model, effort, messages }) {
      asked.push({ model, effort, texts: messages.map(({ text }) => text) });
      return [{ say: 'Files' }];
    },
  });
  const client = new RouterClient({ baseUrl: router.url });
  let key: string | undefined = router.issueKey().key;
  const models = await client.models(key);
  const model = models.find(({ reasoningEfforts }) => reasoningEfforts.length > 1);
  const complete = titleCompletion({ key: () => key, client: () => client }, () => models);
  const settings = { ...DEFAULT_TASK_SETTINGS, modelId: model?.id ?? '' };
  expect(await complete(chat('chat', { settings }), 'system', 'user')).toBe('Files');
  expect(asked).toEqual([{ model: model?.id, effort: 'low', texts: ['system', 'user'] }]);

  key = undefined;
  const { pass, say, log } = namedChat({ complete });
  await pass('running');
  say(question('1', TASK), answer('2', 'There are 3'));
  await pass('done');
  expect(log).toHaveBeenCalledExactlyOnceWith('chat title of chat: signed out');
});

/** A chat that still has the title of its first request; the model has a better one. */
function namedChat(changes: Partial<ChatTitlesOptions> = {}) {
  const { store } = openedStore();
  const current = () => store.getChat('chat') ?? chat('chat', { title: TASK });
  const update = (change: Partial<ChatRecord>) => store.putChat({ ...current(), ...change }, null);
  update({});
  const complete = vi.fn(async () => 'Number of files');
  const log = vi.fn();
  const titles = new ChatTitles({
    chat: id => store.getChat(id),
    messages: async id => store.listMessages(id),
    localMessages: id => store.listMessages(id),
    complete,
    rename: (_, title) => update({ title, titleLabel: null }),
    log,
    ...changes,
  });
  return {
    titles,
    complete,
    log,
    update,
    title: () => current().title,
    say(...messages: Parameters<typeof store.putMessage>[1][]) {
      for (const message of messages) store.putMessage('chat', message);
    },
    async pass(status: ChatStatus) {
      update({ status });
      titles.onChat(current());
      await new Promise(setImmediate);
    },
  };
}
