import { afterEach, expect, test, vi } from 'vitest';
import type { ScheduleSpec } from '../../domain/schedules/scheduled.ts';
import { scheduleFieldsOf, scheduleFromFields } from './schedule-form.ts';

afterEach(() => {
  vi.unstubAllEnvs();
});

test.each<[string, ScheduleSpec]>([
  [
    'a single run at a time that comes twice',
    { kind: 'once', at: Date.parse('2027-10-31T01:30Z') },
  ],
  ['an interval', { kind: 'interval', minutes: 90 }],
  ['a day of the week', { kind: 'weekly', weekday: 0, time: '23:59' }],
  ['workdays', { kind: 'weekdays', time: '00:00' }],
  ['a run by hand', { kind: 'manual' }],
])('%s stays as it is while another kind is looked at', (_, stored) => {
  vi.stubEnv('TZ', 'Europe/Berlin');
  const fields = scheduleFieldsOf(stored);
  const looked = { ...fields, kind: 'daily' as const };
  expect(scheduleFromFields({ ...looked, kind: stored.kind }, stored)).toEqual(stored);
});
