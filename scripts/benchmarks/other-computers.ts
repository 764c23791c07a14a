/** Two real applications of one account: what watching from afar costs either of them. */
import { setTimeout as pause } from 'node:timers/promises';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import type { RemoteControlState } from '../../src/domain/computers/remote-control.ts';
import { DEFAULT_TASK_SETTINGS } from '../../src/domain/tasks/task-settings.ts';
import type { App } from '../../test/support/application/app.ts';
import {
  type AppProfileOptions,
  createAppProfile,
} from '../../test/support/application/app-profile.ts';
import { storeConversations } from '../../test/support/application/stored-conversation.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const LENGTH = 200;
const STORED = `chat-${LENGTH}`;
const READINGS = 15;
const ANSWERS = 5;
const WORDS = 'The second quarter was better than the first. '.repeat(250);

/** Without the painting, which takes both the same time. */
export const readElsewhere: Benchmark = {
  name: `open and read a chat of ${LENGTH} messages on another computer`,
  reference: 'read it there',
  measure: display =>
    withTwoComputers(display, {}, async ({ here, there, thereId }) => {
      const open = `Promise.all([
        new Promise(done => tarn.ports.onEvent(({ port, event }) => {
          if (port === 'remoteControl' && event.type === 'feed') done();
        })),
        tarn.ports.remoteControl.open('${thereId}', '${STORED}'),
      ])`;
      const read = `tarn.ports.agent.messages('${STORED}')`;
      const samples: Sample[] = [];
      for (let reading = 0; reading < READINGS; reading += 1) {
        samples.push({ ours: await timeIn(here, open), reference: await timeIn(there, read) });
      }
      return samples;
    }),
};

/** Meant to take at most 1.2 times as long. */
export const followedAnswer: Benchmark = {
  name: 'an answer of 2,000 words while another computer follows it',
  reference: 'the same unobserved',
  measure: display =>
    withTwoComputers(
      display,
      { pace: 1, script: () => [{ say: WORDS }] },
      async ({ here, there, thereId }) => {
        await there.call('sandbox.confirmHostAccess');
        const settings = { ...DEFAULT_TASK_SETTINGS, modelId: 'openai/stand-in-large' };
        const { id } = (await there.call('agent.createChat', settings)) as ChatRecord;
        const answer = async (followed: string | null) => {
          await here.call('remoteControl.open', thereId, followed);
          return timeOf(async () => {
            await there.call('agent.send', id, 'Go on', []);
            await answered(there, id);
          });
        };
        // The first starts the environment for all others.
        await answer(null);
        const samples: Sample[] = [];
        for (let count = 0; count < ANSWERS; count += 1) {
          samples.push({ ours: await answer(id), reference: await answer(null) });
        }
        return samples;
      },
    ),
};

interface TwoComputers {
  readonly here: App;
  readonly there: App;
  readonly thereId: string;
}

async function withTwoComputers<Result>(
  display: string,
  options: AppProfileOptions,
  work: (computers: TwoComputers) => Promise<Result>,
): Promise<Result> {
  await using first = await createAppProfile(options);
  await using second = await createAppProfile({ router: first.router });
  storeConversations(second.dataDir, { Long: LENGTH });
  const here = await first.start({ display });
  const there = await second.start({ display });
  await there.call('remoteControl.enable');
  const thereId = (await stateOf(there)).device?.id ?? '';
  const isThere = ({ connected, devices }: RemoteControlState) =>
    connected &&
    devices.some(({ id, hosting, presence }) => id === thereId && hosting && presence === 'online');
  while (!isThere(await stateOf(here))) await pause(50);
  return await work({ here, there, thereId });
}

/** By the page's own clock: what tests are told of its events takes longer than the page. */
async function timeIn(app: App, work: string): Promise<number> {
  const time = `(async begin => { await ${work}; return performance.now() - begin; })(performance.now())`;
  return Number(await app.evaluate(time));
}

async function stateOf(app: App): Promise<RemoteControlState> {
  return (await app.call('remoteControl.state')) as RemoteControlState;
}

async function answered(app: App, chatId: string): Promise<void> {
  const isDone = ({ id, status }: ChatRecord) => id === chatId && status === 'done';
  while (!((await app.call('agent.listChats')) as ChatRecord[]).some(isDone)) await pause(20);
}
