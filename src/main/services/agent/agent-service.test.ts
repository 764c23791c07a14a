import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import {
  type ModelRequest,
  type ModelScript,
  playerOf,
  taskScript,
} from '../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { startTestAgent } from '../../../../test/support/agent/test-agent.ts';
import { answer, chat, question } from '../../../../test/support/records/chat-records.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { Store } from '../store/store.ts';

test('a chat works, is forked, archived and purged', async () => {
  const { agent, asked } = await agentAnswering(
    taskScript([
      [{ say: 'Hello there' }],
      [{ call: 'write', with: { filePath: 'note.md', content: 'the note' } }],
      [{ say: 'Written' }],
      [{ say: 'I remember' }],
    ]),
  );
  const { service } = agent;
  const { id } = agent.newChat();
  await service.send(id, 'Say hello');
  expect(await agent.reached(id, 'done', 'error')).toMatchObject([
    { role: 'user', text: 'Say hello' },
    { role: 'assistant', status: 'done', parts: [{ type: 'text', markdown: 'Hello there' }] },
  ]);
  expect(service.context.chat(id)?.title).toBe('Say hello');

  await service.send(id, 'Write a note');
  await agent.reached(id, 'done', 'error');
  const note = (chatId: string) => join(service.context.workFolder(chatId), 'note.md');
  expect(readFileSync(note(id), 'utf8')).toBe('the note');

  const fork = service.fork(id, null);
  await service.send(fork.id, 'What did I ask?');
  const feed = await agent.reached(fork.id, 'done', 'error');
  expect(feed.map(({ role }) => role)).toEqual(Array(3).fill(['user', 'assistant']).flat());
  expect(wordsOf(asked.at(-1))).toEqual(['Say hello', 'Write a note', 'What did I ask?']);
  expect(readFileSync(note(fork.id), 'utf8')).toBe('the note');

  await service.archive(fork.id, true);
  expect(service.context.chat(fork.id)).toMatchObject({ archivedAt: expect.any(Number) });
  const { env } = service.context;
  const sessionID = agent.store.sessionIdOf(id) ?? '';
  expect((await env?.runtime.client.session.get({ sessionID }))?.data?.id).toBe(sessionID);
  await service.purge(id);
  expect((await env?.runtime.client.session.get({ sessionID }))?.response?.status).toBe(404);
  expect(service.context.chat(id)).toBeNull();
  expect(existsSync(service.context.workFolder(id))).toBe(false);
  expect(agent.events.at(-1)).toEqual({ type: 'chat.removed', chatId: id });
});

test('two chats work at once, and one is removed', async () => {
  const { agent } = await agentAnswering(({ messages }) => [
    { say: 'Working' },
    { pause: messages.some(({ text }) => text.includes('long')) ? 60_000 : 1000 },
    { say: ' done' },
  ]);
  const { service } = agent;
  const [long, short] = [agent.newChat(), agent.newChat()];
  service.pin(long.id, true);
  await Promise.all([service.send(long.id, 'A long task'), service.send(short.id, 'A short one')]);
  expect(service.busy()).toBe(true);
  const { updatedAt } = service.context.chat(long.id) ?? long;
  await service.remove(long.id);
  expect(service.context.chat(long.id)).toMatchObject({
    status: 'stopped',
    pinned: false,
    updatedAt,
  });
  expect(await agent.reached(short.id, 'done', 'error')).toMatchObject([
    { text: 'A short one' },
    { status: 'done', parts: [{ markdown: 'Working done' }] },
  ]);
  expect(service.busy()).toBe(false);
  service.restore(long.id);
  expect((await service.messages(long.id)).at(-1)).toMatchObject({ status: 'stopped' });
});

test('a stop also means what still waits to be sent', async () => {
  const { agent } = await agentAnswering([]);
  const { service } = agent;
  const { id } = agent.newChat();
  const sends = [service.send(id, 'one'), service.send(id, 'two')];
  await service.stop(id);
  await Promise.all(sends);
  expect(service.context.env).toBeNull();
  expect(service.busy()).toBe(false);
  expect(await service.messages(id)).toEqual([]);
});

test('a chat that is stopped at once goes on with the next message', async () => {
  const { agent } = await agentAnswering(() => [{ say: 'Here I am' }]);
  const { service } = agent;
  const chats = [0, 50, 200].map(async delay => {
    const { id } = agent.newChat();
    await service.send(id, 'Go');
    await wait(delay);
    await service.stop(id);
    await service.send(id, 'Go on');
    return (await agent.reached(id, 'done', 'error')).at(-1);
  });
  const answered = { status: 'done', parts: [{ markdown: 'Here I am' }] };
  expect(await Promise.all(chats)).toMatchObject([answered, answered, answered]);
});

