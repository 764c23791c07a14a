import { expect, test } from 'vitest';
import { scheduledTask } from '../../../test/support/records/scheduled-task.ts';
import { startScriptedWindow } from '../../../test/support/window/scripted-window.ts';
import type { ScheduledEvent, ScheduledTask } from '../../domain/schedules/scheduled-tasks.ts';

async function open(...tasks: readonly ScheduledTask[]) {
  const window = await startScriptedWindow({ 'scheduled.list': tasks });
  const { scheduled, store } = window.app;
  return {
    ...window,
    scheduled,
    store,
    told: (event: ScheduledEvent) => window.events.emit({ port: 'scheduled', event }),
  };
}

test.each(['before', 'after'])(
  'a new task is one row throughout its creation when it is told %s the answer',
  async order => {
    const { scheduled, store, hold, told } = await open(scheduledTask('old'));
    const made = scheduledTask('new');
    const answer = hold('scheduled.create');
    const seen = new Set<string>();
    store.subscribe(() => {
      seen.add(
        store
          .get()
          .scheduledTasks.map(({ name }) => name)
          .join(),
      );
    });

    const { id: _id, createdAt: _at, updatedAt: _then, lastRuns: _runs, ...input } = made;
    const saving = scheduled.saveScheduledTask(input);
    if (order === 'before') told({ type: 'updated', task: made });
    answer(made);
    expect(await saving).toBe(true);
    if (order === 'after') told({ type: 'updated', task: made });
    expect([...seen]).toEqual(['old,new']);
    expect(scheduled.byId('new')).toEqual(made);
  },
);

test('a task that could not be paused has its next run again, and one that could not be deleted is back', async () => {
  const { scheduled, hold, toasts } = await open(scheduledTask('daily', { nextRunAt: 9 }));
  const refusePause = hold('scheduled.update');
  const pausing = scheduled.toggleScheduledTask('daily', false);
  expect(scheduled.byId('daily')).toMatchObject({ enabled: false, nextRunAt: null });
  const refuseRemoval = hold('scheduled.remove');
  const removing = scheduled.removeScheduledTask('daily');
  expect(scheduled.byId('daily')).toBeUndefined();

  refusePause(new Error('disk full'));
  await pausing;
  refuseRemoval(new Error('disk full'));
  await removing;
  expect(scheduled.byId('daily')).toMatchObject({ enabled: true, nextRunAt: 9 });
  expect(toasts).toHaveLength(2);
});

test('a task is sent with isolation and no more folders than it can have, and shown as it was stored', async () => {
  const { scheduled, answers, argumentsOf } = await open(scheduledTask('a'));
  const stored = scheduledTask('a', { name: 'stored' });
  answers['scheduled.update'] = stored;
  const folders = Array.from({ length: 40 }, (_, i) => ({ path: `/${i}`, mode: 'ro' as const }));
  const settings = { ...stored.settings, folders, isolation: 'none' as const };
  await scheduled.saveScheduledTask({ ...stored, settings }, 'a');
  expect(argumentsOf('scheduled.update')).toMatchObject([
    ['a', { settings: { isolation: 'process', folders: folders.slice(0, 32) } }],
  ]);
  expect(scheduled.byId('a')).toEqual(stored);
});
