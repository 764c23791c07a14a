import { expect, test } from 'vitest';
import type {
  AssistantMessage,
  ChatRecord,
  MessageRecord,
} from '../src/domain/chats/chat-records.ts';
import type { MessageQueue } from '../src/domain/chats/message-queue.ts';
import type { DecisionsSnapshot } from '../src/domain/decisions/decisions.ts';
import { portErrorCode } from '../src/domain/ports/port-errors.ts';
import { DEFAULT_TASK_SETTINGS } from '../src/domain/tasks/task-settings.ts';
import { agentProfile } from './support/agent/agent-profile.ts';
import type { App } from './support/application/app.ts';
import type { SlowEngine } from './support/application/slow-engine.ts';
import { talkingApp } from './support/application/talking-app.ts';
import { workingApp } from './support/application/working-app.ts';

const ID = `chat_req_${'0a'.repeat(16)}`;

test('a chat that is asked for twice is started once', async () => {
  const { start, asked, engineHolds } = await talkingApp();
  const app = await start();
  const chats = await Promise.all([startChat(app), startChat(app)]);
  expect(chats.map(({ id }) => id)).toEqual([ID, ID]);
  await expect.poll(() => statusOf(app)).toBe('done');
  await expect.poll(() => startChat(app)).toMatchObject({ id: ID, title: 'Title' });
  expect(asked).toEqual(['Hello']);
  expect(await saidIn(app)).toEqual(['Hello', 'Done']);
  expect(engineHolds()).toEqual({ sessions: 1, requests: 1 });
});

test.each([
  { end: 'kill', ended: 'sending' },
  { end: 'stop', ended: 'unknown' },
] as const)(
  'a first message that was on its way at the $end of the application stays, and goes again only by hand',
  async ({ end, ended }) => {
    const { start, profile, asked, engineHolds } = await talkingApp();
    const first = await start();
    startChat(first).catch(() => {});
    const phase = () =>
      profile(`SELECT value ->> '$.phase' FROM settings WHERE key = 'chatStart:${ID}'`);
    await expect.poll(phase, { interval: 5 }).toBe('sending');
    await first[end]();
    expect(phase()).toBe(ended);

    const app = await start();
    expect(await startChat(app).catch(portErrorCode)).toBe('chat-start-outcome-unknown');
    await expect.poll(() => statusOf(app)).toBe('error');
    expect(await saidIn(app)).toEqual(['Hello']);
    expect(engineHolds().requests).toBeLessThanOrEqual(1);

    const [message] = await feedOf(app);
    await app.call('agent.resend', ID, message?.id);
    await expect.poll(() => statusOf(app)).toBe('done');
    expect((await saidIn(app)).slice(-2)).toEqual(['Hello', 'Done']);
    expect(asked).toEqual(['Hello']);
  },
);

test.each(['kill', 'stop'] as const)(
  'a message that was on its way at the %s of the application waits in the queue',
  async end => {
    const { start, profile, asked } = await talkingApp();
    const onTheirWay = () =>
      profile(`SELECT count(*) FROM settings WHERE key LIKE 'messageOnItsWay:%'`);
    const before = await start();
    await startChat(before);
    await expect.poll(() => statusOf(before)).toBe('done');
    await before.stop();

    const ended = await start();
    ended.call('agent.send', ID, 'And now?', []).catch(() => {});
    await expect.poll(onTheirWay, { interval: 5 }).toBe('1');
    await ended[end]();

    const app = await start();
    const queues = async () => (await app.call('agent.queues')) as Record<string, MessageQueue>;
    const [message] = (await queues())[ID]?.items ?? [];
    expect(message).toMatchObject({ text: 'And now?' });
    await app.call('agent.sendQueuedNow', ID, message?.id);
    await expect.poll(() => asked).toEqual(['Hello', 'And now?']);
    await expect.poll(queues).toEqual({});
    expect(onTheirWay()).toBe('0');
  },
);

