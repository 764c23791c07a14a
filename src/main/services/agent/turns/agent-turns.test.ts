import { expect, onTestFinished, test, vi } from 'vitest';
import type { ModelRequest } from '../../../../../stand-ins/router/script.ts';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { killAll, processesWith } from '../../../../../test/support/processes.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { startTestAgent } from '../../agent-service/fixtures/test-agent.ts';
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
    const { 'before its environment is there': _, ...waits } = WAITS;
    for (const [wait, interrupt] of Object.entries(waits)) {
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

/** What happens to the next request of that kind; the engine's client keeps the `fetch` of its start. */
let engineCall: { readonly path: RegExp; around(call: () => Promise<Response>): Promise<Response> };

function atAnswer(path: RegExp, interrupt: Interruption) {
  const around = interruptedAfter((call: () => Promise<Response>) => call(), interrupt);
  engineCall = { path, around };
}

function atRequest(path: RegExp, interrupt: Interruption) {
  const around = interruptedBefore((call: () => Promise<Response>) => call(), interrupt);
  engineCall = { path, around };
}

function interceptEngineCalls() {
  const { fetch } = globalThis;
  engineCall = { path: /^$/, around: call => call() };
  vi.spyOn(globalThis, 'fetch').mockImplementation((input, init) => {
    const call = () => fetch(input, init);
    const path = input instanceof Request ? new URL(input.url).pathname : '';
    if (path === '' || !engineCall.path.test(path)) return call();
    const { around } = engineCall;
    engineCall = { path: /^$/, around: each => each() };
    return around(call);
  });
}
