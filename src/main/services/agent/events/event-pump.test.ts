import { expect, onTestFinished, test, vi } from 'vitest';
import { type ModelStep, taskScript } from '../../../../../stand-ins/router/script.ts';
import { askingAgent, shell } from '../../../../../test/support/agent/asking-agent.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { listRuntimeRequests } from '../../opencode/runtime/runtime-requests.ts';
import { isSessionAtWork } from '../sessions/engine-session.ts';

/** Without a folder the engine can't list its request for leave, nor any other beside it. */
const UNLISTABLE: ModelStep = { call: 'glob', with: { pattern: '*' } };
const ASKS_TO_SEARCH: Partial<TaskSettings> = {
  permissionRules: [{ tool: 'glob', pattern: '*', action: 'ask' }],
};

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

test('what was asked meanwhile appears once the engine can list it again', async () => {
  const events = interruptibleEvents();
  const agent = await askingAgent(
    taskScript([[UNLISTABLE, { pause: 2000 }, shell('echo one')], [{ say: 'Done' }]]),
    ASKS_TO_SEARCH,
  );
  const { service, id } = agent;
  await service.send(id, 'Go');
  const [search] = await agent.asked(1);
  const back = events.interrupt();
  await expect.poll(() => runningCalls(agent)).toBe(2);
  back();
  await service.answerPermission(id, search?.id ?? '', 'once', '');
  const [command] = await agent.asked(1);
  expect(command).toMatchObject({ detail: 'echo one' });
  await service.answerPermission(id, command?.id ?? '', 'once', '');
  expect(await agent.outcome()).toEqual(['read completed', 'shell completed', 'Done']);
});

test.each([
  ['fails a turn', 'error'],
  ['is gone after a stop', 'stopped'],
] as const)('a missed request that the engine can never list %s', async (_, status) => {
  const events = interruptibleEvents();
  const agent = await askingAgent(
    taskScript([[{ pause: 1000 }, UNLISTABLE], [UNLISTABLE], [{ say: 'Done' }]]),
    ASKS_TO_SEARCH,
  );
  const { service, id } = agent;
  await service.send(id, 'Go');
  const back = events.interrupt();
  await expect.poll(() => runningCalls(agent)).toBe(1);
  if (status === 'stopped') await service.stop(id);
  back();
  await agent.reached(id, status);
  const { env } = service.context;
  const directory = env?.dirs.get(id) ?? '';
  await expect
    .poll(() => env && listRuntimeRequests(env.runtime, 'permission', directory, 5000))
    .toEqual([]);
  expect(agent.cards()).toEqual([]);

  await service.send(id, 'Go on');
  const [search] = await agent.asked(1);
  await service.answerPermission(id, search?.id ?? '', 'once', '');
  expect((await agent.outcome()).slice(-2)).toEqual(['read completed', 'Done']);
  expect(service.context.chat(id)?.status).toBe('done');
});

/** The calls that have begun in the engine, whether or not we have heard of them. */
async function runningCalls({ service, id }: Awaited<ReturnType<typeof askingAgent>>) {
  const { env, chatToSession } = service.context;
  const place = { sessionID: chatToSession.get(id) ?? '', directory: env?.dirs.get(id) ?? '' };
  const answer = await env?.runtime.client.session.messages(place);
  const parts = (answer?.data ?? []).flatMap(message => message.parts);
  return parts.filter(part => part.type === 'tool' && part.state.status === 'running').length;
}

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
