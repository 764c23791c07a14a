import { randomBytes } from 'node:crypto';
import { setTimeout as pause } from 'node:timers/promises';
import type { ChatRecord } from '../../src/domain/chats/chat-records.ts';
import type { ScheduledTask } from '../../src/domain/schedules/scheduled-tasks.ts';
import { DEFAULT_TASK_SETTINGS } from '../../src/domain/tasks/task-settings.ts';
import type { App } from '../../test/support/application/app.ts';
import { createAppProfile } from '../../test/support/application/app-profile.ts';
import { type Benchmark, type Sample, timeOf } from './benchmark.ts';

const RUNS = 15;
const PROMPT = 'Sum up the night';

export const runNow: Benchmark = {
  name: 'from "Run now" of a scheduled task until the agent has taken it',
  reference: 'the same chat started by hand',
  async measure(display) {
    await using profile = await createAppProfile({ script: () => [{ say: 'Done' }] });
    const app = await profile.start({ display });
    const { id, settings } = (await app.call('scheduled.create', {
      name: 'Morning brief',
      prompt: PROMPT,
      schedule: { kind: 'manual' },
      settings: { ...DEFAULT_TASK_SETTINGS, isolation: 'process' },
    })) as ScheduledTask;
    const run = () => app.call('scheduled.runNow', id);
    const start = () => {
      const request = `chat_req_${randomBytes(16).toString('hex')}`;
      return app.call('agent.startChat', settings, PROMPT, [], request);
    };
    // The first starts the environment for all others.
    await run();
    const samples: Sample[] = [];
    for (let sample = 0; sample < RUNS; sample += 1) {
      const times: number[] = [];
      for (const begin of [run, start]) {
        await answered(app);
        times.push(await timeOf(begin));
      }
      const [ours = 0, reference = 0] = times;
      samples.push({ ours, reference });
    }
    return samples;
  },
};

async function answered(app: App): Promise<void> {
  const isDone = ({ status }: ChatRecord) => status === 'done';
  while (!((await app.call('agent.listChats')) as ChatRecord[]).every(isDone)) await pause(20);
}
