import { expect, test } from 'vitest';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { boundChat } from '../../../../../test/support/servers/bound-chat.ts';
import type { AgentEvent } from '../../../../domain/agent/agent-events.ts';

const OPTIONS = {
  agent: 'build',
  // They would lift the rules of the session.
  tools: { bash: true },
  permission: [],
  system: 'Be brief',
};
const DONE = [{ say: 'Done' }];

function outboxOf({ id, start, settings }: Awaited<ReturnType<typeof boundChat>>) {
  const events: AgentEvent[] = [];
  const restarted = () => start(event => events.push(event)).outbox;
  const first = restarted();
  const send = (text: string, outbox = first) =>
    outbox.enqueue(id, text, [], settings.modelId, OPTIONS);
  return { outbox: first, restarted, send, events };
}

test('a message whose answer is lost reaches the engine once, also after a restart', async () => {
  const chat = await boundChat('supervisor', () => DONE);
  const { server, asked, binding } = chat;
  const { outbox, restarted, send } = outboxOf(chat);
  const path = `/v1/environments/${binding.environmentId}/outbox`;
  server.cause({ path, what: 'lost' });
  await send('One');

  server.cause({ path, what: 'lost' });
  server.cause({ path, what: 503 });
  await expect(send('Two')).rejects.toThrow('remote-connection-failed');
  outbox.close();
  const next = restarted();
  expect(next.chatIds()).toEqual([chat.id]);
  await send('Two', next);
  await expect.poll(asked, { timeout: PATIENCE_MS }).toEqual([['One'], ['Two']]);
  const isAtRest = async () => {
    await next.refresh(chat.id);
    return next.chatIds();
  };
  await expect.poll(isAtRest, { timeout: PATIENCE_MS }).toEqual([]);
  expect(await asked()).toHaveLength(2);
});

test('the server sends what waits in the order that the user gave it, while nobody is there', async () => {
  const chat = await boundChat('supervisor', () => DONE);
  const { outbox, send, events } = outboxOf(chat);
  await outbox.pause(chat.id, true);
  await send('One');
  const two = await send('Two');
  const three = await send('Three');
  await outbox.edit(chat.id, three.id, { index: 0 });
  const receipt = await outbox.remove(chat.id, two.id);
  await outbox.undoRemoval(chat.id, two.id, receipt ?? '');
  const shown = events.flatMap(event => (event.type === 'queue.updated' ? [event.queue] : []));
  expect(shown.at(-1)).toMatchObject({
    items: [{ text: 'Three' }, { text: 'One' }, { text: 'Two' }],
    paused: 'stopped',
  });
  const overtaken = outbox.reserveControl(chat.id);
  await outbox.pause(chat.id, false);
  await expect(outbox.pause(chat.id, true, overtaken)).rejects.toThrow(
    'remote-outbox-control-superseded',
  );
  outbox.close();
  const order = [['Three'], ['One'], ['Two']];
  await expect.poll(chat.asked, { timeout: PATIENCE_MS }).toEqual(order);
});

test('a queued message lifts no rule of the session', async () => {
  const touch = { call: 'bash', with: { command: 'touch b.md', description: 'Make a file' } };
  const chat = await boundChat(
    'supervisor',
    ({ messages }) => (messages.at(-1)?.role === 'tool' ? DONE : [touch]),
    [{ tool: 'bash', pattern: 'touch *', action: 'deny' }],
  );
  const { outbox, send } = outboxOf(chat);
  await send('Make a file');
  const isAtRest = async () => {
    await outbox.refresh(chat.id);
    return outbox.chatIds();
  };
  await expect.poll(isAtRest, { timeout: PATIENCE_MS }).toEqual([]);
  const { connectionId, environmentId } = chat.binding;
  const { manifest } = await chat.connections.resultSource(connectionId, environmentId ?? '');
  expect(manifest.files.map(({ path }) => path)).toEqual(['a.md']);
});
