/** JSON for port calls between a page and its host: bytes and absent values survive the trip. */
import { fromBase64, toBase64 } from '../base64.ts';
import { mapValues } from '../map-values.ts';
import { isRecord } from '../unknown-values.ts';

/** No key of our records begins so. */
const BYTES = '\0bytes';
const ABSENT = '\0undefined';

export function encodePortJson(value: unknown): string {
  return JSON.stringify(marked(value));
}

/** Throws for what isn't JSON. */
export function decodePortJson(text: string): unknown {
  return unmarked(JSON.parse(text));
}

function marked(value: unknown): unknown {
  if (value === undefined) return { [ABSENT]: true };
  if (value instanceof Uint8Array) return { [BYTES]: toBase64(value) };
  if (Array.isArray(value)) return Array.from(value, marked);
  // Whatever writes itself, such as a date, does so here as well.
  return isRecord(value) && !('toJSON' in value) ? mapValues(value, marked) : value;
}

function unmarked(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(unmarked);
  if (!isRecord(value)) return value;
  const keys = Object.keys(value);
  if (keys.length === 1) {
    const bytes = value[BYTES];
    if (typeof bytes === 'string') return fromBase64(bytes);
    if (value[ABSENT] === true) return undefined;
  }
  return mapValues(value, unmarked);
}
