import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import type { ScheduleSpec } from '../../../domain/schedules/scheduled.ts';
import type {
  ScheduledEvent,
  ScheduledTaskInput,
} from '../../../domain/schedules/scheduled-tasks.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { type SchedulerOptions, SchedulerService } from './scheduler-service.ts';

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const HOURLY: ScheduleSpec = { kind: 'interval', minutes: 60 };
const TASK: ScheduledTaskInput = {
  name: 'Brief',
  prompt: 'Sum up the night',
  settings: { ...DEFAULT_TASK_SETTINGS, isolation: 'process' },
  schedule: HOURLY,
  enabled: true,
};

class Busy extends Error {}

beforeEach(() => {
  vi.useFakeTimers();
});
afterEach(() => {
  vi.useRealTimers();
});

const DONE = [{ status: 'done', chatId: 'chat_1' }];
const INTERRUPTED = [{ status: 'error', error: 'scheduled-run-interrupted', chatId: 'cut off' }];

test.each([
  ['a kill before its chat is stored comes again', false, false, DONE],
  ['a kill later is on record', false, true, INTERRUPTED],
  ['a quit before its chat is stored comes again', true, false, DONE],
  ['a quit later is on record', true, true, INTERRUPTED],
])('a run cut off by %s', async (_, isQuit, isClaimed, lastRuns) => {
  const { scheduler, store, application, run, open, later } = scheduling();
  const { id, nextRunAt } = await scheduler.create({
    ...TASK,
    schedule: { kind: 'once', at: in1h() },
  });
  const end = Promise.withResolvers<string>();
  run.mockImplementationOnce((_task, claim) => {
    if (isClaimed) claim('cut off');
    return end.promise;
  });
  scheduler.start();
  await later(HOUR);
  // Nobody sees a failure that has not happened.
  expect(scheduler.list()).toMatchObject([{ lastRuns: [] }]);
  expect(nextRunAt).toBe(Date.now());

  application.isClosing = true;
  scheduler.stop();
  if (isQuit) end.reject(new Error('application-closing'));
  await later(0);
  application.isClosing = false;
  open().start();
  await later(HOUR);
  expect(run).toHaveBeenCalledTimes(isClaimed ? 1 : 2);
  expect(store.getScheduled(id)).toMatchObject({ nextRunAt: null, lastRuns });
});

test('a run waits half an hour for other tasks, also over a restart, and is then skipped', async () => {
  const { scheduler, run, open, later } = scheduling();
  const { id } = await scheduler.create(TASK);
  run.mockRejectedValue(new Busy('taken'));
  scheduler.start();
  await later(HOUR + 15 * MINUTE);
  expect(scheduler.get(id)).toMatchObject({ busySince: expect.any(Number), lastRuns: [] });
  scheduler.stop();
  const next = open();
  next.start();
  await later(20 * MINUTE);
  expect(next.get(id)).toMatchObject({
    lastRuns: [{ status: 'skipped', chatId: null, error: 'taken' }],
  });
  expect(next.get(id)).not.toHaveProperty('busySince');
  const tries = run.mock.calls.length;
  expect(tries).toBeGreaterThan(10);
  await later(30 * MINUTE);
  expect(run).toHaveBeenCalledTimes(tries);
});

test('whoever is signed out misses one run at most, and none is started twice', async () => {
  const { scheduler, run, application, later } = scheduling();
  const { id } = await scheduler.create(TASK);
  application.isSignedIn = false;
  scheduler.start();
  await later(5 * HOUR);
  await expect(scheduler.runNow(id)).rejects.toThrow('scheduled-sign-in-required');
  expect(run).not.toHaveBeenCalled();
  application.isSignedIn = true;
  const started = Promise.withResolvers<string>();
  run.mockReturnValue(started.promise);
  await later(10 * MINUTE);
  await expect(scheduler.runNow(id)).rejects.toThrow('agent-busy-retry-later');
  expect(run).toHaveBeenCalledTimes(1);
  started.resolve('chat_1');
  await later(0);
  expect(scheduler.get(id)).toMatchObject({
    nextRunAt: Date.now() + HOUR,
    lastRuns: [{ status: 'done', chatId: 'chat_1' }],
  });
});

test('what the user changes while a run starts stands', async () => {
  const { scheduler, run, events, later } = scheduling();
  const { id } = await scheduler.create(TASK);
  const other = await scheduler.create(TASK);
  const { promise, resolve } = Promise.withResolvers<string>();
  run.mockImplementation((_task, claim) => {
    claim('chat_1');
    return promise;
  });
  void scheduler.runNow(other.id);
  scheduler.start();
  await later(HOUR);
  await scheduler.update(id, { schedule: { kind: 'interval', minutes: 90 } });
  scheduler.remove(other.id);
  resolve('chat_1');
  await later(0);
  expect(scheduler.list()).toMatchObject([
    { id, nextRunAt: Date.now() + 90 * MINUTE, lastRuns: [{ status: 'done' }] },
  ]);
  expect(events.filter(event => 'task' in event && event.task.id === other.id)).toHaveLength(1);
});

