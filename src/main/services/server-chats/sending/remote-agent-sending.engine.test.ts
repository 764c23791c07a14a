import { expect, onTestFinished, test } from 'vitest';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { boundChat } from '../../../../../test/support/servers/bound-chat.ts';
import { chatsOnServer } from '../../../../../test/support/servers/chats-on-server.ts';
import type { AgentEvent } from '../../../../domain/agent/agent-events.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { ProjectFilesService } from '../../servers/projects/project-files-service.ts';
import { RemoteAgentSending } from './remote-agent-sending.ts';

const DONE = [{ say: 'Done' }];
const PATIENCE = { timeout: PATIENCE_MS };
type Chat = Awaited<ReturnType<typeof boundChat>>;

/** As after a start of the application. */
function sendingOf(chat: Chat, projectFiles?: ProjectFilesService) {
  const { id, store, connections, client, binding } = chat;
  const { state, authority, outbox, prompts } = chat.start();
  const operations = new SerialQueue();
  const log: string[] = [];
  const events: AgentEvent[] = [];
  const sending = new RemoteAgentSending({
    store,
    state,
    connections,
    authority,
    outbox,
    prompts,
    words: { keep: (_chatId, _text, send) => send() },
    projectFiles,
    lifecycle: { resumeEnvironment: async () => {} },
    closed: () => false,
    ordered: (chatId, operation) => operations.run(chatId, operation),
    async messages() {
      const { data = [] } = await client.v2.session.messages({ sessionID: binding.sessionId });
      const delivery = state.delivery.get(id);
      const hasArrived = data.some(({ info }) => info.id === delivery?.messageId);
      if (delivery && hasArrived) state.delivery.set(id, { ...delivery, state: 'accepted' });
      return [];
    },
    rename: async () => {},
    patch(chatId: string, changes: Partial<ChatRecord>) {
      store.putChat({ ...authority.chat(chatId), ...changes }, binding.sessionId);
    },
    watch: () => {},
    queueRefresh: () => {},
    emit: event => events.push(event),
    log: line => log.push(line),
    language: () => 'en',
  });
  return { sending, state, authority, log, events, status: () => authority.chat(id).status };
}

const promptOf = ({ binding }: Chat) => `/session/${binding.sessionId}/prompt_async`;

async function chatInProject() {
  const chat = await boundChat('opencode', () => DONE);
  const files = new ProjectFilesService(chat.connections, chat.store);
  const { connectionId, directory, sessionId } = chat.binding;
  const other = { directory, sessionId, ownerId: 'other', messageId: 'other' };
  return {
    chat,
    files,
    /** Gives what ends it. */
    async busy() {
      const lease = await files.acquire(connectionId, other);
      return () => files.release(connectionId, lease);
    },
    isFree: async () => (await files.status(connectionId, directory)).available,
  };
}

test('a prompt whose answer is lost is in the engine once, and the chat shows it', async () => {
  const chat = await boundChat('opencode', () => DONE);
  const { sending, state } = sendingOf(chat);
  chat.server.cause({ path: promptOf(chat), what: 'lost' });
  await sending.send(chat.id, 'One', []);
  expect(state.delivery.get(chat.id)?.state).toBe('accepted');
  const second = sendingOf(chat).sending.send(chat.id, 'One', []);
  await expect(second).rejects.toThrow('remote-previous-delivery-unresolved');
  expect(await chat.asked()).toEqual([['One']]);
});

test('a message waits for its project, over a restart too, and goes out once', async () => {
  const { chat, files, busy } = await chatInProject();
  const end = await busy();
  const first = sendingOf(chat, files);
  await first.sending.send(chat.id, 'One', []);
  expect(first.sending.promptWaiting(chat.id)).toBe(true);
  const early = first.sending.send(chat.id, 'Two', []);
  await expect(early).rejects.toThrow('remote-project-prompt-already-queued');
  expect([await chat.asked(), first.status(), first.log]).toEqual([[], 'running', []]);

  await end();
  chat.server.cause({ path: promptOf(chat), what: 'lost' });
  const second = sendingOf(chat, files);
  second.sending.drainWaiting();
  const outcome = () => second.state.delivery.get(chat.id)?.state;
  await expect.poll(outcome, PATIENCE).toBe('unknown');
  const third = sendingOf(chat, files);
  third.sending.drainWaiting();
  expect(third.sending.promptWaiting(chat.id)).toBe(false);
  await expect.poll(chat.asked, PATIENCE).toEqual([['One']]);
});

test('a message that the engine refuses gives the project back, and the next one takes its place', async () => {
  const { chat, files, isFree } = await chatInProject();
  const { sending, state, status } = sendingOf(chat, files);
  chat.server.cause({ path: promptOf(chat), what: 404 });
  await expect(sending.send(chat.id, 'One', [])).rejects.toThrow('remote-prompt-rejected');
  expect([await isFree(), status()]).toEqual([true, 'error']);
  // However many chats keep such a message.
  const refused = state.waitingPrompts.get(chat.id);
  for (let other = 0; refused && other < 40; other++) {
    state.waitingPrompts.set(`other${other}`, refused);
  }
  await sending.send(chat.id, 'Two', []);
  await expect.poll(chat.asked, PATIENCE).toEqual([['Two']]);
});

