import { hash } from 'node:crypto';
import { canonicalJson } from '../canonical-json.ts';

/** The SHA-256 of a JSON value, in hexadecimal digits: the same whatever the order of its keys. */
export function digestOf(value: unknown): string {
  return hash('sha256', canonicalJson(value));
}
