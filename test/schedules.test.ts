/** Tasks that start by themselves, in the real application with its engine. */
import { setTimeout as pause } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { ChatRecord } from '../src/domain/chats/chat-records.ts';
import type { ScheduledTask } from '../src/domain/schedules/scheduled-tasks.ts';
import { DEFAULT_TASK_SETTINGS } from '../src/domain/tasks/task-settings.ts';
import { Store } from '../src/main/services/store/store.ts';
import { taskScript } from '../stand-ins/router/script.ts';
import type { App } from './support/application/app.ts';
import { workingApp } from './support/application/working-app.ts';

const DAY_MS = 24 * 60 * 60_000;
const NAME = 'Morning brief';

test('an agent plans a task with leave only, and what was missed runs once, in the sandbox', async () => {
  const plan = {
    name: NAME,
    prompt: 'Sum up the night',
    schedule: { kind: 'daily', time: '09:00' },
  };
  const profile = await workingApp(
    taskScript([
      [{ call: 'host_schedules_create', with: plan }],
      [{ say: 'Planned' }],
      [{ call: 'bash', with: { command: 'sleep 61', description: 'Waits' } }],
    ]),
  );
  const app = await profile.start();
  // It needs no leave for anything else.
  expect(DEFAULT_TASK_SETTINGS).toMatchObject({ approvals: 'auto', isolation: 'none' });
  await app.click('Describe the task');
  await app.type('Every morning');
  await app.click('Send');
  await app.see(`Create scheduled task “${NAME}”`);
  await app.see('Isolation: process');
  expect(await tasksOf(app)).toEqual([]);
  await app.click('Allow once');
  await app.see('Planned');
  await app.stop();

  missed(profile.dataDir, 3 * DAY_MS);
  const next = await profile.start();
  await expect.poll(() => next.processes().map(({ command }) => command)).toContain('sleep 61');
  expect(isInSandbox(next)).toBe(true);
  await expect.poll(async () => (await tasksOf(next))[0]?.lastRuns.length).toBe(1);
  const [task] = await tasksOf(next);
  const runs = await chatsOf(next);
  expect(task?.lastRuns).toMatchObject([{ status: 'done', chatId: runs[0]?.id }]);
  expect(task?.nextRunAt).toBeGreaterThan(Date.now());
  expect(runs).toMatchObject([{ settings: { isolation: 'process' } }]);
});

test('a run comes once, whenever the application is killed while it starts', async () => {
  let asked = 0;
  const profile = await workingApp(request => {
    if (request.tools.length > 0) asked += 1;
    return [{ say: 'Brief' }];
  });
  let app = await profile.start();
  await app.call('scheduled.create', {
    name: NAME,
    prompt: 'Sum up the night',
    schedule: { kind: 'daily', time: '09:00' },
    settings: { ...DEFAULT_TASK_SETTINGS, isolation: 'process' },
  });
  for (const isReached of [() => isInSandbox(app), () => asked > 0]) {
    await app.stop();
    const earlier = missed(profile.dataDir, DAY_MS);
    app = await profile.start();
    while (!isReached()) await pause(1);
    await app.kill();
    app = await profile.start();
    await expect.poll(async () => (await tasksOf(app))[0]?.lastRuns.length).toBe(earlier + 1);
    const [task] = await tasksOf(app);
    expect(task?.nextRunAt).toBeGreaterThan(Date.now());
    // The chats stand in the order in which their agents have worked last.
    const chats = (await chatsOf(app)).map(({ id }) => id);
    expect(chats.toSorted()).toEqual(task?.lastRuns.map(({ chatId }) => chatId).toSorted());
  }
});

function isInSandbox(app: App): boolean {
  return app.processes().some(({ command }) => command.startsWith('bwrap'));
}

async function tasksOf(app: App): Promise<readonly ScheduledTask[]> {
  return (await app.call('scheduled.list')) as readonly ScheduledTask[];
}

async function chatsOf(app: App): Promise<readonly ChatRecord[]> {
  const chats = (await app.call('agent.listChats')) as readonly ChatRecord[];
  return chats.filter(({ title }) => title === NAME);
}

/** As if the application had not run since a run was due. Tells how many runs there have been. */
function missed(dataDir: string, since: number): number {
  const store = new Store(dataDir);
  const [task] = store.listScheduled();
  if (!task) throw new Error('no task is planned');
  store.putScheduled({ ...task, nextRunAt: Date.now() - since });
  store.close();
  return task.lastRuns.length;
}