test('an idle agent hears of the application', async () => {
  const refused = Promise.withResolvers<void>();
  const { agent, asked } = await agentAnswering(async () => {
    await refused.promise;
    return [{ say: 'Hello' }];
  });
  const { service } = agent;
  const { id } = agent.newChat();
  expect(await service.appNotice(id, 'too early')).toBe(false);
  await service.send(id, 'Hi');
  expect(await service.appNotice(id, 'too busy')).toBe(false);
  refused.resolve();
  await agent.reached(id, 'done', 'error');
  expect(await service.appNotice(id, 'The call has ended')).toBe(true);
  await service.send(id, 'What is new?');
  const feed = await agent.reached(id, 'done', 'error');
  expect(feed).toHaveLength(4);
  expect(JSON.stringify(feed)).not.toContain('The call has ended');
  expect(wordsOf(asked.at(-1))).toContain(
    '[Tarn: app event, not from the user] The call has ended',
  );
});

test('a conversation is summed up, and its chat purged without an engine', async () => {
  const { agent, asked } = await agentAnswering(({ tools, messages }) => {
    const isSummary = tools.length === 0 && messages.some(({ text }) => text.includes('ummar'));
    return [{ say: isSummary ? 'They spoke of cats' : 'Certainly' }];
  });
  const { service, store } = agent;
  const { id } = agent.newChat();
  await expect(service.compact(id)).rejects.toThrow('the chat has no session yet');
  await service.send(id, 'Tell me of cats');
  await agent.reached(id, 'done', 'error');
  await service.compact(id);
  const [request, ...rest] = await agent.reached(id, 'done', 'error');
  expect(rest).toMatchObject([
    { role: 'assistant', status: 'done' },
    { role: 'user', text: '', compaction: 'manual' },
    { summary: true, parts: [{ markdown: 'They spoke of cats' }] },
  ]);
  await service.resend(id, request?.id ?? '');
  await agent.reached(id, 'done', 'error');
  const lastWords = asked.at(-1)?.messages.slice(-2);
  expect(lastWords).toMatchObject([{ text: 'They spoke of cats' }, { text: 'Tell me of cats' }]);

  await service.resetEnvironment();
  await service.purge(id);
  const left = () => store.getSetting('pendingSessionDeletes', []);
  expect(left()).toHaveLength(1);
  await service.send(agent.newChat().id, 'Hi');
  await expect.poll(left).toEqual([]);
});

test('a message is answered after a summary that was stopped', async () => {
  const { agent } = await agentAnswering(({ tools }) =>
    tools.length > 0 ? [{ say: 'Certainly' }] : [{ say: 'They spoke' }, { pause: 60_000 }],
  );
  const { service, store } = agent;
  const { id } = agent.newChat();
  await service.send(id, 'Tell me of cats');
  await agent.reached(id, 'done', 'error');
  const compacting = service.compact(id);
  await expect.poll(() => JSON.stringify(store.listMessages(id))).toContain('They spoke');
  await service.stop(id);
  await compacting;
  await service.send(id, 'And of dogs');
  expect(await agent.reached(id, 'done', 'error')).toMatchObject([
    { text: 'Tell me of cats' },
    { parts: [{ markdown: 'Certainly' }] },
    { text: 'And of dogs' },
    { status: 'done', parts: [{ markdown: 'Certainly' }] },
  ]);
});

test('what was at work when the application ended works no more', async () => {
  const profile = temporaryFolder();
  const running = { ...answer('a', 'half'), status: 'running' } as const;
  const store = new Store(profile);
  for (const status of ['running', 'stopped', 'done'] as const) {
    store.putChat(chat(status, { status, updatedAt: 5 }), null);
    store.replaceMessages(status, [
      question('q', 'text'),
      status === 'done' ? answer('a', 'whole') : running,
    ]);
  }
  const subagent = { id: 's', title: '', agent: '', startedAt: 0, endedAt: null, messages: [] };
  store.putSubagent('done', { ...subagent, status: 'running' });
  store.close();
  const { agent } = await agentAnswering([], profile);
  const found = (id: string) => [
    agent.service.context.chat(id)?.status,
    agent.store.listMessages(id).map(message => message.role === 'assistant' && message.status)[1],
  ];
  expect(found('running')).toEqual(['error', 'error']);
  expect(found('stopped')).toEqual(['error', 'error']);
  expect(found('done')).toEqual(['done', 'done']);
  expect(agent.service.subagents('done')).toMatchObject([{ status: 'stopped' }]);
});

/** The agent with its model, and what the model was asked for the tasks. */
async function agentAnswering(script: ModelScript, profile = temporaryFolder()) {
  const asked: ModelRequest[] = [];
  const play = playerOf(script);
  const router = await startStandInRouter({
    script(request) {
      if (request.tools.length > 0) asked.push(request);
      return play(request);
    },
  });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const agent = await startTestAgent({ router, profile });
  onTestFinished(() => agent[Symbol.asyncDispose]());
  return { agent, asked };
}

function wordsOf(request: ModelRequest | undefined): readonly string[] {
  return (request?.messages ?? []).filter(({ role }) => role === 'user').map(({ text }) => text);
}
