/** The parsers that the arguments of several port methods share; each names its field. */
import { z } from 'zod';
import { bool, fail, folderId, id, str } from './ipc-validate.ts';

/** Long enough for the address of a server's file; one of this computer is checked again. */
const PORT_PATH_MAX = 8192;
const REMOTE_PATH_MAX = 4096;
const FILE_LIST_MAX = 5000;

const textQuerySchema = z.strictObject({
  text: z.string().min(1).max(1000),
  caseSensitive: z.boolean(),
  regexp: z.boolean(),
  wholeWord: z.boolean(),
  /** Globs with commas between them. */
  include: z.string().max(1000),
  exclude: z.string().max(1000),
});

export function text(max = 4096, name = 'text'): (value: unknown) => string {
  return value => str(value, name, max);
}

export const path = text(PORT_PATH_MAX, 'path');
export const remotePath = text(REMOTE_PATH_MAX, 'path');

/** A chat whose id also names its folder. */
export function chatId(value: unknown): string {
  return folderId(value, 'chatId');
}

export function identifier(name: string): (value: unknown) => string {
  return value => id(value, name);
}

export function flag(name: string): (value: unknown) => boolean {
  return value => bool(value, name);
}

/** What a caller names one start or one save by. */
export function requestId(value: unknown): string {
  return id(value, 'requestId');
}

export function textQuery(value: unknown): z.infer<typeof textQuerySchema> {
  return textQuerySchema.parse(value);
}

export function pathList(value: unknown): readonly string[] {
  if (!Array.isArray(value) || value.length > FILE_LIST_MAX) return fail('invalid files');
  return value.map(path);
}
