import { expect, test } from 'vitest';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { boundChat } from '../../../../../test/support/servers/bound-chat.ts';
import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { VerdalError } from '../../../../domain/ports/port-errors.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { RemoteAgentSending } from './remote-agent-sending.ts';
import type { SendingServices } from './sending-services.ts';

const DONE = [{ say: 'Done' }];
type Chat = Awaited<ReturnType<typeof boundChat>>;

/** A server that lends its project whenever it isn't busy. */
function project() {
  const held: string[] = [];
  return {
    held,
    isBusy: false,
    status: async () => ({ generation: 1, owner: null, available: true }),
    async acquire(_: string, request: Parameters<ProjectFiles['acquire']>[1]) {
      if (this.isBusy) throw new VerdalError('project-busy');
      held.push(request.ownerId);
      return { ...request, generation: 1 };
    },
    async release(_: string, { ownerId }: { readonly ownerId: string }) {
      held.splice(held.indexOf(ownerId), 1);
    },
  };
}
type ProjectFiles = NonNullable<SendingServices['projectFiles']>;

/** As after a start of the application. */
function sendingOf(
  { id, start, store, connections, client, binding }: Chat,
  projectFiles?: ProjectFiles,
) {
  const { state, authority, outbox, prompts } = start();
  const operations = new SerialQueue();
  const log: string[] = [];
  const sending = new RemoteAgentSending({
    store,
    state,
    connections,
    authority,
    outbox,
    prompts,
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
    emit: () => {},
    log: line => log.push(line),
    language: () => 'en',
  });
  return { sending, state, log, status: () => authority.chat(id).status };
}

const promptOf = ({ binding }: Chat) => `/session/${binding.sessionId}/prompt_async`;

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
  const chat = await boundChat('opencode', () => DONE);
  const files = project();
  files.isBusy = true;
  const first = sendingOf(chat, files);
  await first.sending.send(chat.id, 'One', []);
  expect(first.sending.promptWaiting(chat.id)).toBe(true);
  const early = first.sending.send(chat.id, 'Two', []);
  await expect(early).rejects.toThrow('remote-project-prompt-already-queued');
  expect([await chat.asked(), first.status(), first.log]).toEqual([[], 'running', []]);

  files.isBusy = false;
  chat.server.cause({ path: promptOf(chat), what: 'lost' });
  const second = sendingOf(chat, files);
  second.sending.drainWaiting();
  const outcome = () => second.state.delivery.get(chat.id)?.state;
  await expect.poll(outcome, { timeout: PATIENCE_MS }).toBe('unknown');
  const third = sendingOf(chat, files);
  third.sending.drainWaiting();
  expect(third.sending.promptWaiting(chat.id)).toBe(false);
  await expect.poll(chat.asked, { timeout: PATIENCE_MS }).toEqual([['One']]);
  expect(files.held).toHaveLength(1);
});

test('a message that the engine refuses gives the project back, and the next one takes its place', async () => {
  const chat = await boundChat('opencode', () => DONE);
  const files = project();
  const { sending, status } = sendingOf(chat, files);
  chat.server.cause({ path: promptOf(chat), what: 404 });
  await expect(sending.send(chat.id, 'One', [])).rejects.toThrow('remote-prompt-rejected');
  expect([files.held, status()]).toEqual([[], 'error']);
  await sending.send(chat.id, 'Two', []);
  await expect.poll(chat.asked, { timeout: PATIENCE_MS }).toEqual([['Two']]);
});

test('a managed server gets a message once, also when nobody hears that its outbox goes on', async () => {
  const chat = await boundChat('supervisor', () => DONE);
  const { sending, status } = sendingOf(chat);
  const outbox = `/v1/environments/${chat.binding.environmentId}/outbox`;
  chat.server.cause({ path: `${outbox}/control`, what: 'lost' });
  await sending.send(chat.id, 'One', []);
  expect(status()).toBe('running');
  await expect.poll(chat.asked, { timeout: PATIENCE_MS }).toEqual([['One']]);
});