test.each([
  { method: 'send', stores: true, acknowledges: false, again: 'sendQueuedNow' },
  { method: 'enqueue', stores: true, acknowledges: false, again: 'resumeQueue' },
  { method: 'send', stores: true, acknowledges: true, again: 'sendQueuedNow' },
  { method: 'enqueue', stores: false, acknowledges: true, again: 'sendQueuedNow' },
])('a message is there once after a kill at a slow engine: %j', async slow => {
  const { method, stores, acknowledges, again } = slow;
  const { start, profile, asked, engineHolds } = await talkingApp();
  const words = 'And now?';
  const killed = await start(withSlowEngine({ words, stores, acknowledges }));
  await startChat(killed);
  await expect.poll(() => statusOf(killed)).toBe('done');
  const sent = killed.call(`agent.${method}`, ID, words, []);
  if (acknowledges) {
    await sent;
    const queued = `SELECT count(*) FROM settings WHERE key LIKE 'messageQueue:%'`;
    await expect.poll(() => profile(queued)).toBe('0');
  } else sent.catch(() => {});
  await expect.poll(() => asked).toHaveLength(stores ? 2 : 1);
  await killed.kill();

  const app = await start();
  const waiting = (await queueOf(app))?.items;
  expect(waiting).toMatchObject([{ text: words }]);
  if (again === 'resumeQueue') await app.call('agent.resumeQueue', ID);
  else await app.call('agent.sendQueuedNow', ID, waiting?.[0]?.id);
  expect(await queueOf(app)).toBeUndefined();
  await expect.poll(() => statusOf(app)).not.toBe('running');
  expect((await saidIn(app)).filter(said => said === words)).toEqual([words]);
  expect(engineHolds().requests).toBe(2);
  expect(profile(`SELECT count(*) FROM settings WHERE key LIKE 'messageOnItsWay:%'`)).toBe('0');
});

test.each([
  ['stop', 'stopped'],
  ['purge', undefined],
])('a start that the user calls off sends nothing: %s', async (how, status) => {
  const { start, engineHolds } = await talkingApp();
  const app = await start();
  const started = startChat(app).catch(portErrorCode);
  await expect.poll(() => statusOf(app), { interval: 5 }).toBe('running');
  await app.call(`agent.${how}`, ID);
  expect(await started).toBe('chat-start-cancelled');
  expect(await statusOf(app)).toBe(status);
  if (status) expect(await saidIn(app)).toEqual([]);
  expect(engineHolds()).toEqual({ sessions: 0, requests: 0 });
});

test('what was written ahead outlives the application, and then waits for the user', async () => {
  const { start, asked, profile } = await talkingApp([{ pause: 60_000 }]);
  const killed = await start();
  await startChat(killed);
  const note = `[new File(['Keep this'], 'note.txt')]`;
  const files = await killed.evaluate(`tarn.ports.sandbox.attachFiles(${note})`);
  await killed.call('agent.enqueue', ID, 'one', files);
  for (const text of ['two', 'three']) await killed.call('agent.enqueue', ID, text, []);
  await expect.poll(() => asked).toEqual(['Hello']);
  await killed.kill();
  const rows = `SELECT count(*), value ->> '$.items[2].text' FROM settings WHERE key LIKE 'messageQueue%'`;
  expect(profile(rows)).toBe('1|three');

  const app = await start();
  await expect.poll(() => statusOf(app)).toBe('error');
  expect(await queueOf(app)).toMatchObject({
    paused: 'restart',
    items: [
      { text: 'one', attachments: [{ name: 'note.txt' }] },
      { text: 'two' },
      { text: 'three' },
    ],
  });
  expect(asked).toEqual(['Hello']);
  await app.call('agent.resumeQueue', ID);
  await expect.poll(() => asked).toEqual(['Hello', 'one', 'two', 'three']);
  await expect.poll(() => statusOf(app)).toBe('done');
  expect((await saidIn(app)).slice(-6)).toEqual(['one', 'Done', 'two', 'Done', 'three', 'Done']);
  const sent = (await feedOf(app)).find(
    message => message.role === 'user' && message.text === 'one',
  );
  expect(sent).toMatchObject({ attachments: [{ name: 'note.txt', size: 9 }] });
  expect(await queueOf(app)).toBeUndefined();
});

