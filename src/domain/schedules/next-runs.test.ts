import { afterEach, expect, test, vi } from 'vitest';
import { nextRunAfter } from './next-runs.ts';
import { localScheduleDateTime, parseLocalScheduleDateTime } from './schedule-times.ts';
import type { ScheduleSpec } from './scheduled.ts';

afterEach(() => {
  vi.unstubAllEnvs();
});

const at = (time: string): ScheduleSpec => ({ kind: 'daily', time });
const weekly = (weekday: number, time: string): ScheduleSpec => ({ kind: 'weekly', weekday, time });
const WORKDAYS: ScheduleSpec = { kind: 'weekdays', time: '09:00' };
const HOURLY: ScheduleSpec = { kind: 'interval', minutes: 60 };
const ONCE: ScheduleSpec = { kind: 'once', at: Date.parse('2027-03-01T08:00Z') };

const [BERLIN, NUUK] = ['Europe/Berlin', 'America/Nuuk'];

// From a moment on the local clock, every next run after the other.
test.each([
  ['a day later from the very minute on', BERLIN, at('09:00'), '2027-03-01T09:00', '03-02T09:00'],
  ['today until then', BERLIN, at('09:00'), '2027-03-01T08:59:59.999', '03-01T09:00'],
  ['over the weekend', BERLIN, WORKDAYS, '2027-03-05T08:00', '03-05T09:00 03-08T09:00'],
  ['on Sundays', BERLIN, weekly(0, '09:00'), '2027-03-07T10:00', '03-14T09:00 03-21T09:00'],
  [
    'later where the clock skips it',
    BERLIN,
    at('02:30'),
    '2027-03-27T12:00',
    '03-28T03:30 03-29T02:30',
  ],
  ['once where it comes twice', BERLIN, at('02:30'), '2027-10-30T12:00', '10-31T02:30 11-01T02:30'],
  ['by elapsed time', BERLIN, HOURLY, '2027-03-28T01:59', '03-28T03:59 03-28T04:59'],
  ['at one moment', BERLIN, ONCE, '2027-03-01T08:59', '03-01T09:00 never'],
  ['never by itself', BERLIN, { kind: 'manual' }, '2027-03-01T08:59', 'never'],
  // On 27 March the clock goes from 23:00 to midnight.
  [
    'of a Saturday, after midnight',
    NUUK,
    weekly(6, '23:30'),
    '2027-03-27T12:00',
    '03-28T00:30 04-03T23:30',
  ],
  ['yesterday’s, still ahead', NUUK, at('23:30'), '2027-03-28T00:10', '03-28T00:30 03-28T23:30'],
  ['of a Sunday, once', NUUK, weekly(0, '23:30'), '2027-03-27T12:00', '03-28T23:30 04-04T23:30'],
] as const)('runs %s', (_, zone, schedule, start, expected) => {
  vi.stubEnv('TZ', zone);
  let from: number | null = parseLocalScheduleDateTime(start);
  const runs = expected.split(' ').map(() => {
    from = from && nextRunAfter(schedule, from);
    return from ? localScheduleDateTime(from).slice('2027-'.length) : 'never';
  });
  expect(runs.join(' ')).toBe(expected);
});

test('the first of two equal times on the clock counts', () => {
  vi.stubEnv('TZ', BERLIN);
  const run = nextRunAfter(at('02:30'), Date.parse('2027-10-30T12:00Z'));
  expect(run).toBe(Date.parse('2027-10-31T00:30Z'));
});

test.each([
  ['2030-05-20T14:30', '2030-05-20T14:30'],
  ['2030-05-20T14:30:00.000', '2030-05-20T14:30'],
  ['2030-05-20T14:00:30', '2030-05-20T14:00:30'],
  ['2030-05-20T14:30:00.5', '2030-05-20T14:30:00.500'],
  ['2030-05-20T14:30Z', null],
  ['2030-05-20T14:30+03:00', null],
  ['2030-05-20 14:30', null],
  ['2030-05-20', null],
  ['2030-02-30T10:00', null],
  ['2030-05-20T14:30:00.0001', null],
  ['2027-03-28T02:30', null],
])('reads the local time %s as %s', (text, read) => {
  vi.stubEnv('TZ', BERLIN);
  const moment = parseLocalScheduleDateTime(text);
  expect(Number.isNaN(moment) ? null : localScheduleDateTime(moment)).toBe(read);
});
