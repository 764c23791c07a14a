import { expect, test } from 'vitest';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { IpcValidationError } from './ipc-validate.ts';
import { scheduledTaskInput, scheduledTaskPatch } from './schedules.ts';

const settings = { ...DEFAULT_TASK_SETTINGS, isolation: 'vm' };
const task = { name: 'Tidy', prompt: 'Tidy up', settings, schedule: { kind: 'manual' } };
const LAST_MOMENT = Date.parse('9999-12-31T23:59:59.999Z');

test('a new task is on unless it says otherwise, and keeps only what is known', () => {
  const given = { ...task, name: ' Tidy ', prompt: 'Tidy up\n', nextRunAt: 1 };
  expect(scheduledTaskInput(given, true)).toStrictEqual({ ...task, enabled: true });
  expect(scheduledTaskInput({ ...task, enabled: 1 }, true).enabled).toBe(false);
});

test.each([
  [{ enabled: false }, { enabled: false }],
  [{ enabled: 'yes' }, { enabled: false }],
  [{ name: ' New ', enabled: undefined, id: 'a' }, { name: 'New' }],
  [{ settings }, { settings }],
])('a change of %j changes nothing else', (given, patch) => {
  expect(scheduledTaskPatch(given, true)).toStrictEqual(patch);
});

test.each([
  { kind: 'once', at: LAST_MOMENT },
  { kind: 'interval', minutes: 10 },
  { kind: 'interval', minutes: 10_080 },
  { kind: 'daily', time: '00:00' },
  { kind: 'weekdays', time: '23:59' },
  { kind: 'weekly', weekday: 6, time: '09:30', added: 'later' },
])('takes the schedule %j as it is', schedule => {
  expect(scheduledTaskPatch({ schedule }, true)).toStrictEqual({ schedule });
});

test.each([
  null,
  { kind: 'yearly' },
  { kind: 'once', at: 0 },
  { kind: 'once', at: LAST_MOMENT + 1 },
  { kind: 'interval', minutes: 9 },
  { kind: 'interval', minutes: 10.5 },
  { kind: 'daily', time: '24:00' },
  { kind: 'daily', time: '9:00' },
  { kind: 'weekly', weekday: 7, time: '09:00' },
  { kind: 'weekly', weekday: 1 },
])('refuses the schedule %j', schedule => {
  expect(() => scheduledTaskPatch({ schedule }, true)).toThrow(new IpcValidationError('schedule'));
});

const NOT_ISOLATED = 'a scheduled task cannot run without isolation';

test.each([
  ['scheduled task', scheduledTaskInput, []],
  ['settings', scheduledTaskInput, { enabled: true }],
  [NOT_ISOLATED, scheduledTaskInput, { ...task, name: '', settings: DEFAULT_TASK_SETTINGS }],
  ['name', scheduledTaskInput, { ...task, name: ' ', prompt: '' }],
  ['prompt must be a string ≤ 20000', scheduledTaskInput, { ...task, prompt: undefined }],
  ['scheduled task patch', scheduledTaskPatch, null],
  ['empty patch', scheduledTaskPatch, { id: 'a' }],
  [NOT_ISOLATED, scheduledTaskPatch, { settings: DEFAULT_TASK_SETTINGS }],
])('refuses with "%s"', (reason, check, value) => {
  expect(() => check(value, true)).toThrow(new IpcValidationError(reason));
});

test.each([scheduledTaskInput, scheduledTaskPatch])('too many folders are refused: %#', check => {
  const folders = Array.from({ length: 33 }, (_, at) => ({ path: `/${at}`, mode: 'ro' }));
  const given = { ...task, settings: { ...settings, folders } };
  expect(check(given, false).settings?.folders).toStrictEqual(folders.slice(0, 32));
  expect(() => check(given, true)).toThrow(new IpcValidationError('folders: maximum 32 entries'));
});
