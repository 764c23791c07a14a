/** Days and months as they begin where the user is, also around a change of the clocks. */

/** Minutes east of UTC: always the same, or as they are at an instant. */
export type UtcOffset = number | ((instant: number) => number);

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

export class LocalCalendar {
  readonly #offset: (instant: number) => number;

  constructor(offset: UtcOffset) {
    const minutes = typeof offset === 'number' ? () => offset : offset;
    this.#offset = instant => minutes(instant) * MINUTE;
  }

  /** When the day of the instant began. */
  dayOf(instant: number): number {
    const date = this.#dateOf(instant);
    return this.#beginningOf(date.setUTCHours(0, 0, 0, 0));
  }

  /** `day` is a day's beginning. From its midst, days of 23 or 25 hours don't shift the count. */
  daysBefore(day: number, count: number): number {
    return this.dayOf(day + 12 * HOUR - count * DAY);
  }

  /** How many days lie between the beginnings of two. */
  daysBetween(earlier: number, later: number): number {
    return Math.round((later - earlier) / DAY);
  }

  /** When the month of the instant began, or one that many months before it. */
  monthOf(instant: number, monthsBefore = 0): number {
    const date = this.#dateOf(instant);
    return this.#beginningOf(Date.UTC(date.getUTCFullYear(), date.getUTCMonth() - monthsBefore, 1));
  }

  monthsBetween(earlier: number, later: number): number {
    const [from, to] = [this.#dateOf(earlier), this.#dateOf(later)];
    const years = to.getUTCFullYear() - from.getUTCFullYear();
    return years * 12 + to.getUTCMonth() - from.getUTCMonth();
  }

  /** Its UTC fields are the local ones. */
  #dateOf(instant: number): Date {
    return new Date(instant + this.#offset(instant));
  }

  /** `date` is the day's midnight as if it were in UTC. */
  #beginningOf(date: number): number {
    const midnight = date - this.#offset(date - this.#offset(date));
    const offset = this.#offset(midnight);
    // Where clocks go forward at midnight the day begins at one; the hour before is not its own.
    return midnight + offset < date ? date - offset : midnight;
  }
}
