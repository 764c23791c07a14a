import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { STAND_IN_MODELS } from '../../../../stand-ins/router/models.ts';
import { type ModelScript, taskScript } from '../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { PATIENCE_MS } from '../../../../test/support/patience.ts';
import { startTestServer } from '../../../../test/support/servers/stand-in-server.ts';
import { trust } from '../../../../test/support/servers/trust.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import type { ChatRecord, MessageRecord } from '../../../domain/chats/chat-records.ts';
import type { MessagePart } from '../../../domain/chats/message-parts.ts';
import type { MessageQueue } from '../../../domain/chats/message-queue.ts';
import type { StreamEvent } from '../../../domain/ports/port-events.ts';
import type { RemoteConnectionInfo } from '../../../domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type { TerminalEvent, TerminalTab } from '../../../domain/terminals/terminal-tab.ts';
import type { Core } from '../core.ts';
import { createCore } from '../create-core.ts';
import type { ShellPlatform } from '../shell-platform.ts';

const PATIENCE = { timeout: PATIENCE_MS };
const MODEL = STAND_IN_MODELS[0]?.id ?? '';

const FILE_MADE = [
  [{ call: 'bash', with: { command: 'touch made.txt', description: 'Makes a file' } }],
  [{ say: 'The file is there.' }],
];
const NEVER_ENDS = [{ say: 'This takes ' }, { pause: 10 * 60_000 }];

test('a task runs on a server that is connected directly, and is steered from here', async () => {
  const profile = await signedIn(taskScript([...FILE_MADE, NEVER_ENDS]));
  const { core, call, chatOf, feedOf, printed } = profile;
  const connectionId = await enrolledServer(profile);
  const id = await makeFile(profile, connectionId);

  const root = await call<string>('files.workFolderPath', id);
  const made = `${root}made.txt`;
  await call('files.write', made, 'written here\n');
  const terminal = await call<TerminalTab>('terminal.open', id, 100, 30);
  await call('terminal.write', terminal.id, 'stty size; cat made.txt\r');
  await expect.poll(() => printed(terminal.id), PATIENCE).toMatch(/30 100\r\nwritten here\r\n/);
  await call('terminal.close', terminal.id);
  expect(await call('files.read', made)).toMatchObject({ text: 'written here\n' });
  expect(await call('git.changes', root)).toMatchObject({ changes: [{ path: 'made.txt' }] });
  expect(await call('agent.taskChanges', id)).toMatchObject({ folders: [{ root }] });
  expect(await call('servers.list', id)).toEqual([]);
  expect(await call('remote.browserView', id)).toMatchObject({ status: 'closed' });

  const { settings } = chatOf(id) ?? {};
  const place = settings?.executionTarget;
  await call('agent.updateSettings', id, { ...settings, approvals: 'auto' });
  expect(chatOf(id)).toMatchObject({ remotePolicy: 'verified', settings: { approvals: 'auto' } });
  const sessions = await call<readonly { id: string }[]>(
    'remote.sessions',
    connectionId,
    place?.kind === 'remote' && place.directory,
  );
  expect(sessions).toHaveLength(1);
  expect(await call('remote.attach', settings, sessions[0]?.id)).toMatchObject({ id });

  await call('agent.send', id, 'And another', []);
  await expect.poll(() => partsOf(feedOf(id)).at(-1), PATIENCE).toMatchObject(GROWING);
  expect(chatOf(id)?.status).toBe('running');
  const requestId = `chat_req_${'0b'.repeat(16)}`;
  const waiting = await call<ChatRecord>('agent.startChat', settings, 'After it', [], requestId);
  expect(waiting.status).toBe('running');
  await call('agent.stop', waiting.id);
  expect(chatOf(waiting.id)?.status).toBe('stopped');
  expect(feedOf(waiting.id)).toMatchObject([{ role: 'user', text: 'After it' }]);
  await call('agent.remove', waiting.id);
  await call('agent.stop', id);
  expect(chatOf(id)?.status).toBe('stopped');
  await call('agent.remove', id);
  expect(await call('agent.listChats')).toEqual([]);
  await core.shutdown();
});