test('a question that waits for the user can be handed to an agent, who answers it once', async () => {
  const options = ['Old', 'New'].map(label => ({ label, description: '' }));
  const questions = [{ header: 'Files', question: 'Which one stays?', options }];
  const replies: string[] = [];
  const { start } = await workingApp(({ tools, messages }) => {
    const last = messages.at(-1);
    if (messages.some(({ text }) => text.includes('Which one stays?')) && tools.length === 0) {
      return [{ say: '{"answers": [["New"]], "confidence": 0.9, "reason": "It is newer"}' }];
    }
    if (tools.length === 0) return [{ say: 'Title' }];
    if (last?.role !== 'tool') return [{ call: 'question', with: { questions } }];
    replies.push(last.text);
    return [{ say: 'Done' }];
  });
  const app = await start();
  await app.call('settings.save', { agents: [agentProfile('lead', 'Lead')] }, {});
  await startChat(app);
  const decisions = async () => (await app.call('decisions.snapshot')) as DecisionsSnapshot;
  await expect.poll(async () => (await decisions()).open).toHaveLength(1);
  const [open] = (await decisions()).open;
  expect(open).toMatchObject({ kind: 'question', chatId: ID, chatTitle: 'Hello' });

  await app.call('decisions.delegate', open?.id, 'lead');
  await expect.poll(() => statusOf(app)).toBe('done');
  expect(replies).toEqual([expect.stringContaining('New')]);
  expect(await decisions()).toMatchObject({
    open: [],
    records: [{ chatId: ID, answer: ['New'], by: { agentId: 'lead' }, reason: 'It is newer' }],
  });
});

test('an agent hears how the task went that it proposed', async () => {
  const heard: string[] = [];
  const { start } = await workingApp(({ tools, messages }) => {
    const proposal = tools.find(({ name }) => name.endsWith('propose_task'));
    const said = messages.filter(({ role }) => role === 'user').map(({ text }) => text);
    if (!proposal) return [{ say: 'Title' }];
    heard.splice(0, heard.length, ...said);
    if (messages.at(-1)?.text !== 'Hello') return [{ say: 'Done' }];
    return [{ call: proposal.name, with: { title: 'Photos', brief: 'Sort the photos' } }];
  });
  const app = await start();
  await startChat(app);
  await expect.poll(() => statusOf(app)).toBe('done');
  const proposal = (await feedOf(app))
    .flatMap(message => (message.role === 'assistant' ? message.parts : []))
    .find(part => part.type === 'proposal');
  const startProposal = () => app.call('agent.startProposal', ID, proposal?.id);
  const chats = (await Promise.all([startProposal(), startProposal()])) as readonly ChatRecord[];
  const [id, again] = chats.map(chat => chat.id);
  expect(again).toBe(id);
  await expect.poll(() => statusOf(app, id)).toBe('done');

  await app.call('agent.send', ID, 'How did it go?', []);
  await expect.poll(() => heard).toContain('How did it go?');
  expect(heard.join()).toContain('Задача «Photos», которую ты предложил, закончила ход');
});

async function startChat(app: App): Promise<ChatRecord> {
  await app.call('sandbox.confirmHostAccess', `create:${ID}`);
  return (await app.call('agent.startChat', DEFAULT_TASK_SETTINGS, 'Hello', [], ID)) as ChatRecord;
}

async function statusOf(app: App, chatId = ID): Promise<ChatRecord['status'] | undefined> {
  const chats = (await app.call('agent.listChats')) as readonly ChatRecord[];
  return chats.find(({ id }) => id === chatId)?.status;
}

async function queueOf(app: App): Promise<MessageQueue | undefined> {
  return ((await app.call('agent.queues')) as Record<string, MessageQueue>)[ID];
}

function withSlowEngine(slow: SlowEngine) {
  const NODE_OPTIONS = `--import=${new URL('./support/application/slow-engine.ts', import.meta.url)}`;
  return { env: { NODE_OPTIONS, TARN_VERDAL_TEST_SLOW_ENGINE: JSON.stringify(slow) } };
}

async function saidIn(app: App): Promise<readonly string[]> {
  const feed = await feedOf(app);
  return feed.flatMap(message => (message.role === 'user' ? message.text : textsOf(message)));
}

async function feedOf(app: App): Promise<readonly MessageRecord[]> {
  return (await app.call('agent.messages', ID)) as readonly MessageRecord[];
}

function textsOf({ parts }: AssistantMessage): readonly string[] {
  return parts.flatMap(part => (part.type === 'text' ? part.markdown : []));
}
