import { expect, onTestFinished, test, vi } from 'vitest';
import type { ModelRequest } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { askingAgent, shell } from '../../../../../test/support/asking-agent.ts';
import { killAll, processesWith } from '../../../../../test/support/processes.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { startTestAgent } from '../../../../../test/support/test-agent.ts';
import type { ToolPart } from '../../../../domain/message-parts.ts';
import { engineHome } from '../../opencode/engine-home.ts';
import { AgentEnvironment } from '../environment/agent-environment.ts';
import { AgentPrompt } from '../prompt/agent-prompt.ts';

const MANY_TURNS_MS = 240_000;

type Interruption = () => unknown;

/** Everything that a send waits for; each entry interrupts the next send there. */
const WAITS: Readonly<Record<string, (interrupt: Interruption) => void>> = {
  'before its environment is there': interrupt =>
    vi
      .spyOn(AgentEnvironment.prototype, 'ensure')
      .mockImplementationOnce(interruptedBefore(AgentEnvironment.prototype.ensure, interrupt)),
  'with its folder': interrupt =>
    vi
      .spyOn(AgentPrompt.prototype, 'directoryOf')
      .mockImplementationOnce(interruptedAfter(AgentPrompt.prototype.directoryOf, interrupt)),
  'with its session': interrupt => atAnswer(/\/session(\/\w+)?$/, interrupt),
  'with its files': interrupt =>
    vi
      .spyOn(AgentPrompt.prototype, 'attachmentParts')
      .mockImplementationOnce(interruptedAfter(AgentPrompt.prototype.attachmentParts, interrupt)),
  'with its instructions': interrupt =>
    vi
      .spyOn(AgentPrompt.prototype, 'systemPromptFor')
      .mockImplementationOnce(interruptedAfter(AgentPrompt.prototype.systemPromptFor, interrupt)),
  'on its way into the engine': interrupt => atRequest(/prompt_async$/, interrupt),
  'once the engine has it': interrupt => atAnswer(/prompt_async$/, interrupt),
};

test(
  'a message that is stopped at any point is never answered, and the next one is',
  async () => {
    const { agent, asked } = await workingAgent();
    const { service } = agent;
    for (const [wait, interrupt] of Object.entries(WAITS)) {
      const { id } = agent.newChat();
      interrupt(() => service.stop(id));
      await service.send(id, `first ${wait}`);
      expect(service.context.chat(id)?.status, wait).toBe('stopped');
      await service.send(id, `second ${wait}`);
      const feed = await agent.reached(id, 'done', 'error', 'stopped');
      expect(feed.slice(-2), wait).toMatchObject([{ text: `second ${wait}` }, { status: 'done' }]);
      expect(timesTold(asked, `second ${wait}`), wait).toBe(1);
      const answers = feed.map(message => message.role === 'assistant' && message.status);
      expect(
        answers.filter(status => status === 'done'),
        wait,
      ).toHaveLength(1);
    }
  },
  MANY_TURNS_MS,
);

test(
  'messages that are sent at any point of a send each arrive once, in their order',
  async () => {
    const { agent, asked } = await workingAgent();
    const { service } = agent;
    for (const [wait, interrupt] of Object.entries(WAITS)) {
      const { id } = agent.newChat();
      const sent = [`first ${wait}`, `second ${wait}`] as const;
      const second = Promise.withResolvers<unknown>();
      interrupt(() => second.resolve(service.send(id, sent[1])));
      await service.send(id, sent[0]);
      await second.promise;
      const feed = await agent.reached(id, 'done', 'error', 'stopped');
      expect(service.context.chat(id)?.status, wait).toBe('done');
      const texts = feed.flatMap(message => (message.role === 'user' ? message.text : []));
      expect(texts, wait).toEqual(sent);
      expect(
        sent.map(text => timesTold(asked, text)),
        wait,
      ).toEqual([1, 1]);
    }
  },
  MANY_TURNS_MS,
);

test(
  'an engine that dies at any point of a send fails the chat, which then goes on',
  async () => {
    const { agent, asked, killEngine } = await workingAgent();
    const { service } = agent;
    for (const [wait, interrupt] of Object.entries(WAITS).slice(-3)) {
      const { id } = agent.newChat();
      await service.send(id, `earlier ${wait}`);
      await agent.reached(id, 'done');
      interrupt(async () => {
        killEngine();
        await expect.poll(() => service.context.env).toBeNull();
      });
      // The engine may have taken the message just before.
      await service.send(id, `first ${wait}`).catch(() => {});
      expect(service.context.chat(id)?.status, wait).toBe('error');
      await service.send(id, `second ${wait}`);
      const feed = await agent.reached(id, 'done', 'error', 'stopped');
      expect(feed.at(-1), wait).toMatchObject({ status: 'done' });
      const sent = [`earlier ${wait}`, `second ${wait}`];
      expect(
        sent.map(text => timesTold(asked, text)),
        wait,
      ).toEqual([1, 1]);
      expect(timesTold(asked, `first ${wait}`), wait).toBeLessThanOrEqual(1);
    }
  },
  MANY_TURNS_MS,
);