test('the folder of a task goes to the server with it, and comes back with the work in it', async () => {
  const [folder, parent] = [temporaryFolder(), temporaryFolder()];
  writeFileSync(join(folder, 'notes.md'), 'mine');
  const asked: unknown[] = [];
  const picks = [folder, parent];
  const profile = await signedIn(taskScript(FILE_MADE), {
    messageBox: async ({ detail }) => asked.push(detail) - 1,
    openDialog: async () => picks.splice(0, 1),
  });
  const { core, call } = profile;
  const connectionId = await enrolledServer(profile);
  await call('sandbox.pickFolder');
  const id = await makeFile(profile, connectionId, { folders: [{ path: folder, mode: 'rw' }] });
  expect(asked).toEqual([expect.stringContaining(folder)]);
  expect(await call('remote.downloadProject', id)).toBe(true);
  const [copy = ''] = readdirSync(parent);
  expect(readdirSync(join(parent, copy)).toSorted()).toEqual(['made.txt', 'notes.md']);
  expect(readdirSync(folder)).toEqual(['notes.md']);
  await core.shutdown();
});

test('a managed server sends what waits itself, in the order that the user wants', async () => {
  const profile = await signedIn(taskScript([...FILE_MADE, NEVER_ENDS]));
  const { core, router, call, chatOf, feedOf, queueOf } = profile;
  const models = { url: router.url, key: router.issueKey().key };
  const server = await startTestServer({ kind: 'supervisor', router: models });
  await server.addProject('Notes', { 'a.md': 'first' });
  const { id: connectionId } = await call<RemoteConnectionInfo>('remote.add', server.input);
  const id = await makeFile(profile, connectionId);

  await call('agent.send', id, 'Go on', []);
  await expect.poll(() => partsOf(feedOf(id)).at(-1), PATIENCE).toMatchObject(GROWING);
  for (const text of ['One', 'Two', 'Three']) await call('agent.enqueue', id, text, []);
  const [one, , three] = queueOf(id)?.items ?? [];
  await call('agent.moveQueued', id, three?.id, 0);
  await call('agent.removeQueued', id, queueOf(id)?.items[2]?.id);
  expect(queueOf(id)?.items.map(({ text }) => text)).toEqual(['Three', 'One']);
  await call('agent.stop', id);
  expect(chatOf(id)?.status).toBe('stopped');
  expect(queueOf(id)).toMatchObject({ paused: 'stopped', items: [three, one] });
  await core.shutdown();
});

test('a managed server works on while nobody is there, and a chat goes only when it says so', async () => {
  const asked: string[] = [];
  const free = Promise.withResolvers<void>();
  const profile = await signedIn(async ({ tools, messages }) => {
    if (tools.length === 0) return [{ say: 'Task' }];
    asked.push(messages.findLast(({ role }) => role === 'user')?.text ?? '');
    if (asked.length === 1) await free.promise;
    return [{ say: 'Done' }];
  });
  const { platform, core, router, call, feedOf, queueOf } = profile;
  const models = { url: router.url, key: router.issueKey().key };
  const server = await startTestServer({ kind: 'supervisor', router: models });
  await server.addProject('Notes');
  const { id: connectionId } = await call<RemoteConnectionInfo>('remote.add', server.input);
  const { id } = await startTask(profile, connectionId, 'Go on');
  await expect.poll(() => asked.length, PATIENCE).toBe(1);
  for (const text of ['One', 'Two', 'Three']) await call('agent.enqueue', id, text, []);
  await call('agent.moveQueued', id, queueOf(id)?.items[2]?.id, 0);
  await core.shutdown();
  free.resolve();
  await expect.poll(() => asked, PATIENCE).toEqual(['Go on', 'Three', 'One', 'Two']);

  const next = await createCore(platform);
  next.onLoaded();
  const chats = () => next.dispatch('agent.listChats', []);
  await expect.poll(chats, PATIENCE).toMatchObject([{ id, status: 'done' }]);
  expect(feedOf(id).filter(({ role }) => role === 'user')).toHaveLength(4);

  await server.goDown();
  const removal = next.dispatch('agent.remove', [id]);
  await expect(removal).rejects.toThrow('remote-chat-delete-pending');
  expect(await chats()).toHaveLength(1);
  await server.comeBack();
  await expect.poll(chats, PATIENCE).toEqual([]);
  await next.shutdown();
});

