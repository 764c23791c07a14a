/** Moments as texts that people, forms and agents write: 2030-05-20T14:30. */

/** On this computer's clock; seconds and their fraction only where there are some. */
export function localScheduleDateTime(at: number): string {
  const date = new Date(at);
  const day = [padded(date.getFullYear(), 4), padded(date.getMonth() + 1), padded(date.getDate())];
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(part => padded(part));
  const text = `${day.join('-')}T${time.join(':')}.${padded(date.getMilliseconds(), 3)}`;
  return text.replace(/(:00)?\.000$/, '');
}

/** To the minute, as people write it: 2030-05-20 14:30. */
export function localMoment(at: number): string {
  return localScheduleDateTime(at).slice(0, 'YYYY-MM-DDTHH:MM'.length).replace('T', ' ');
}

/** NaN for what is no such text, and for a time that the clock skips on that day. */
export function parseLocalScheduleDateTime(text: string): number {
  const at = Date.parse(text);
  // The runtime takes more than it should: 30 February, and days without a time.
  const isExact = !Number.isNaN(at) && shortest(localScheduleDateTime(at)) === shortest(text);
  return isExact ? at : Number.NaN;
}

/**
 * The moment that a text names: on this computer's clock, or in the time zone at the text's end.
 * NaN for what is none.
 */
export function parseScheduleDateTime(text: string): number {
  const [, local = '', zone] = /^(.*?)(Z|[+-]\d\d:\d\d)?$/.exec(text) ?? [];
  if (!zone) return parseLocalScheduleDateTime(text);
  // The runtime would read 30 February as 2 March.
  const shown = Date.parse(`${local}Z`);
  const isDate =
    !Number.isNaN(shown) && local.startsWith(new Date(shown).toISOString().slice(0, 16));
  return isDate ? Date.parse(text) : Number.NaN;
}

function shortest(text: string): string {
  return text
    .replace(/(\.\d*?)0+$/, '$1')
    .replace(/\.$/, '')
    .replace(/(T\d\d:\d\d):00$/, '$1');
}

function padded(value: number, length = 2): string {
  return String(value).padStart(length, '0');
}
