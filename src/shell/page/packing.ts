/**
 * Values on their way between a page and the main process. They travel as JSON text, with what
 * JSON would lose marked in it and the byte arrays beside it.
 */
export interface Packed {
  readonly text: string;
  readonly bytes: readonly Uint8Array[];
}

/** An object with this key is one of our marks; an honest one that has the key is wrapped. */
const MARK = '$';
const LOST_NUMBERS: ReadonlyMap<unknown, number> = new Map([
  ['NaN', Number.NaN],
  ['Infinity', Number.POSITIVE_INFINITY],
  ['-Infinity', Number.NEGATIVE_INFINITY],
  ['-0', -0],
]);
/** Deeper than any honest value, and shallow enough to be told from one that holds itself. */
const DEPTH_MAX = 1000;

export function pack(value: unknown): Packed {
  const bytes: Uint8Array[] = [];
  return { text: JSON.stringify(marked(value, bytes, 0)), bytes };
}

export function unpack({ text, bytes }: Packed): unknown {
  const value = JSON.parse(text);
  return text.includes(`{"${MARK}":`) ? unmarked(value, bytes) : value;
}

function marked(value: unknown, bytes: Uint8Array[], depth: number): unknown {
  switch (typeof value) {
    case 'string':
    case 'boolean':
      return value;
    case 'undefined':
      return { [MARK]: 'undefined' };
    case 'number':
      if (Number.isFinite(value) && !Object.is(value, -0)) return value;
      return { [MARK]: Object.is(value, -0) ? '-0' : String(value) };
    case 'object':
      return value === null ? null : markedObject(value, bytes, depth + 1);
    default:
      throw new TypeError(`a ${typeof value} cannot be sent`);
  }
}

function markedObject(value: object, bytes: Uint8Array[], depth: number): unknown {
  if (depth > DEPTH_MAX) throw new TypeError('a value that holds itself cannot be sent');
  if (value instanceof Uint8Array) return { [MARK]: 'bytes', at: bytes.push(value) - 1 };
  if (value instanceof Date) return { [MARK]: 'date', time: marked(value.getTime(), bytes, depth) };
  if (Array.isArray(value)) return markedList(value, bytes, depth);
  const kind = Object.prototype.toString.call(value);
  if (kind !== '[object Object]') throw new TypeError(`${kind} cannot be sent`);
  const record = markedRecord(value as Record<string, unknown>, bytes, depth);
  return MARK in record ? { [MARK]: 'object', entries: Object.entries(record) } : record;
}

/** Here and below only what holds a mark is copied: most values have none. */
function markedList(
  list: readonly unknown[],
  bytes: Uint8Array[],
  depth: number,
): readonly unknown[] {
  let copy: unknown[] | undefined;
  for (let at = 0; at < list.length; at += 1) {
    const item = marked(list[at], bytes, depth);
    if (item === list[at]) continue;
    copy ??= [...list];
    copy[at] = item;
  }
  return copy ?? list;
}

function markedRecord(
  record: Readonly<Record<string, unknown>>,
  bytes: Uint8Array[],
  depth: number,
): Readonly<Record<string, unknown>> {
  let copy: Record<string, unknown> | undefined;
  // Several times faster than a walk over `Object.keys`, which tells in a long chat.
  for (const key in record) {
    const own = record[key];
    const value = marked(own, bytes, depth);
    if (value === own) continue;
    copy ??= { ...record };
    copy[key] = value;
  }
  return copy ?? record;
}

/** Works on the freshly parsed value itself. */
function unmarked(value: unknown, bytes: readonly Uint8Array[]): unknown {
  if (!isObject(value)) return value;
  if (Object.hasOwn(value, MARK)) return meaningOf(value, bytes);
  for (const key of Object.keys(value)) value[key] = unmarked(value[key], bytes);
  return value;
}

function meaningOf(mark: Record<string, unknown>, bytes: readonly Uint8Array[]): unknown {
  switch (mark[MARK]) {
    case 'undefined':
      return undefined;
    case 'bytes':
      return bytes[Number(mark.at)];
    case 'date':
      return new Date(Number(unmarked(mark.time, bytes)));
    case 'object':
      return Object.fromEntries(unmarked(mark.entries, bytes) as [string, unknown][]);
    default:
      return LOST_NUMBERS.get(mark[MARK]);
  }
}

function isObject(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}