const GROWING = { type: 'text', markdown: expect.stringContaining('This takes') };

/** Gives the id by which the application knows it. */
async function enrolledServer({ core, router, call }: SignedIn): Promise<string> {
  await router.enrolServer();
  core.onLoaded();
  const server = () => call<readonly RemoteConnectionInfo[]>('remote.list');
  await expect
    .poll(server, PATIENCE)
    .toMatchObject([{ status: 'connected', router: { status: 'linked', error: null } }]);
  return (await server())[0]?.id ?? '';
}

/** Gives the chat in which the agent has asked for leave, got it, and ended. */
async function makeFile(
  profile: SignedIn,
  connectionId: string,
  more: Partial<TaskSettings> = {},
): Promise<string> {
  const { call, chatOf, feedOf } = profile;
  const { id } = await startTask(profile, connectionId, 'Make a file', more);
  const card = () => partsOf(feedOf(id)).find(part => part.type === 'permission');
  await expect.poll(card, PATIENCE).toMatchObject({ detail: 'touch made.txt' });
  expect(chatOf(id)).toMatchObject({ status: 'awaiting', remotePolicy: 'verified' });
  await call('agent.answerPermission', id, card()?.id, 'once', '');
  await expect.poll(() => chatOf(id)?.status, PATIENCE).toBe('done');
  expect(partsOf(feedOf(id)).at(-1)).toMatchObject({ markdown: 'The file is there.' });
  return id;
}

async function startTask(
  { call }: SignedIn,
  connectionId: string,
  text: string,
  more: Partial<TaskSettings> = {},
): Promise<ChatRecord> {
  const settings: TaskSettings = {
    ...DEFAULT_TASK_SETTINGS,
    modelId: MODEL,
    approvals: 'always',
    ...more,
    executionTarget: await call('remote.defaultTarget', connectionId),
  };
  const requestId = `chat_req_${'0a'.repeat(16)}`;
  return call('agent.startChat', settings, text, [], requestId);
}

function partsOf(feed: readonly MessageRecord[]): readonly MessagePart[] {
  return feed.flatMap(message => (message.role === 'assistant' ? message.parts : []));
}

type SignedIn = Awaited<ReturnType<typeof signedIn>>;

async function signedIn(script: ModelScript, desktop: Partial<ShellPlatform> = {}) {
  const router = await startStandInRouter({ folder: temporaryFolder(), script });
  onTestFinished(() => router[Symbol.asyncDispose]());
  trust(await router.certificate());
  const chats = new Map<string, ChatRecord>();
  const queues = new Map<string, MessageQueue>();
  const feeds = new Map<string, readonly MessageRecord[]>();
  const output: TerminalEvent[] = [];
  const { platform } = testPlatform({
    openExternal: async page => void (await router.authorize(page)),
    emit: event => hear(event),
    ...desktop,
  });
  const core: Core = await createCore(platform);
  const call = async <T>(method: string, ...args: readonly unknown[]) =>
    (await core.dispatch(method, args)) as T;
  await call('auth.signIn', router.secureUrl);
  return {
    platform,
    core,
    router,
    call,
    /** As the windows are told, without asking. */
    chatOf: (id: string) => chats.get(id),
    feedOf: (id: string) => feeds.get(id) ?? [],
    queueOf: (id: string) => queues.get(id),
    printed: (id: string) =>
      output.map(told => (told.type === 'data' && told.id === id ? told.data : '')).join(''),
  };

  function hear(told: StreamEvent): void {
    if (told.port === 'terminal') output.push(told.event);
    if (told.port !== 'agent') return;
    const { event } = told;
    if (event.type === 'chat.updated') chats.set(event.chat.id, event.chat);
    if (event.type === 'queue.updated') queues.set(event.chatId, event.queue);
    if (event.type === 'messages.reset') feeds.set(event.chatId, event.messages);
    if (event.type !== 'message.updated') return;
    const { chatId, message } = event;
    const before = feeds.get(chatId) ?? [];
    const isKnown = before.some(({ id }) => id === message.id);
    const after = before.map(other => (other.id === message.id ? message : other));
    feeds.set(chatId, isKnown ? after : [...before, message]);
  }
}
