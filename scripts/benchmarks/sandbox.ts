/** What the process sandbox costs the user, beside the same task without isolation. */
import type { Isolation } from '../../src/domain/tasks/task-settings.ts';
import { startStandInRouter } from '../../stand-ins/router/start.ts';
import { startTestAgent, type TestAgent } from '../../test/support/agent/test-agent.ts';
import { disposableFolder } from '../../test/support/disposable-folder.ts';
import { timeToWords } from './agent-turns.ts';
import type { Benchmark, Sample } from './benchmark.ts';

const STARTS = 9;
const COMMANDS = 15;
/** Starts programs, and looks at many files. */
const COMMAND = 'for i in $(seq 200); do /bin/true; done; find /usr/lib /usr/share | wc -l';

/** What the user waits for after the first message of a day. */
export const sandboxedStart: Benchmark = {
  name: "from a message to the agent's first words in a sandbox that has yet to start",
  reference: 'the same without isolation',
  measure: () =>
    inBoth(async startAgent => {
      // Makes the folders and databases that later starts find.
      await firstWords(startAgent);
      return () => firstWords(startAgent);
    }, STARTS),
};

export const sandboxedCommand: Benchmark = {
  name: "an agent's command in the sandbox",
  reference: 'the same without isolation',
  measure: () =>
    inBoth(async (startAgent, ending) => {
      const { agent, chat } = await startAgent();
      ending.use(agent);
      return async () => {
        await agent.service.send(chat, 'Run');
        await agent.reached(chat, 'done');
        return latestCommandTime(agent, chat);
      };
    }, COMMANDS),
};

type StartAgent = () => Promise<{ readonly agent: TestAgent; readonly chat: string }>;
type Prepare = (
  startAgent: StartAgent,
  ending: AsyncDisposableStack,
) => Promise<() => Promise<number>>;

async function inBoth(prepare: Prepare, times: number): Promise<readonly Sample[]> {
  await using ending = new AsyncDisposableStack();
  const router = ending.use(
    await startStandInRouter({
      script: ({ messages }) =>
        messages.at(-1)?.text.startsWith('Run')
          ? [{ call: 'bash', with: { command: COMMAND, description: 'Works' } }]
          : [{ say: 'Done' }],
    }),
  );
  const prepareIn = (isolation: Isolation) => {
    const profile = ending.use(disposableFolder()).path;
    return prepare(async () => {
      const agent = await startTestAgent({ router, profile });
      return { agent, chat: agent.newChat({ isolation }).id };
    }, ending);
  };
  const sandboxed = await prepareIn('process');
  const free = await prepareIn('none');
  const samples: Sample[] = [];
  for (let time = 0; time < times; time += 1) {
    samples.push({ ours: await sandboxed(), reference: await free() });
  }
  return samples;
}

async function firstWords(startAgent: StartAgent): Promise<number> {
  const { agent, chat } = await startAgent();
  await using _ = agent;
  const time = await timeToWords(agent, chat);
  await agent.reached(chat, 'done');
  return time;
}

/** As the engine has measured it. */
async function latestCommandTime({ service }: TestAgent, chat: string): Promise<number> {
  const { env, chatToSession } = service.context;
  const sessionID = chatToSession.get(chat) ?? '';
  const answer = await env?.runtime.client.session.messages({ sessionID });
  const parts = (answer?.data ?? []).flatMap(message => message.parts);
  const times = parts.flatMap(part =>
    part.type === 'tool' && part.state.status === 'completed' ? part.state.time : [],
  );
  const latest = times.at(-1);
  if (!latest) throw new Error('no command has run');
  return latest.end - latest.start;
}
