import { expect, onTestFinished, test, vi } from 'vitest';
import { taskScript } from '../../../../../stand-ins/router/script.ts';
import { askingAgent, shell } from '../../../../../test/support/asking-agent.ts';
import { listRuntimeRequests } from '../../opencode/runtime/runtime-requests.ts';
import { isSessionAtWork } from '../sessions/engine-session.ts';

test('what happens while the event stream is down is found again', async () => {
  const events = interruptibleEvents();
  const agent = await askingAgent(
    taskScript([
      [{ pause: 500 }, shell('echo one')],
      [{ pause: 500 }, { say: 'All done' }],
      [{ say: 'Half' }, { pause: 60_000 }],
    ]),
  );
  const { service, id } = agent;
  await service.send(id, 'Go');
  const { env, chatToSession } = service.context;
  const directory = env?.dirs.get(id) ?? '';
  const sessionID = chatToSession.get(id) ?? '';
  if (!env) throw new Error('no environment');

  const backAfterQuestion = events.interrupt();
  await expect
    .poll(() => listRuntimeRequests(env.runtime, 'permission', directory, 5000))
    .toHaveLength(1);
  expect(agent.cards()).toEqual([]);
  backAfterQuestion();
  const [card] = await agent.asked(1);
  expect(service.context.chat(id)?.status).toBe('awaiting');

  const backAfterEnd = events.interrupt();
  await service.answerPermission(id, card?.id ?? '', 'once', '');
  await expect.poll(() => isSessionAtWork({ env, sessionID, directory })).toBe(false);
  expect(service.context.chat(id)?.status).toBe('running');
  backAfterEnd();
  expect(await agent.outcome()).toEqual(['shell completed', 'All done']);
  expect(service.context.chat(id)?.status).toBe('done');
  expect(agent.cards()).toHaveLength(1);

  await service.send(id, 'Go on');
  const last = () => agent.store.listMessages(id).at(-1);
  await expect.poll(last).toMatchObject({ status: 'running', parts: [{ markdown: 'Half' }] });
  const backAfterStop = events.interrupt();
  await service.stop(id);
  backAfterStop();
  await expect.poll(last).toMatchObject({ status: 'stopped', parts: [{ streaming: false }] });
});

/** Cuts the engine's event stream, and lets no new one begin until it may. */
function interruptibleEvents() {
  const { fetch } = globalThis;
  let connection = new AbortController();
  let mayConnect: Promise<void> = Promise.resolve();
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (input, init) => {
    const isStream = input instanceof Request && input.url.endsWith('/global/event');
    if (!isStream) return fetch(input, init);
    await mayConnect;
    connection = new AbortController();
    const response = await fetch(input, init);
    const { signal } = connection;
    return new Response(response.body?.pipeThrough(new TransformStream(), { signal }), response);
  });
  onTestFinished(() => void vi.restoreAllMocks());
  return {
    interrupt(): () => void {
      const { promise, resolve } = Promise.withResolvers<void>();
      mayConnect = promise;
      connection.abort(new Error('cut by the test'));
      return resolve;
    },
  };
}
