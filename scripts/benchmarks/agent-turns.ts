import { fork } from 'node:child_process';
import { once } from 'node:events';
import { setTimeout as pause } from 'node:timers/promises';
import { pack } from '../../src/shell/page/packing.ts';
import { startTestAgent, type TestAgent } from '../../test/support/agent/test-agent.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const MESSAGES = 20;
const ANSWER = { words: 2000, pace: 10 };
const TICK_MS = 5;
const REST_MS = 5000;

/** What the user waits for after every message, beside the model itself. */
export const firstWords: Benchmark = {
  name: "from a message to the agent's first words in the feed",
  reference: 'the same prompt straight to the engine',
  measure: () =>
    withAgent({ words: 5, pace: 10 }, async agent => {
      const prompts = recordedPrompts();
      const { id } = agent.newChat();
      const ask = async () => {
        const time = await timeToWords(agent, id);
        await agent.reached(id, 'done');
        return time;
      };
      await ask();
      const askEngine = await engineSession(agent, id);
      const samples: Sample[] = [];
      for (let message = 0; message < MESSAGES; message += 1) {
        const ours = await ask();
        samples.push({ ours, reference: await askEngine(await prompts.latest()) });
      }
      prompts.stop();
      return samples;
    }),
};

/** The application has to answer its user while agents write. */
export const longAnswerWork: Benchmark = {
  name: 'work of the main process on an answer of 2,000 words, 100 a second',
  reference: 'half of the time that the answer took',
  measure: async () => [(await longAnswer()).work],
};

export const longAnswerDelay: Benchmark = {
  name: 'longest delay in the main process during that answer',
  reference: 'the same while nothing happens',
  measure: async () => [(await longAnswer()).delay],
};

type LongAnswer = Readonly<Record<'work' | 'delay', Sample>>;

let measured: Promise<LongAnswer> | undefined;

/** Both benchmarks look at the same answer. */
function longAnswer(): Promise<LongAnswer> {
  measured ??= withAgent(ANSWER, async agent => {
    const { id } = agent.newChat();
    await timeToWords(agent, id);
    const begin = performance.now();
    const before = process.cpuUsage();
    const ours = await longestDelay(agent.reached(id, 'done'));
    const { user, system } = process.cpuUsage(before);
    const took = performance.now() - begin;
    return {
      work: { ours: (user + system) / 1000, reference: took / 2 },
      delay: { ours, reference: await longestDelay(pause(REST_MS)) },
    };
  });
  return measured;
}

/** How late the latest of many timers was. */
async function longestDelay(work: Promise<unknown>): Promise<number> {
  let isOver = false;
  const over = work.finally(() => {
    isOver = true;
  });
  let longest = 0;
  while (!isOver) {
    const due = performance.now() + TICK_MS;
    await pause(TICK_MS);
    longest = Math.max(longest, performance.now() - due);
  }
  await over;
  return longest;
}

/** Its models work in another process, and what it tells is packed as for a window. */
async function withAgent<Result>(
  { words, pace }: typeof ANSWER,
  work: (agent: TestAgent) => Promise<Result>,
): Promise<Result> {
  const models = fork(new URL('paced-models.ts', import.meta.url), [`${words}`, `${pace}`]);
  using profile = disposableFolder();
  try {
    const [{ url, key }] = await once(models, 'message');
    const router = { url, issueKey: () => ({ key }) };
    await using agent = await startTestAgent({ router, profile: profile.path });
    agent.service.context.events.subscribe(event => void pack(event));
    return await work(agent);
  } finally {
    models.disconnect();
  }
}

export async function timeToWords({ service }: TestAgent, id: string): Promise<number> {
  const spoken = Promise.withResolvers<number>();
  const sentAt = Date.now();
  const begin = performance.now();
  const unsubscribe = service.context.events.subscribe(event => {
    if (event.type !== 'message.updated' || event.message.role !== 'assistant') return;
    const { createdAt, parts } = event.message;
    const speaks = createdAt >= sentAt && parts.some(({ type }) => type === 'text');
    if (speaks) spoken.resolve(performance.now() - begin);
  });
  await service.send(id, 'Go on');
  const time = await spoken.promise;
  unsubscribe();
  return time;
}

interface Prompt {
  readonly url: string;
  readonly headers: Headers;
  readonly body: string;
}

/** What the agent sends to its engine. To be made before the engine starts. */
function recordedPrompts() {
  const { fetch } = globalThis;
  let latest: Promise<Prompt> | undefined;
  globalThis.fetch = (input, init) => {
    if (input instanceof Request && new URL(input.url).pathname.endsWith('/prompt_async')) {
      const { url, headers } = input;
      latest = input
        .clone()
        .text()
        .then(body => ({ url, headers, body }));
    }
    return fetch(input, init);
  };
  return {
    async latest(): Promise<Prompt> {
      if (!latest) throw new Error('no prompt was sent');
      return latest;
    },
    stop() {
      globalThis.fetch = fetch;
    },
  };
}

/** A session beside that of the chat; gives how long it takes until the engine tells its first words. */
async function engineSession({ service }: TestAgent, chatId: string) {
  const { env, chatToSession } = service.context;
  const directory = env?.dirs.get(chatId) ?? '';
  const own = chatToSession.get(chatId) ?? '';
  if (!env) throw new Error('no engine runs');
  const { client } = env.runtime;
  const created = await client.session.create({ directory, title: 'Direct' });
  const sessionID = created.data?.id ?? '';
  const { stream } = await client.global.event({ signal: env.eventsAbort.signal });
  const events = stream[Symbol.asyncIterator]();
  await events.next();

  async function next(type: string): Promise<void> {
    for (;;) {
      const { value } = await events.next();
      if (!value) throw new Error('the engine has ended');
      const { payload } = value;
      const properties: object = 'properties' in payload ? payload.properties : {};
      const isOwn = 'sessionID' in properties && properties.sessionID === sessionID;
      if (isOwn && payload.type === type) return;
    }
  }

  return async ({ url, headers, body }: Prompt): Promise<number> => {
    const begin = performance.now();
    const address = url.replace(own, sessionID);
    const [time] = await Promise.all([
      next('message.part.delta').then(() => performance.now() - begin),
      fetch(address, { method: 'POST', headers, body }),
    ]);
    await next('session.idle');
    return time;
  };
}
