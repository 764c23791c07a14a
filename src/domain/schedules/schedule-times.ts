/** Moments as texts that people, forms and agents write: 2030-05-20T14:30. */

/** On this computer's clock; seconds and their fraction only where there are some. */
export function localScheduleDateTime(at: number): string {
  const date = new Date(at);
  const day = [padded(date.getFullYear(), 4), padded(date.getMonth() + 1), padded(date.getDate())];
  const time = [date.getHours(), date.getMinutes(), date.getSeconds()].map(part => padded(part));
  const text = `${day.join('-')}T${time.join(':')}.${padded(date.getMilliseconds(), 3)}`;
  return text.replace(/(:00)?\.000$/, '');
}

/** NaN for what is no such text, and for a time that the clock skips on that day. */
export function parseLocalScheduleDateTime(text: string): number {
  const at = Date.parse(text);
  // The runtime takes more than it should: 30 February, and days without a time.
  const isExact = !Number.isNaN(at) && shortest(localScheduleDateTime(at)) === shortest(text);
  return isExact ? at : Number.NaN;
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
