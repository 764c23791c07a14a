/** The tools with which agents plan tasks. The user allows every change, whatever else is allowed. */
import type { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import type { CallToolResult } from '@modelcontextprotocol/sdk/types.js';
import { parseScheduleDateTime } from '../../../domain/schedules/schedule-times.ts';
import {
  assertFutureSchedule,
  isScheduleSpec,
  type ScheduleSpec,
  sameSchedule,
} from '../../../domain/schedules/scheduled.ts';
import {
  SCHEDULED_NAME_MAX,
  SCHEDULED_TASKS_MAX,
  type ScheduledTask,
  type ScheduledTaskInput,
  unattendedSettings,
} from '../../../domain/schedules/scheduled-tasks.ts';
import {
  createCardDetail,
  formatScheduledList,
  formatScheduledTask,
  type Language,
  oneLine,
  taskCardDetail,
  updateCardDetail,
} from '../../../domain/schedules/task-texts.ts';
import { TASK_WORDS } from '../../../domain/schedules/task-words.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import { equal, messageOf, ownValue } from '../../../shared/unknown-values.ts';
import type { ScheduleCard } from '../agent/permissions/external-actions.ts';
import { redactSecrets } from '../log/secrets.ts';
import type { SchedulerService } from './scheduler-service.ts';
import { SCHEDULES_SCHEMAS, type ScheduleArgument } from './schedules-tools-schema.ts';

export interface SchedulesToolsOptions {
  readonly scheduler: Pick<
    SchedulerService,
    'list' | 'get' | 'create' | 'update' | 'remove' | 'runNow'
  >;
  readonly language: () => Language;
  /** The chat whose agent calls; null when that can't be told. */
  readonly chat: (toolSession: string) => Promise<string | null>;
  readonly allowed: (chatId: string) => boolean;
  readonly settings: (chatId: string) => TaskSettings | null;
  /** Asks the user, always; fails unless it is allowed. */
  readonly approve: (
    chatId: string,
    card: ScheduleCard,
    detail: string,
    signal: AbortSignal,
  ) => Promise<void>;
  readonly log: (text: string) => void;
}

const UNKNOWN_TASK = 'Такой запланированной задачи нет. Список — schedules_list.';

/** For the agent; other failures are told in their own words. */
const REFUSALS: Readonly<Record<string, string>> = {
  'scheduled-tasks-limit-reached': `Запланированных задач уже ${SCHEDULED_TASKS_MAX} — больше нельзя. Предложи пользователю удалить ненужную.`,
  'remote-scheduler-adapter-required':
    'Задачи этим инструментом создаются и меняются только на этом компьютере; задачи сервера — в разделе «Запланированные».',
  'unknown scheduled task': UNKNOWN_TASK,
  'scheduled-task-not-found': UNKNOWN_TASK,
  'schedule-not-approved':
    'Пользователь не подтвердил действие. Не повторяй его без новой просьбы.',
  'schedule-changed-during-approval':
    'Задача изменилась, пока пользователь подтверждал действие. Получи актуальную задачу через schedules_get и запроси подтверждение ещё раз.',
  'scheduled-sign-in-required': 'Чтобы запустить эту задачу, нужно войти в Tarn.',
  'agent-busy-retry-later': 'Окружение занято, запуск не начался.',
  'scheduled-task-owned-by-server':
    'Эта задача передана на сервер и меняется там, а не на этом компьютере.',
  'schedule-once-in-past': 'Для разового запуска нужна будущая дата и время.',
};

export function registerSchedulesTools(
  mcp: McpServer,
  toolSession: string,
  options: SchedulesToolsOptions,
): void {
  const { scheduler, language, log } = options;

  mcp.registerTool(
    'schedules_list',
    {
      description:
        'List the scheduled tasks of this computer (section «Запланированные»): id, name, schedule, whether it is paused, the next run, the last run and the start of its prompt. Read-only.',
      inputSchema: {},
    },
    () => answer('schedules_list', async () => formatScheduledList(scheduler.list(), language())),
  );

  mcp.registerTool(
    'schedules_get',
    {
      description:
        'Read one scheduled task by id: its whole prompt, schedule, folders, model and last runs with their chats. Read-only.',
      inputSchema: SCHEDULES_SCHEMAS.known,
    },
    ({ id }) =>
      answer('schedules_get', async () => {
        const task = scheduler.get(id);
        return task ? formatScheduledTask(task, language()) : TASK_WORDS[language()].unknown(id);
      }),
  );

  mcp.registerTool(
    'schedules_create',
    {
      description:
        "Create a scheduled task: the app starts a new chat with `prompt` on `schedule`, by itself, with this chat's folders, model and tools (and isolation, if this chat has none). The user confirms it on a card first. Use it only when the user asks for something to happen regularly or later.",
      inputSchema: SCHEDULES_SCHEMAS.create,
    },
    ({ name, prompt, schedule: asked, enabled = true }, { signal }) =>
      answer('schedules_create', async chatId => {
        const schedule = scheduleOf(asked);
        assertFutureSchedule(schedule, Date.now());
        const settings = options.settings(chatId);
        if (!settings) throw new Error('task-not-found');
        // Before the user is asked for something that can't be.
        if (scheduler.list().length >= SCHEDULED_TASKS_MAX) {
          throw new Error('scheduled-tasks-limit-reached');
        }
        const input = { name, prompt, schedule, enabled, settings: unattendedSettings(settings) };
        const detail = createCardDetail(input, language());
        await confirm(chatId, { action: 'create', name }, detail, signal);
        const task = await scheduler.create(input);
        const text = formatScheduledTask(task, language());
        return `Создана запланированная задача ${task.id} «${task.name}». ${text}`;
      }),
  );

  mcp.registerTool(
    'schedules_update',
    {
      description:
        'Change a scheduled task: its name, prompt, schedule, or pause/resume it (enabled). Only the fields given change. The user confirms it on a card first.',
      inputSchema: SCHEDULES_SCHEMAS.update,
    },
    ({ id, schedule, ...texts }, { signal }) =>
      answer('schedules_update', async chatId => {
        const patch = given({ ...texts, schedule: schedule && scheduleOf(schedule) });
        if (Object.keys(patch).length === 0) {
          throw new Error('Нечего менять: укажи name, prompt, schedule или enabled.');
        }
        const task = knownTask(id);
        const hasNewTimes = patch.schedule && !sameSchedule(patch.schedule, task.schedule);
        if (hasNewTimes || (patch.enabled && !task.enabled)) {
          assertFutureSchedule(patch.schedule ?? task.schedule, Date.now());
        }
        const detail = updateCardDetail(task, patch, language());
        await confirmFor(chatId, task, 'update', detail, signal);
        const changed = await scheduler.update(id, patch);
        return `Задача ${id} изменена. ${formatScheduledTask(changed, language())}`;
      }),
  );

  mcp.registerTool(
    'schedules_remove',
    {
      description:
        'Delete a scheduled task (its past chats stay). The user confirms it on a card first.',
      inputSchema: SCHEDULES_SCHEMAS.known,
    },
    ({ id }, { signal }) =>
      answer('schedules_remove', async chatId => {
        const task = knownTask(id);
        await confirmFor(chatId, task, 'remove', taskCardDetail(task, language()), signal);
        scheduler.remove(id);
        return `Задача ${id} «${task.name}» удалена; её прошлые чаты остались.`;
      }),
  );

  mcp.registerTool(
    'schedules_run',
    {
      description:
        'Start a run of a scheduled task now, in a new chat; its schedule keeps its place. The user confirms it on a card first.',
      inputSchema: SCHEDULES_SCHEMAS.known,
    },
    ({ id }, { signal }) =>
      answer('schedules_run', async chatId => {
        const task = knownTask(id);
        await confirmFor(chatId, task, 'run', taskCardDetail(task, language()), signal);
        await scheduler.runNow(id);
        return `Запуск задачи ${id} «${task.name}» начат в новом чате; результат — в «Запланированных» (schedules_get покажет чат запуска).`;
      }),
  );

  async function answer(
    tool: string,
    use: (chatId: string) => Promise<string>,
  ): Promise<CallToolResult> {
    try {
      const chatId = await options.chat(toolSession);
      if (chatId === null || !options.allowed(chatId)) {
        throw new Error(
          'Запланированные задачи недоступны для этой задачи: они есть только у задач этого компьютера, не в режиме «План».',
        );
      }
      return { content: [{ type: 'text', text: await use(chatId) }] };
    } catch (error) {
      const reason = redactSecrets(messageOf(error));
      log(`schedules tools: ${tool} failed: ${reason}`);
      return {
        content: [{ type: 'text', text: ownValue(REFUSALS, reason) ?? reason }],
        isError: true,
      };
    }
  }

  function knownTask(id: string): ScheduledTask {
    const task = scheduler.get(id);
    if (!task) throw new Error('unknown scheduled task');
    if (task.remoteOwner && task.remoteOwner.phase !== 'revoked') {
      throw new Error('scheduled-task-owned-by-server');
    }
    return task;
  }

  async function confirm(
    chatId: string,
    { action, name }: ScheduleCard,
    detail: string,
    signal: AbortSignal,
  ): Promise<void> {
    try {
      const card = { action, name: oneLine(name, SCHEDULED_NAME_MAX) };
      await options.approve(chatId, card, detail, signal);
    } catch (error) {
      log(`schedules tools: ${action} not approved: ${redactSecrets(messageOf(error))}`);
      throw new Error('schedule-not-approved');
    }
    if (signal.aborted || !options.allowed(chatId)) throw new Error('schedule-not-approved');
  }

  /** What the user allows is what the card showed: the task may have changed under it. */
  async function confirmFor(
    chatId: string,
    shown: ScheduledTask,
    action: ScheduleCard['action'],
    detail: string,
    signal: AbortSignal,
  ): Promise<void> {
    await confirm(chatId, { action, name: shown.name }, detail, signal);
    const task = knownTask(shown.id);
    const isSame =
      task.name === shown.name &&
      task.prompt === shown.prompt &&
      task.enabled === shown.enabled &&
      sameSchedule(task.schedule, shown.schedule) &&
      equal(task.settings, shown.settings);
    if (!isSame) throw new Error('schedule-changed-during-approval');
  }
}

function scheduleOf(asked: ScheduleArgument): ScheduleSpec {
  const schedule =
    asked.kind === 'once' ? { kind: asked.kind, at: parseScheduleDateTime(asked.at) } : asked;
  if (isScheduleSpec(schedule)) return schedule;
  throw new Error('Неверное расписание. Для разовой задачи укажи действительные дату и время.');
}

function given(
  patch: {
    readonly [Field in keyof ScheduledTaskInput]?: ScheduledTaskInput[Field] | undefined;
  },
): Partial<ScheduledTaskInput> {
  return Object.fromEntries(Object.entries(patch).filter(([, value]) => value !== undefined));
}