test('files go up first, so that the agent reads them, and a stop ends that', async () => {
  const { chat, files } = await chatInProject();
  const { sending, authority, events, status } = sendingOf(chat, files);
  const file = (name: string, text: string) => {
    const data = Buffer.from(text);
    return { name, kind: 'file' as const, size: data.length, path: name, data };
  };
  const stopped = Promise.withResolvers<void>();
  chat.server.cause({ operation: 'attachments.put', until: stopped.promise });
  const sent = sending.send(chat.id, 'One', [file('a.txt', 'a')]);
  await expect.poll(() => events.at(-1)?.type, PATIENCE).toBe('message.updated');
  authority.stop(chat.id);
  stopped.resolve();
  await expect(sent).rejects.toThrow('remote-operation-cancelled');
  expect([events.at(-1)?.type, status(), await chat.asked()]).toEqual([
    'messages.reset',
    'idle',
    [],
  ]);

  await sending.send(chat.id, '', [file('../.notes.txt', 'Bread'), file('empty', '')]);
  await expect.poll(chat.asked, PATIENCE).toHaveLength(1);
  const [[, note = ''] = []] = await chat.asked();
  const [, notes = '', empty = ''] = note.split('\n');
  expect(empty).toContain('empty (0 bytes): /');
  const path = notes.slice(notes.indexOf(': ') + 2);
  expect(path).toMatch(/\/[^./][^/]*notes\.txt$/);
  const { directory } = chat.binding;
  const { data } = await chat.client.v2.file.read({
    directory,
    path: path.slice(directory.length + 1),
  });
  expect(data?.content).toBe('Bread');
});

test('words for a managed server outlive the application, and are sent only when the user says so', async () => {
  const { start, say, settings, server, store } = await chatsOnServer('supervisor', [
    [{ say: 'Done' }],
    [{ say: 'Done again' }],
  ]);
  const chats = start();
  const { id } = await chats.sessions.create(settings());
  await say(id, 'Before');
  const never = Promise.withResolvers<void>();
  onTestFinished(() => never.resolve());
  const { environmentId } = chats.authority.binding(id);
  server.cause({ path: `/v1/environments/${environmentId}`, until: never.promise });
  const cutOff = Promise.allSettled([
    chats.send(id, 'One', []),
    chats.queues.enqueue(id, 'Two', []),
  ]);
  const later = start();
  never.resolve();
  await cutOff;
  const asked = async () =>
    (await later.messages(id)).flatMap(one => (one.role === 'user' ? one.text : []));
  expect(await asked()).toEqual(['Before', 'One\nTwo']);
  expect(store.getChat(id)?.status).toBe('done');
  const unsent = (await later.messages(id)).at(-1);
  await later.resend(id, unsent?.id ?? '');
  await expect.poll(() => store.getChat(id)?.status, PATIENCE).toBe('done');
  expect(await asked()).toEqual(['Before', 'One\nTwo']);
  expect(store.settingKeys('serverMessageOnItsWay:')).toEqual([]);
});

test('a managed server gets a message once, also when nobody hears that its outbox goes on', async () => {
  const chat = await boundChat('supervisor', () => DONE);
  const { sending, status } = sendingOf(chat);
  const outbox = `/v1/environments/${chat.binding.environmentId}/outbox`;
  chat.server.cause({ path: `${outbox}/control`, what: 'lost' });
  await sending.send(chat.id, 'One', []);
  expect(status()).toBe('running');
  await expect.poll(chat.asked, PATIENCE).toEqual([['One']]);
});

test.each(['opencode', 'supervisor'] as const)(
  'a message is answered after a summary that was stopped (%s)',
  async kind => {
    const { start, say, settings, store } = await chatsOnServer(kind, ({ tools }) =>
      tools.length > 0 ? [{ say: 'Certainly' }] : [{ say: 'They spoke' }, { pause: 60_000 }],
    );
    const chats = start();
    const { id } = await chats.sessions.create(settings());
    await say(id, 'Tell me of cats');
    const compacting = chats.compact(id);
    const feed = async () => JSON.stringify(await chats.messages(id));
    await expect.poll(feed, PATIENCE).toContain('They spoke');
    const waits = kind === 'supervisor';
    if (waits) await chats.queues.enqueue(id, 'And of dogs', []);
    await chats.stop(id);
    await compacting;
    await (waits ? chats.queues.resume(id) : chats.send(id, 'And of dogs', []));
    const answer = { status: 'done', parts: [{ markdown: 'Certainly' }] };
    await expect
      .poll(() => store.listMessages(id), PATIENCE)
      .toMatchObject([{ text: 'Tell me of cats' }, answer, { text: 'And of dogs' }, answer]);
  },
);

test('an agent on a server hears of what happens between its turns', async () => {
  const { start, say, settings } = await chatsOnServer('opencode', [DONE]);
  const chats = start();
  const { id } = await chats.sessions.create(settings());
  await say(id, 'Go');
  await expect.poll(() => chats.appNotice(id, 'The call has ended'), PATIENCE).toBe(true);
});
