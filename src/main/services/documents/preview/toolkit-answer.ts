/** Reads what the toolkit's command for previews has printed. */
import { basename, dirname, isAbsolute, resolve } from 'node:path';
import type { ImageNote, SheetsPreview } from '../../../../domain/documents/document-preview.ts';
import { isIntegerWithin, isRecord } from '../../../../shared/unknown-values.ts';
import { parseSheets } from './parse-sheets.ts';

export const DETAIL_CHARS = 500;

/** A preview as it lies in its folder. */
export type MadePreview =
  | { readonly kind: 'pdf' | 'html'; readonly name: string }
  | { readonly kind: 'image'; readonly name: string; readonly note: ImageNote }
  | SheetsPreview
  | { readonly kind: 'none'; readonly reason: 'unsupported'; readonly detail?: string };

export interface FailedPreview {
  readonly kind: 'none';
  readonly reason: 'failed';
  readonly detail?: string;
}

export function readToolkitAnswer(output: string, folder: string): MadePreview | FailedPreview {
  const answer = parseLastLine(output);
  if (!answer) return failed('bad toolkit output');
  const { kind } = answer;
  switch (kind) {
    case 'pdf':
    case 'html':
    case 'image': {
      const name = nameInside(folder, answer.path);
      if (name === null) return failed('preview outside its folder');
      return kind === 'image' ? { kind, name, note: imageNote(answer.note) } : { kind, name };
    }
    case 'sheet':
      return readSheets(answer);
    default: {
      const detail =
        typeof answer.reason === 'string' ? { detail: answer.reason.slice(0, DETAIL_CHARS) } : {};
      return { kind: 'none', reason: kind === 'none' ? 'unsupported' : 'failed', ...detail };
    }
  }
}

export function failed(detail: string): FailedPreview {
  return { kind: 'none', reason: 'failed', detail: detail.slice(0, DETAIL_CHARS) };
}

export function imageNote(value: unknown): ImageNote {
  return value === 'page' ? 'page' : 'thumbnail';
}

export function isBareName(name: string): boolean {
  return name !== '' && name !== '.' && name !== '..' && basename(name) === name;
}

function parseLastLine(output: string): Readonly<Record<string, unknown>> | null {
  try {
    const value: unknown = JSON.parse(output.trim().split('\n').at(-1) ?? '');
    return isRecord(value) ? value : null;
  } catch {
    return null;
  }
}

function nameInside(folder: string, path: unknown): string | null {
  if (typeof path !== 'string') return null;
  const name = basename(path);
  const isInside = isAbsolute(path) ? resolve(dirname(path)) === resolve(folder) : path === name;
  return isInside && isBareName(name) ? name : null;
}

function readSheets({ sheets: given, totalSheets }: Readonly<Record<string, unknown>>) {
  const sheets = parseSheets(given);
  if (!sheets || !Array.isArray(given)) return failed('bad sheets');
  const isTotal = isIntegerWithin(totalSheets, given.length, Number.MAX_SAFE_INTEGER);
  const omittedSheets = (isTotal ? totalSheets : given.length) - sheets.length;
  return { kind: 'sheet', sheets, ...(omittedSheets > 0 && { omittedSheets }) } as const;
}
