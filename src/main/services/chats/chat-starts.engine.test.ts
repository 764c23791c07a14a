import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { startTestAgent } from '../../../../test/support/agent/test-agent.ts';
import { question } from '../../../../test/support/records/chat-records.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import type { MessageRecord } from '../../../domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { ChatStarts } from './chat-starts.ts';
import { ChatTitles } from './chat-titles.ts';

const ID = `chat_req_${'0a'.repeat(16)}`;
const TEXT = ' Count the files.\nThen stop. ';
const FILE = { id: 'file', name: 'notes.txt', kind: 'file', size: 5 } as const;

test('windows see the first message once in every feed, and the title after its answer', async () => {
  const router = await startStandInRouter({ script: () => [{ say: 'Three' }] });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const profile = temporaryFolder();
  const agent = await startTestAgent({ router, profile });
  onTestFinished(() => agent[Symbol.asyncDispose]());
  const { service, store } = agent;
  const starts = new ChatStarts(store);
  const titles = new ChatTitles({
    chat: id => store.getChat(id),
    messages: id => service.messages(id),
    localMessages: id => store.listMessages(id),
    complete: async () => 'number of files',
    rename: (id, title) => service.rename(id, title),
    log: expect.fail,
  });

  const shown: (readonly string[])[] = [];
  const show = (feed: readonly MessageRecord[]) => {
    const merged = starts.messages(ID, feed, true);
    shown.push(merged.flatMap(message => (message.role === 'user' ? [message.text] : [])));
  };
  service.context.events.subscribe(event => {
    if (event.type === 'chat.updated') titles.onChat(event.chat);
    else if (event.type === 'messages.reset') show(event.messages);
    else if (event.type === 'message.updated' && event.message.role === 'user') {
      if (starts.needsHistoryMerge(ID)) show(store.listMessages(ID));
    }
  });

  const path = join(profile, FILE.name);
  writeFileSync(path, 'notes');
  const message = { ...question(`start_${ID}`, TEXT, Date.now()), attachments: [FILE] };
  await starts.start(
    { requestId: ID, settings: DEFAULT_TASK_SETTINGS, message },
    {
      create: () => service.createChat(DEFAULT_TASK_SETTINGS, ID),
      send: ({ id }) => service.send(id, TEXT, [{ ...FILE, path }]),
      cancel: ({ id }) => service.remove(id),
    },
  );
  await agent.reached(ID, 'done');
  await expect.poll(() => store.getChat(ID)?.title).toBe('Number of files');
  show(await service.messages(ID));
  expect(new Set(shown.map(String))).toEqual(new Set([TEXT]));
  expect(starts.needsHistoryMerge(ID)).toBe(false);
});