test('a task that changes before its run has a chat runs as it is then', async () => {
  const { scheduler, run, later } = scheduling();
  const { id } = await scheduler.create(TASK);
  run.mockImplementationOnce(async (_task, claim) => {
    await scheduler.update(id, { prompt: 'Something else' });
    claim('never stored');
    return 'chat_1';
  });
  scheduler.start();
  await later(HOUR + MINUTE);
  expect(run.mock.calls.map(([{ prompt }]) => prompt)).toEqual([TASK.prompt, 'Something else']);
  expect(scheduler.get(id)).toMatchObject({ lastRuns: [{ chatId: 'chat_1' }] });
});

test('a run by hand keeps the place in the schedule, and tells its failure', async () => {
  const { scheduler, run } = scheduling();
  const { id, nextRunAt } = await scheduler.create(TASK);
  run.mockRejectedValueOnce(new Busy('taken')).mockRejectedValueOnce(new Error('no disk'));
  await expect(scheduler.runNow(id)).rejects.toThrow('agent-busy-retry-later');
  vi.advanceTimersByTime(1);
  await expect(scheduler.runNow(id)).rejects.toThrow('no disk');
  vi.advanceTimersByTime(1);
  await scheduler.runNow(id);
  const statuses = scheduler.get(id)?.lastRuns.map(({ status }) => status);
  expect([scheduler.get(id)?.nextRunAt, statuses]).toEqual([nextRunAt, ['done', 'error', 'error']]);
});

test('a single run needs a future time only when it is planned', async () => {
  const { scheduler, later } = scheduling();
  const past: ScheduleSpec = { kind: 'once', at: Date.now() };
  const reason = 'schedule-once-in-past';
  await expect(scheduler.create({ ...TASK, schedule: past, enabled: false })).rejects.toThrow(
    reason,
  );
  const { id } = await scheduler.create({ ...TASK, schedule: { kind: 'once', at: in1h() } });
  await scheduler.update(id, { enabled: false });
  await later(2 * HOUR);
  await expect(scheduler.update(id, { enabled: true })).rejects.toThrow(reason);
  await expect(scheduler.update(id, { name: 'Later' })).resolves.toMatchObject({ nextRunAt: null });
});

test('there is room for 32 tasks, also for those that come at once', async () => {
  const { scheduler } = scheduling();
  const created = await Promise.allSettled(
    Array.from({ length: 33 }, () => scheduler.create(TASK)),
  );
  expect(created.filter(({ status }) => status === 'rejected')).toMatchObject([
    { reason: { message: 'scheduled-tasks-limit-reached' } },
  ]);
  expect(scheduler.list()).toHaveLength(32);
});

test('a folder that the user takes back goes from all tasks', async () => {
  const { scheduler, granted } = scheduling();
  const folders = ['/work/plans', '/home'].map(path => ({ path, mode: 'rw' as const }));
  const { id } = await scheduler.create({ ...TASK, settings: { ...TASK.settings, folders } });
  granted.delete('/work/plans');
  await scheduler.folderRevoked('/work');
  expect(scheduler.get(id)?.settings.folders).toEqual([folders[1]]);
});

function in1h(): number {
  return Date.now() + HOUR;
}

/** A scheduler whose runs only get a chat. `open` starts the application anew on the same data. */
function scheduling() {
  const { store } = openedStore();
  const application = { isSignedIn: true, isClosing: false };
  const granted = new Set(['/work/plans', '/home']);
  const events: ScheduledEvent[] = [];
  let chats = 0;
  const run = vi.fn<SchedulerOptions['run']>(async (_task, claim) => {
    chats += 1;
    const chatId = `chat_${chats}`;
    claim(chatId);
    return chatId;
  });
  const open = () => {
    const scheduler = new SchedulerService({
      store,
      canRun: () => application.isSignedIn,
      closing: () => application.isClosing,
      isBusy: error => error instanceof Busy,
      prepareSettings: async settings => ({
        ...settings,
        folders: settings.folders.filter(({ path }) => granted.has(path)),
      }),
      run,
      emit: event => events.push(event),
      log: () => {},
    });
    onTestFinished(() => scheduler.stop());
    return scheduler;
  };
  const later = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  return { scheduler: open(), store, application, granted, events, run, open, later };
}
