import { expect, test } from 'vitest';
import { LocalCalendar } from './local-calendar.ts';

const HOUR = 3_600_000;

/** Their clocks change at different hours, some at midnight itself. */
test.each(['Europe/Berlin', 'America/Santiago', 'Asia/Beirut', 'America/Havana'])(
  'every day of a year in %s begins with its first moment',
  zone => {
    const format = new Intl.DateTimeFormat('sv', {
      timeZone: zone,
      dateStyle: 'short',
      timeStyle: 'medium',
    });
    const localTime = (instant: number) => format.format(instant);
    const localDate = (instant: number) => localTime(instant).slice(0, 10);
    const calendar = new LocalCalendar(
      instant => (Date.parse(`${localTime(instant).replace(' ', 'T')}Z`) - instant) / 60_000,
    );
    const today = calendar.dayOf(Date.UTC(2025, 0, 15, 12));
    const days = Array.from({ length: 400 }, (_, back) => calendar.daysBefore(today, back));
    expect(new Set(days.map(localDate)).size).toBe(400);
    for (const day of days) {
      expect(localDate(day - 1)).not.toBe(localDate(day));
      expect(calendar.dayOf(day + 22 * HOUR)).toBe(day);
    }
    for (const back of [0, 1, 12]) {
      expect(localDate(calendar.monthOf(today, back))).toMatch(/-01$/);
    }
  },
);
