import { isRecord } from './unknown-values.ts';

const DEPTH_MAX = 32;

/** One text for each JSON value, whatever the order of its keys. What has no JSON form reads null. */
export function canonicalJson(value: unknown): string {
  return canonical(value, 0);
}

function canonical(value: unknown, depth: number): string {
  if (depth > DEPTH_MAX) throw new Error('remote-payload-too-deep');
  if (Array.isArray(value)) {
    return `[${value.map(entry => canonical(entry, depth + 1)).join(',')}]`;
  }
  if (!isRecord(value)) return JSON.stringify(value) ?? 'null';
  const members = Object.keys(value)
    .sort()
    .map(key => `${JSON.stringify(key)}:${canonical(value[key], depth + 1)}`);
  return `{${members.join(',')}}`;
}
