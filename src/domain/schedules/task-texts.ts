/** Scheduled tasks as texts: what agents read of them, and what the user decides on. */
import type { TaskSettings } from '../tasks/task-settings.ts';
import { localMoment } from './schedule-times.ts';
import type { ScheduleSpec } from './scheduled.ts';
import {
  SCHEDULED_NAME_MAX,
  SCHEDULED_TASKS_MAX,
  type ScheduledRun,
  type ScheduledTask,
  type ScheduledTaskInput,
} from './scheduled-tasks.ts';
import { TASK_WORDS } from './task-words.ts';

export type Language = 'ru' | 'en';

const LISTED_NAME_MAX = 120;
const LISTED_PROMPT_MAX = 160;
const ERROR_MAX = 200;

function scheduleWords(schedule: ScheduleSpec, language: Language): string {
  const words = TASK_WORDS[language];
  switch (schedule.kind) {
    case 'manual':
      return words.manual;
    case 'once': {
      const format = { dateStyle: 'medium', timeStyle: 'long' } as const;
      return words.once(new Date(schedule.at).toLocaleString(language, format));
    }
    case 'interval':
      return words.interval(schedule.minutes);
    case 'daily':
      return words.daily(schedule.time);
    case 'weekdays':
      return words.weekdays(schedule.time);
    case 'weekly':
      return words.weekly(words.days[schedule.weekday] ?? '', schedule.time);
  }
}

/** Whatever the text holds, it begins no line of its own. */
export function oneLine(text: string, max: number): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > max ? `${line.slice(0, max - 1).trimEnd()}…` : line;
}

export function formatScheduledList(tasks: readonly ScheduledTask[], language: Language): string {
  const words = TASK_WORDS[language];
  if (tasks.length === 0) return words.noTasks;
  const entries = tasks.map(task => {
    const { id, name, schedule, lastRuns, prompt } = task;
    const [last] = lastRuns;
    const times = `${scheduleWords(schedule, language)}; ${stateLine(task, language)}`;
    const run = last ? ` · ${words.runs}: ${localMoment(last.at)} ${words.run[last.status]}` : '';
    return `- ${id} «${oneLine(name, LISTED_NAME_MAX)}» — ${times}${run}
  ${oneLine(prompt, LISTED_PROMPT_MAX)}`;
  });
  return [words.count(tasks.length, SCHEDULED_TASKS_MAX), ...entries].join('\n');
}

export function formatScheduledTask(task: ScheduledTask, language: Language): string {
  const words = TASK_WORDS[language];
  const runs = task.lastRuns.map(run => `  - ${runWords(run, language)}`);
  return [
    `${task.id} «${task.name}»`,
    `${words.schedule}: ${scheduleWords(task.schedule, language)}; ${stateLine(task, language)}`,
    ...settingsLines(task.settings, language),
    `${words.runs}:`,
    ...(runs.length > 0 ? runs : [`  ${words.noRuns}`]),
    `${words.prompt}:`,
    task.prompt,
  ].join('\n');
}

function stateLine(task: ScheduledTask, language: Language): string {
  const words = TASK_WORDS[language];
  const { enabled, nextRunAt, remoteOwner } = task;
  if (remoteOwner && remoteOwner.phase !== 'revoked') return words.server;
  if (!enabled) return words.paused;
  return nextRunAt === null ? words.noNext : `${words.next} ${localMoment(nextRunAt)}`;
}

function runWords({ at, status, chatId, error }: ScheduledRun, language: Language): string {
  const words = TASK_WORDS[language];
  const chat = chatId === null ? '' : ` (${words.chat} ${chatId})`;
  const reason = error ? `: ${oneLine(error, ERROR_MAX)}` : '';
  return `${localMoment(at)} ${words.run[status]}${chat}${reason}`;
}

function settingsLines(settings: TaskSettings, language: Language): readonly string[] {
  const words = TASK_WORDS[language];
  const folders = settings.folders.map(({ path, mode }) => `${path} (${words[mode]})`);
  return [
    `${words.folders}: ${folders.join(', ') || words.noFolders}`,
    `${words.model}: ${settings.modelId || words.defaultModel}`,
    `${words.isolation}: ${settings.isolation}`,
  ];
}

/** All that the user allows with a new task. */
export function createCardDetail(task: ScheduledTaskInput, language: Language): string {
  const words = TASK_WORDS[language];
  return [
    nameLine(task, language),
    `${words.schedule}: ${scheduleWords(task.schedule, language)}`,
    `${words.enabled}: ${task.enabled ? words.yes : words.no}`,
    ...settingsLines(task.settings, language),
    ...promptLines(task.prompt, language),
  ].join('\n');
}

/** What changes, beside the name. */
export function updateCardDetail(
  task: ScheduledTask,
  { name, schedule, enabled, prompt }: Partial<ScheduledTaskInput>,
  language: Language,
): string {
  const words = TASK_WORDS[language];
  const lines = [nameLine(task, language)];
  if (name !== undefined && name !== task.name) {
    lines[0] += ` → ${oneLine(name, SCHEDULED_NAME_MAX)}`;
  }
  if (schedule) {
    const [before, after] = [task.schedule, schedule].map(one => scheduleWords(one, language));
    lines.push(`${words.schedule}: ${before} → ${after}`);
  }
  if (enabled !== undefined) lines.push(`${words.enabled}: ${enabled ? words.yes : words.no}`);
  if (prompt !== undefined) lines.push(...promptLines(prompt, language));
  return lines.join('\n');
}

/** To remove the task, or to run it now. */
export function taskCardDetail(task: ScheduledTask, language: Language): string {
  return [
    nameLine(task, language),
    `${TASK_WORDS[language].schedule}: ${scheduleWords(task.schedule, language)}`,
    ...promptLines(task.prompt, language),
  ].join('\n');
}

function nameLine({ name }: Pick<ScheduledTaskInput, 'name'>, language: Language): string {
  return `${TASK_WORDS[language].name}: ${oneLine(name, SCHEDULED_NAME_MAX)}`;
}

/** At the end of a card: whatever the prompt says, no line of the card follows it. */
function promptLines(prompt: string, language: Language): readonly string[] {
  return ['', `${TASK_WORDS[language].prompt}:`, prompt];
}
