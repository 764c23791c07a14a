/** The page of the tasks that start by themselves, and the dialog in which they are made. */
import type { ScheduleSpec } from '../../src/domain/schedules/scheduled.ts';
import type { ScheduledTaskInput } from '../../src/domain/schedules/scheduled-tasks.ts';
import { DEFAULT_TASK_SETTINGS } from '../../src/domain/tasks/task-settings.ts';
import type { Screen, Stage } from './stage.ts';

const DAY_MS = 86_400_000;

const WORDS = {
  en: {
    brief: 'Morning brief',
    report: 'Report on the orders of the week, with a table of what is late and why',
    photos: 'Sort the photos',
    offer: 'Send the offer',
    prompt:
      'Put together the mails of the night and today’s meetings. The most important comes first.',
  },
  ru: {
    brief: 'Утренняя сводка',
    report: 'Отчёт о заказах за неделю с таблицей того, что опаздывает и почему',
    photos: 'Разобрать фотографии',
    offer: 'Отправить предложение',
    prompt: 'Собери письма за ночь и встречи на сегодня. Самое важное — в начале.',
  },
} as const;

export const SCHEDULE_SCREENS: readonly Screen[] = [
  { name: 'scheduled-empty', open: openPage },
  { name: 'scheduled', open: showRuns },
  { name: 'scheduled-chosen', open: chooseTasks },
  { name: 'scheduled-delete', open: askToDelete },
  { name: 'schedule-new', open: beginTask, scrolls: '.dialog-body' },
  { name: 'schedule-once', open: chooseSkippedTime, scrolls: '.dialog-body' },
  { name: 'schedule-interval', open: chooseShortInterval, scrolls: '.dialog-body' },
  { name: 'schedule-edit', open: editWeeklyTask, scrolls: '.dialog-body' },
  { name: 'schedule-isolation', open: showIsolation },
  { name: 'schedule-on-server', open: moveToServer, scrolls: '.dialog-body' },
  { name: 'scheduled-on-server', open: showJobs },
  { name: 'scheduled-on-absent-server', open: showAbsentServer },
];

async function openPage({ app, t }: Stage): Promise<void> {
  await app.click(new RegExp(`^${t('nav.scheduled')}`));
  await app.see(t('scheduled.subtitle'));
}

async function keepTasks(stage: Stage): Promise<readonly string[]> {
  const { app, t } = stage;
  const { prompt, ...names } = WORDS[t.language];
  const schedules: Readonly<Record<keyof typeof names, ScheduleSpec>> = {
    brief: { kind: 'daily', time: '08:30' },
    report: { kind: 'weekly', weekday: 5, time: '17:00' },
    photos: { kind: 'manual' },
    offer: { kind: 'once', at: Date.now() + 3 * DAY_MS },
  };
  const ids: string[] = [];
  for (const [key, schedule] of Object.entries(schedules)) {
    const task: ScheduledTaskInput = {
      name: names[key as keyof typeof names],
      prompt,
      settings: {
        ...DEFAULT_TASK_SETTINGS,
        isolation: 'process',
        approvals: key === 'report' ? 'always' : 'auto',
      },
      schedule,
      enabled: key !== 'report',
    };
    const made = (await app.call('scheduled.create', task)) as { readonly id: string };
    ids.push(made.id);
  }
  await openPage(stage);
  await app.see(names.offer);
  return ids;
}

async function showRuns(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const [brief] = await keepTasks(stage);
  await app.call('scheduled.runNow', brief);
  await app.click(t('scheduled.unified.history'));
}

async function chooseTasks(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await keepTasks(stage);
  const { brief, photos } = WORDS[t.language];
  for (const title of [brief, photos]) await app.click(t('bulk.selectRow', { title }));
}

async function askToDelete(stage: Stage): Promise<void> {
  await keepTasks(stage);
  await stage.app.click(stage.t('common.delete'));
}

async function beginTask(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await openPage(stage);
  await app.click({ css: '.page-actions .btn' });
  await app.see(t('scheduled.create'));
}

async function chooseSkippedTime(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await app.devtools('Emulation.setTimezoneOverride', { timezoneId: 'Europe/Berlin' });
  await beginTask(stage);
  await app.type(WORDS[t.language].offer);
  await app.click(t('scheduled.schedule.once'));
  await app.see(t('scheduled.dateTime'));
  // Which keys make a date depends on the languages that the browser has.
  await app.evaluate(`(() => {
    const field = document.querySelector('[type=datetime-local]');
    const { set } = Object.getOwnPropertyDescriptor(HTMLInputElement.prototype, 'value');
    set.call(field, '2027-03-28T02:30');
    field.dispatchEvent(new Event('input', { bubbles: true }));
  })()`);
  await app.see(t('scheduled.once.invalid'));
}

async function chooseShortInterval(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await beginTask(stage);
  await app.click(t('scheduled.schedule.interval'));
  await app.click(t('scheduled.intervalMinutes'));
  await app.press('Control+A');
  await app.type('5');
}

async function editWeeklyTask(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await keepTasks(stage);
  await app.click({ name: t('scheduled.edit'), within: WORDS[t.language].report });
  await app.see(t('common.save'));
}

async function showIsolation(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await beginTask(stage);
  await app.click(new RegExp(`^${t('composer.isolation')}: `));
}

async function addServer({ app, profile }: Stage): Promise<string> {
  const { serverId } = await profile.router.enrolServer();
  const { id } = (await app.call('remote.importAccountServer', serverId)) as {
    readonly id: string;
  };
  return id;
}

async function moveToServer(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await addServer(stage);
  await keepTasks(stage);
  await app.click({ name: t('scheduled.edit'), within: WORDS[t.language].brief });
  await app.click({ name: new RegExp(`^${t('remote.target')}:`), within: { css: '.dialog' } });
  await app.click({ css: '.task-popover [role=radio]:not([aria-checked=true])' });
  await app.see(t('remote.jobs.timezone'));
  await app.gone({ css: '.schedule-editor-problem' });
}

async function showJobs(stage: Stage): Promise<void> {
  const { app, t } = stage;
  const { brief } = WORDS[t.language];
  await moveToServer(stage);
  await app.click(t('common.save'));
  await app.gone(t('common.save'));
  await app.click({ name: t('scheduled.runNow'), within: brief });
  await app.see(t('remote.jobs.run.done'));
  await app.click({ name: t('scheduled.unified.history'), within: brief });
}

async function showAbsentServer(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await showJobs(stage);
  const [server] = (await app.call('remote.list')) as readonly { readonly id: string }[];
  await app.call('remote.disconnect', server?.id);
  await app.see(t('remote.reconnect'));
}
