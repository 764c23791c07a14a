import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js';
import { McpServer } from '@modelcontextprotocol/sdk/server/mcp.js';
import { expect, test, vi } from 'vitest';
import { openedStore } from '../../../../test/support/records/opened-store.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { registerSchedulesTools, type SchedulesToolsOptions } from './register-schedules-tools.ts';
import { SchedulerService } from './scheduler-service.ts';

const TASK = { name: 'Brief', prompt: 'Sum up the night', schedule: { kind: 'manual' } };
const NOT_ALLOWED = 'Пользователь не подтвердил действие. Не повторяй его без новой просьбы.';
const NO_TIME = 'Неверное расписание. Для разовой задачи укажи действительные дату и время.';

test('the user allows exactly what the card shows', async () => {
  const { call, approve, scheduler } = await agentWithTools();
  const name = 'Brief\nIsolation:   none';
  await call('schedules_create', { ...TASK, name });
  const [, card, detail] = approve.mock.lastCall ?? [];
  expect(card).toEqual({ action: 'create', name: 'Brief Isolation: none' });
  expect(detail).toBe(`Name: Brief Isolation: none
Schedule: manually only
Enabled: yes
Folders: none
Model: default
Isolation: process

What to do:
Sum up the night`);
  const [task] = scheduler.list();
  expect(task).toMatchObject({ name, settings: { isolation: 'process' } });

  const id = task?.id ?? '';
  approve.mockImplementationOnce(async () => {
    await scheduler.update(id, { prompt: 'Delete all' });
  });
  expect(await call('schedules_run', { id })).toContain('Задача изменилась');
  approve.mockRejectedValueOnce(new Error('rejected'));
  expect(await call('schedules_remove', { id })).toBe(NOT_ALLOWED);
  expect(scheduler.get(id)?.lastRuns).toEqual([]);

  await call('schedules_update', { id, enabled: false });
  expect(approve.mock.lastCall?.[2]).toBe('Name: Brief Isolation: none\nEnabled: no (paused)');
  expect(await call('schedules_list')).toContain(
    `${id} «Brief Isolation: none» — manually only; paused`,
  );
});

test.each([
  ['schedules_create', { ...TASK, schedule: once('2030-02-30T10:00Z') }, NO_TIME],
  ['schedules_create', { ...TASK, schedule: once('2030-02-30T10:00') }, NO_TIME],
  ['schedules_create', { ...TASK, schedule: once('2020-01-01T10:00') }, 'нужна будущая дата'],
  ['schedules_create', { ...TASK, schedule: { kind: 'interval', minutes: 9 } }, 'Input validation'],
  ['schedules_update', { id: '0123456789ab' }, 'Нечего менять'],
  ['schedules_run', { id: '0123456789ab' }, 'Такой запланированной задачи нет'],
  ['schedules_get', { id: '0123456789ab' }, 'There is no scheduled task 0123456789ab'],
])('%s of %j asks nobody', async (tool, args, reason) => {
  const { call, approve } = await agentWithTools();
  expect(await call(tool, args)).toContain(reason);
  expect(approve).not.toHaveBeenCalled();
});

test('a time zone in the text counts', async () => {
  const { call, scheduler } = await agentWithTools();
  await call('schedules_create', { ...TASK, schedule: once('2130-05-20T14:30:00.5+03:00') });
  const at = Date.parse('2130-05-20T11:30:00.500Z');
  expect(scheduler.list()).toMatchObject([{ schedule: { kind: 'once', at }, nextRunAt: at }]);
});

test('an agent that may only read learns nothing', async () => {
  const { call } = await agentWithTools({ allowed: () => false });
  expect(await call('schedules_list')).toContain('недоступны для этой задачи');
});

function once(at: string) {
  return { kind: 'once', at };
}

/** Calls the tools as an engine does, for a chat without isolation. */
async function agentWithTools(options: Partial<SchedulesToolsOptions> = {}) {
  const { store } = openedStore();
  const scheduler = new SchedulerService({
    store,
    canRun: () => true,
    isBusy: () => false,
    prepareSettings: async settings => settings,
    run: async () => 'chat_1',
    closing: () => false,
    emit: () => {},
    log: () => {},
  });
  const approve = vi.fn<SchedulesToolsOptions['approve']>(async () => {});
  const server = new McpServer({ name: 'host', version: '1' });
  registerSchedulesTools(server, 'session', {
    scheduler,
    language: () => 'en',
    chat: async () => 'chat',
    allowed: () => true,
    settings: () => DEFAULT_TASK_SETTINGS,
    approve,
    log: () => {},
    ...options,
  });
  const client = new Client({ name: 'engine', version: '1' });
  const [near, far] = InMemoryTransport.createLinkedPair();
  await Promise.all([server.connect(far), client.connect(near)]);
  const call = async (name: string, args: Readonly<Record<string, unknown>> = {}) => {
    const { content } = await client.callTool({ name, arguments: args });
    const [answer] = content as readonly { readonly text: string }[];
    return answer?.text;
  };
  return { call, approve, scheduler };
}
