import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { ModelAnswer, ModelRequest } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { shell } from '../../../../../test/support/agent/asking-agent.ts';
import { startTestAgent, type TestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { disposableFolder } from '../../../../../test/support/disposable-folder.ts';
import { killAll, processesWith } from '../../../../../test/support/processes.ts';
import type { ToolPart } from '../../../../domain/chats/message-parts.ts';
import { engineHome } from '../../opencode/engine-home.ts';
import { interruptedSends, type SendWait, WAITS } from './fixtures/interrupted-sends.ts';

const SUBTASK = { description: 'Look', prompt: 'Look around', subagent_type: 'general' };

/** One engine works for all tests: each of them has chats, and words, of its own. */
const resources = new AsyncDisposableStack();
const asked: string[][] = [];
let agent: TestAgent;
let sends: ReturnType<typeof interruptedSends>;
let killEngine: () => void;

beforeAll(async () => {
  sends = interruptedSends();
  const router = resources.use(await startStandInRouter({ script: answerTo }));
  const { path: profile } = resources.use(disposableFolder());
  agent = resources.use(await startTestAgent({ router, profile }));
  const mark = `XDG_DATA_HOME=${engineHome(profile).dataHome}`;
  killEngine = () => killAll(processesWith(mark));
});

afterAll(async () => {
  await resources.disposeAsync();
  vi.restoreAllMocks();
});

test('a message that is stopped at any point is never answered, and the next one is', async () => {
  const { service } = agent;
  await inOneChatEach(WAITS, async (wait, id) => {
    sends.interrupt(id, wait, () => service.stop(id));
    await service.send(id, `stopped ${wait}`);
    expect(service.context.chat(id)?.status).toBe('stopped');
    await service.send(id, `next ${wait}`);
    const feed = await agent.reached(id, 'done', 'error', 'stopped');
    expect(feed.slice(-2)).toMatchObject([{ text: `next ${wait}` }, { status: 'done' }]);
    expect(timesTold(`next ${wait}`)).toBe(1);
    const answers = feed.map(message => message.role === 'assistant' && message.status);
    expect(answers.filter(status => status === 'done')).toHaveLength(1);
  });
});

test('messages that are sent at any point of a send each arrive once, in their order', async () => {
  const { service } = agent;
  await inOneChatEach(WAITS, async (wait, id) => {
    const sent = [`one ${wait}`, `two ${wait}`] as const;
    const second = Promise.withResolvers<unknown>();
    sends.interrupt(id, wait, () => second.resolve(service.send(id, sent[1])));
    await service.send(id, sent[0]);
    expect(agent.store.listMessages(id)[0]).toMatchObject({ text: sent[0] });
    await second.promise;
    // The first turn may end before the engine takes up the second.
    await expect.poll(() => timesTold(sent[1])).toBeGreaterThan(0);
    await expect.poll(() => service.context.chat(id)?.status).toBe('done');
    const feed = await service.messages(id);
    const texts = feed.flatMap(message => (message.role === 'user' ? message.text : []));
    expect(texts).toEqual(sent);
    expect(sent.map(timesTold)).toEqual([1, 1]);
  });
});

test('a message whose fate is unknown is not lost, and one that was refused is not sent', async () => {
  const { service } = agent;
  const { id } = agent.newChat();
  sends.answerPrompt({ chatId: id, status: 503, arrives: true });
  await expect(service.send(id, 'doubtful')).rejects.toThrow('agent-prompt-outcome-unknown');
  expect(await agent.reached(id, 'done')).toMatchObject([{ text: 'doubtful' }, { status: 'done' }]);
  sends.answerPrompt({ chatId: id, status: 400, arrives: false });
  await expect(service.send(id, 'refused')).rejects.toThrow('prompt failed: {"name":"Busy"}');
  expect(service.context.chat(id)?.status).toBe('error');
  expect(['doubtful', 'refused'].map(timesTold)).toEqual([1, 0]);
});

test.each([
  ['is written once the user has allowed it', 'once', true],
  ['is never written when the user refuses it', 'reject', false],
] as const)('a file %s', async (_, decision, isWritten) => {
  const { service, store, events } = agent;
  const { id } = agent.newChat({ approvals: 'always' });
  const note = join(service.context.workFolder(id), 'note.md');
  await service.send(id, 'Write a note');
  await agent.reached(id, 'awaiting');
  const card = store
    .listMessages(id)
    .flatMap(message => (message.role === 'assistant' ? message.parts : []))
    .find(part => part.type === 'permission');
  expect(card).toMatchObject({ decision: null });
  expect(existsSync(note)).toBe(false);
  await service.answerPermission(id, card?.id ?? '', decision, '');
  await agent.reached(id, 'done', 'error', 'stopped');
  const statuses = events.flatMap(event =>
    event.type === 'chat.updated' && event.chat.id === id ? event.chat.status : [],
  );
  expect(statuses.filter((status, index) => status !== statuses[index - 1])).toEqual([
    ...['idle', 'running', 'awaiting', 'running', 'done'],
  ]);
  expect(existsSync(note)).toBe(isWritten);
});

test('a subagent is stopped alone, and a step of the agent with its whole turn', async () => {
  const { service } = agent;
  const { id } = agent.newChat({ approvals: 'auto' });
  await service.send(id, 'Delegate');
  await expect.poll(() => service.subagents(id)).toMatchObject([{ status: 'running' }]);
  await service.stopActivity(id, service.subagents(id)[0]?.id ?? '');
  await expect.poll(() => service.subagents(id)).toMatchObject([{ status: 'stopped' }]);
  const shellStep = () =>
    agent.store
      .listMessages(id)
      .flatMap(message => (message.role === 'assistant' ? message.parts : []))
      .find((part): part is ToolPart => part.type === 'tool' && part.kind === 'shell');
  await expect.poll(() => shellStep()?.status).toBe('running');
  expect(service.context.chat(id)?.status).toBe('running');
  await service.stopActivity(id, shellStep()?.id ?? '');
  expect(service.context.chat(id)?.status).toBe('stopped');
  await expect.poll(() => shellStep()?.status).toBe('error');
});

test('an engine that dies at any point of a send fails the chat, which then goes on', async () => {
  const { service } = agent;
  const waits = WAITS.slice(WAITS.indexOf('with its session'));
  const dead = Promise.withResolvers<void>();
  let waiting = 0;
  await inOneChatEach(waits, async (wait, id) => {
    await service.send(id, `earlier ${wait}`);
    await agent.reached(id, 'done');
    sends.interrupt(id, wait, async () => {
      waiting += 1;
      if (waiting === waits.length) {
        killEngine();
        await expect.poll(() => service.context.env).toBeNull();
        dead.resolve();
      }
      await dead.promise;
    });
    // The engine may have taken the message just before.
    await service.send(id, `lost ${wait}`).catch(() => {});
    expect(service.context.chat(id)?.status).toBe('error');
    await service.send(id, `later ${wait}`);
    const feed = await agent.reached(id, 'done', 'error', 'stopped');
    expect(feed.at(-1)).toMatchObject({ status: 'done' });
    expect([`earlier ${wait}`, `later ${wait}`].map(timesTold)).toEqual([1, 1]);
    expect(timesTold(`lost ${wait}`)).toBeLessThanOrEqual(1);
  });
});

/** All at once; a failure tells which of them it was. */
async function inOneChatEach(
  waits: readonly SendWait[],
  work: (wait: SendWait, chatId: string) => Promise<void>,
): Promise<void> {
  const chats = waits.map(async wait => {
    await work(wait, agent.newChat().id).catch(cause => {
      throw new Error(`${wait}: ${cause.message}`, { cause });
    });
  });
  await Promise.all(chats);
}

function answerTo({ tools, messages }: ModelRequest): ModelAnswer {
  if (tools.length === 0) return [{ say: 'Title' }];
  const texts = messages.filter(({ role }) => role === 'user').map(({ text }) => text);
  asked.push(texts);
  const isAnswered = messages.some(({ role }) => role === 'tool');
  if (texts.includes('Write a note') && !isAnswered)
    return [{ call: 'write', with: { filePath: 'note.md', content: 'The note' } }];
  if (texts.includes(SUBTASK.prompt)) return [{ pause: 60_000 }];
  if (!texts.includes('Delegate')) return [{ pause: 300 }, { say: 'Done' }];
  return [isAnswered ? shell('sleep 60') : { call: 'task', with: SUBTASK }];
}

/** How often the model saw the message at once. */
function timesTold(text: string): number {
  return Math.max(0, ...asked.map(texts => texts.filter(each => each.includes(text)).length));
}