test('a message whose fate is unknown is not lost, and one that was refused is not sent', async () => {
  const { agent, asked } = await workingAgent();
  const { service } = agent;
  const { id } = agent.newChat();
  const answer = (status: number) => async () => new Response('{"name":"Busy"}', { status });
  onEngineCall(/prompt_async$/, call => call().then(answer(503)));
  await expect(service.send(id, 'first')).rejects.toThrow('agent-prompt-outcome-unknown');
  expect(await agent.reached(id, 'done')).toMatchObject([{ text: 'first' }, { status: 'done' }]);
  onEngineCall(/prompt_async$/, answer(400));
  await expect(service.send(id, 'second')).rejects.toThrow('prompt failed: {"name":"Busy"}');
  expect(service.context.chat(id)?.status).toBe('error');
  expect([timesTold(asked, 'first'), timesTold(asked, 'second')]).toEqual([1, 0]);
}, 60_000);

test('a subagent is stopped alone, and a step of the agent with its whole turn', async () => {
  const subtask = { description: 'Look', prompt: 'Look around', subagent_type: 'general' };
  const agent = await askingAgent(
    ({ messages, tools }) => {
      if (tools.length === 0) return [{ say: 'Title' }];
      if (messages.some(({ role, text }) => role === 'user' && text === subtask.prompt))
        return [{ pause: 60_000 }];
      return messages.some(({ role }) => role === 'tool')
        ? [shell('sleep 60')]
        : [{ call: 'task', with: subtask }];
    },
    { approvals: 'auto' },
  );
  const { service, id } = agent;
  await service.send(id, 'Go');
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
}, 60_000);

async function workingAgent() {
  interceptEngineCalls();
  const asked: string[][] = [];
  const router = await startStandInRouter({
    script({ tools, messages }: ModelRequest) {
      if (tools.length === 0) return [{ say: 'Title' }];
      asked.push(messages.filter(({ role }) => role === 'user').map(({ text }) => text));
      return [{ pause: 300 }, { say: 'Done' }];
    },
  });
  onTestFinished(() => router[Symbol.asyncDispose]());
  const profile = temporaryFolder();
  const agent = await startTestAgent({ router, profile });
  onTestFinished(() => agent[Symbol.asyncDispose]());
  onTestFinished(() => void vi.restoreAllMocks());
  const mark = `XDG_DATA_HOME=${engineHome(profile).dataHome}`;
  return { agent, asked, killEngine: () => killAll(processesWith(mark)) };
}

/** How often the model saw the message at once. */
function timesTold(asked: readonly (readonly string[])[], text: string): number {
  return Math.max(0, ...asked.map(texts => texts.filter(each => each.includes(text)).length));
}

function interruptedAfter<This, Args extends unknown[], Result>(
  work: (this: This, ...args: Args) => Promise<Result>,
  interrupt: Interruption,
) {
  return async function (this: This, ...args: Args): Promise<Result> {
    const result = await work.apply(this, args);
    await interrupt();
    return result;
  };
}

function interruptedBefore<This, Args extends unknown[], Result>(
  work: (this: This, ...args: Args) => Promise<Result>,
  interrupt: Interruption,
) {
  return async function (this: This, ...args: Args): Promise<Result> {
    await interrupt();
    return work.apply(this, args);
  };
}

function atAnswer(path: RegExp, interrupt: Interruption) {
  onEngineCall(
    path,
    interruptedAfter((call: EngineCall) => call(), interrupt),
  );
}

function atRequest(path: RegExp, interrupt: Interruption) {
  onEngineCall(
    path,
    interruptedBefore((call: EngineCall) => call(), interrupt),
  );
}

type EngineCall = () => Promise<Response>;

/** What happens to the next request with such a path. */
let interception: {
  readonly path: RegExp;
  readonly around: (call: EngineCall) => Promise<Response>;
} | null = null;

function onEngineCall(path: RegExp, around: (call: EngineCall) => Promise<Response>) {
  interception = { path, around };
}

/** The engine's client keeps the `fetch` with which the engine was started. */
function interceptEngineCalls() {
  const { fetch } = globalThis;
  interception = null;
  vi.spyOn(globalThis, 'fetch').mockImplementation((input, init) => {
    const call = () => fetch(input, init);
    const path = input instanceof Request ? new URL(input.url).pathname : '';
    if (!interception?.path.test(path)) return call();
    const { around } = interception;
    interception = null;
    return around(call);
  });
}
