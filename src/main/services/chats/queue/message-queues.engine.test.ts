import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { ModelRequest } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestAgent } from '../../../../../test/support/agent/test-agent.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { MessageQueues } from './message-queues.ts';
import { saveStoredQueue } from './stored-queues.ts';

test('no message is lost or answered twice, whatever the user stops and sends before others', async () => {
  const { agent, queues, asked } = await queuedAgent();
  const { id } = agent.newChat();
  const add = (text: string) => queues.add(id, text, [], []).id;

  add('stopped on its way');
  await agent.service.stop(id);
  await expect.poll(() => queues.get(id).items).toHaveLength(1);
  expect(queues.get(id).paused).toBe('stopped');
  add('second');

  queues.resume(id);
  await agent.reached(id, 'running');
  await queues.sendNow(id, add('urgent'));
  const order = ['urgent', 'stopped on its way', 'second'];
  await expect.poll(() => asked).toEqual(order);
  await agent.reached(id, 'done');
  const feed = await agent.service.messages(id);
  expect(feed.map(message => (message.role === 'user' ? message.text : message.status))).toEqual(
    order.flatMap(text => [text, 'done']),
  );
});

test('a message is answered once, although the connection broke when the agent had it', async () => {
  const profile = temporaryFolder();
  const file = { id: 'file', name: 'notes.txt', kind: 'file', size: 5 } as const;
  const path = join(profile, file.name);
  writeFileSync(path, 'notes');
  const { agent, queues, asked } = await queuedAgent(profile, text => {
    if (text === 'first') throw new Error('agent-prompt-outcome-unknown');
  });
  const { id } = agent.newChat();
  queues.add(id, 'first', [file], [{ ...file, path }]);
  queues.add(id, 'second', [], []);
  const answered = [expect.stringMatching(/^first\n.*notes\.txt/s), 'second'];
  await expect.poll(() => asked).toEqual(answered);
  await agent.reached(id, 'done');
  expect(queues.all()).toEqual({});
  expect(await agent.service.messages(id)).toHaveLength(4);
});

/** A real agent that answers everything, with queues before its chats. */
async function queuedAgent(profile = temporaryFolder(), afterSending = (_text: string) => {}) {
  const asked: string[] = [];
  const router = await startStandInRouter({
    script({ tools, messages }: ModelRequest) {
      if (tools.length === 0) return [{ say: 'Title' }];
      asked.push(messages.findLast(({ role }) => role === 'user')?.text ?? '');
      return [{ pause: 200 }, { say: 'Done' }];
    },
  });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const agent = await startTestAgent({ router, profile });
  onTestFinished(() => agent[Symbol.asyncDispose]());
  const { service, store } = agent;
  const queues = new MessageQueues({
    async send(id, { text, payload }) {
      const isTaken = await service.send(id, text, payload);
      afterSending(text);
      return isTaken;
    },
    stop: id => service.stop(id),
    status: id => store.getChat(id)?.status ?? null,
    messages: id => store.listMessages(id),
    readSession: id => service.readSession(id),
    persist: (id, queue) => saveStoredQueue(store, id, queue),
    changed() {},
  });
  onTestFinished(() => queues.dispose());
  service.context.events.subscribe(event => {
    if (event.type === 'chat.updated') queues.statusChanged(event.chat.id, event.chat.status);
  });
  return { agent, queues, asked };
}
