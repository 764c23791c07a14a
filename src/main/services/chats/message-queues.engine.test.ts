import { expect, onTestFinished, test } from 'vitest';
import type { ModelRequest } from '../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { startTestAgent } from '../../../../test/support/test-agent.ts';
import { MessageQueues } from './message-queues.ts';
import { saveStoredQueue } from './stored-queues.ts';

const TURNS_MS = 60_000;

test(
  'no message is lost or answered twice, whatever the user stops and sends before others',
  async () => {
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
    await expect.poll(() => asked, { timeout: 30_000 }).toEqual(order);
    await agent.reached(id, 'done');
    const feed = await agent.service.messages(id);
    expect(feed.map(message => (message.role === 'user' ? message.text : message.status))).toEqual(
      order.flatMap(text => [text, 'done']),
    );
  },
  TURNS_MS,
);

/** A real agent that answers everything, with queues before its chats. */
async function queuedAgent() {
  const asked: string[] = [];
  const router = await startStandInRouter({
    script({ tools, messages }: ModelRequest) {
      if (tools.length === 0) return [{ say: 'Title' }];
      asked.push(messages.findLast(({ role }) => role === 'user')?.text ?? '');
      return [{ pause: 200 }, { say: 'Done' }];
    },
  });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const agent = await startTestAgent({ router, profile: temporaryFolder() });
  onTestFinished(() => agent[Symbol.asyncDispose]());
  const { service, store } = agent;
  const queues = new MessageQueues({
    send: (id, { text, payload }) => service.send(id, text, payload),
    stop: id => service.stop(id),
    status: id => store.getChat(id)?.status ?? null,
    persist: (id, queue) => saveStoredQueue(store, id, queue),
    changed() {},
  });
  onTestFinished(() => queues.dispose());
  service.context.events.subscribe(event => {
    if (event.type === 'chat.updated') queues.statusChanged(event.chat.id, event.chat.status);
  });
  return { agent, queues, asked };
}
