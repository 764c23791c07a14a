/** The checks of what pages and controlling computers send. Their failures name the field. */
import type { ZodType } from 'zod';
import { isNamedProjectId } from '../../../domain/projects/projects.ts';
import { networkDomain } from '../../../domain/sandbox/network-domain.ts';
import { REASONING_EFFORTS, type ReasoningEffort } from '../../../domain/tasks/task-settings.ts';
import { isIntegerWithin } from '../../../shared/unknown-values.ts';

export { isRecord } from '../../../shared/unknown-values.ts';

const PORT_ID_PATTERN = /^[A-Za-z0-9_.:-]{1,128}$/;
export const MODEL_ID_MAX = 200;
const HOST_PATH_MAX = 1024;
const FOLDER_ID_PATTERN = /^[A-Za-z0-9_-]{1,64}$/;
const UUID = /^[a-f0-9]{8}-(?:[a-f0-9]{4}-){3}[a-f0-9]{12}$/i;

/** A refused value; its message is the reason, which the caller may read. */
export class IpcValidationError extends Error {
  override readonly name = 'IpcValidationError';
}

export function fail(message: string): never {
  throw new IpcValidationError(message);
}

export function str(value: unknown, name: string, max = 4096): string {
  if (typeof value === 'string' && value.length <= max) return value;
  return fail(`${name} must be a string ≤ ${max}`);
}

export function hostPath(value: unknown, name = 'path'): string {
  const path = str(value, name, HOST_PATH_MAX);
  if (path.trim() === '' || path.includes('\0')) return fail(`${name} is not a path`);
  return path;
}

export function id(value: unknown, name = 'id'): string {
  return typeof value === 'string' && PORT_ID_PATTERN.test(value)
    ? value
    : fail(`${name} is not an id`);
}

/** An id that can name a folder. */
export function folderId(value: unknown, name = 'id'): string {
  return typeof value === 'string' && FOLDER_ID_PATTERN.test(value)
    ? value
    : fail(`${name} is not a folder id`);
}

export function uuid(value: unknown, name = 'id'): string {
  return typeof value === 'string' && UUID.test(value) ? value : fail(`${name} is not a uuid`);
}

export function bool(value: unknown, name: string): boolean {
  return typeof value === 'boolean' ? value : fail(`${name} must be a boolean`);
}

export function integer(value: unknown, min: number, max: number, message: string): number {
  return isIntegerWithin(value, min, max) ? value : fail(message);
}

/** A text that says something, without the blanks around it. */
export function filledText(value: unknown, name: string, max: number): string {
  return str(value, name, max).trim() || fail(name);
}

/** The first entries of a list; the rest was allowed to earlier versions. */
export function entriesOf(value: unknown, limit: number, name: string): readonly unknown[] {
  return Array.isArray(value) ? value.slice(0, limit) : fail(name);
}

/** Without encryption only this computer is reached. */
export function httpsUrl(value: unknown, name = 'url'): string {
  const text = str(value, name, 2048);
  const url = URL.parse(text) ?? fail(`${name} is not a URL`);
  const isLocal = url.hostname === 'localhost' || url.hostname === '127.0.0.1';
  const isAllowed = url.protocol === 'https:' || (url.protocol === 'http:' && isLocal);
  return isAllowed ? text : fail(`${name} must be https`);
}

export function oneOf<Value extends string>(
  value: unknown,
  values: readonly Value[],
  message: string,
): Value {
  return values.find(candidate => candidate === value) ?? fail(message);
}

/** Takes one of the words, and names them all when it refuses. */
export function choice<Word extends string>(
  name: string,
  words: readonly Word[],
): (value: unknown) => Word {
  const message = `${name} is not ${words.slice(0, -1).join(', ')} or ${words.at(-1)}`;
  return value => oneOf(value, words, message);
}

/** The value as the schema gives it, for a form whose faults need no words of their own. */
export function formOf<Value>(schema: ZodType<Value>, value: unknown, message: string): Value {
  const result = schema.safeParse(value);
  return result.success ? result.data : fail(message);
}

/** A domain of an allowlist, in the form in which it is kept. */
export function domainEntry(value: unknown): string {
  return networkDomain(str(value, 'domain', 253)) ?? fail('domain');
}

export function namedProjectId(value: unknown): string {
  return isNamedProjectId(value) ? value : fail('project.id');
}

/** The folder of a project that has no id of its own. */
export function projectSourcePath(value: unknown): string {
  const path = hostPath(value, 'projectPath');
  return isNamedProjectId(path) ? fail('projectPath is not a source path') : path;
}

export function reasoningEffort(value: unknown, name: string): ReasoningEffort {
  return oneOf(value, REASONING_EFFORTS, name);
}
