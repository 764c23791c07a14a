import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestAgent, type TestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { answer, question } from '../../../../../test/support/records/chat-records.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../../domain/tasks/task-settings.ts';

const REQUEST = `chat_req_${'0a'.repeat(16)}`;
const TASK = DEFAULT_TASK_SETTINGS;

test('the same request to start a chat finds the chat that it made', async () => {
  const { service, events } = await agentOnProfile();
  const chat = service.createChat(TASK, REQUEST);
  expect(chat).toMatchObject({
    id: REQUEST,
    status: 'idle',
    titleLabel: { kind: 'untitled' },
    settings: { modelId: 'openai/stand-in-large' },
  });
  const told = events.length;
  expect(service.createChat(TASK, REQUEST)).toEqual(chat);
  expect(events).toHaveLength(told);
  expect(() => service.createChat({ ...TASK, approvals: 'always' }, REQUEST)).toThrow(
    'create-request-conflict',
  );
  const onServer = {
    ...TASK,
    executionTarget: { kind: 'remote', connectionId: 'c', directory: '/w' },
  } as const;
  expect(() => service.createChat(onServer)).toThrow('remote-adapter-required');
});

test('a copy has the settings, a fork the conversation too', async () => {
  const { service, store, newChat } = await agentOnProfile();
  const source = newChat({ folders: [{ path: '/docs', mode: 'rw' }] });
  await service.rename(source.id, 'Letters');
  const usage = { inputTokens: 5, outputTokens: 5, cost: 1, pending: false };
  const running = { ...answer('a2', 'half'), usage, status: 'running' } as const;
  store.replaceMessages(source.id, [
    question('q1', 'one'),
    answer('a1', ''),
    question('q2', 'two'),
  ]);
  store.putMessage(source.id, running);
  store.putMessage(source.id, question('q3', 'taken back'));
  store.putChat(
    { ...source, title: 'Letters', titleLabel: null, revertedFrom: 'q3' },
    'session of the source',
  );

  const copy = service.duplicate(source.id);
  expect(copy).toMatchObject({ title: 'Letters (копия)', settings: source.settings });
  expect(await service.messages(copy.id)).toEqual([]);

  const whole = service.fork(source.id, null);
  expect(whole).toMatchObject({
    title: 'Letters (форк)',
    folder: '/docs',
    forkSource: source.id,
    forkOf: { sessionId: 'session of the source', beforeMessageId: 'q3', chatId: source.id },
  });
  const nothing = { inputTokens: 0, outputTokens: 0, cost: 0, pending: false };
  expect(await service.messages(whole.id)).toMatchObject([
    { id: 'q1' },
    { id: 'a1' },
    { id: 'q2' },
    { id: 'a2', status: 'stopped', usage: nothing },
  ]);

  const half = service.fork(source.id, 'a1');
  expect(half.forkOf?.beforeMessageId).toBe('q2');
  expect(() => service.fork(source.id, 'q3')).toThrow('unknown message');

  // Neither fork has worked yet: what its agent has to know is still with the first source.
  expect(service.fork(half.id, null).forkOf).toEqual(half.forkOf);
  expect(service.fork(whole.id, 'a1').forkOf).toEqual(half.forkOf);
  expect(service.fork(copy.id, null).forkOf).toBeNull();
});

async function agentOnProfile(): Promise<TestAgent> {
  const router = await startStandInRouter();
  onTestFinished(() => router[Symbol.asyncDispose]());
  const agent = await startTestAgent({ router, profile: temporaryFolder() });
  onTestFinished(() => agent[Symbol.asyncDispose]());
  return agent;
}
