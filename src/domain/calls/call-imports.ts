/** Which audio and video files can become calls, and what such a call is called. */
import { cutText, onOneLine } from '../../shared/plain-text.ts';
import type { TranscriptionError } from './transcription-errors.ts';

export const IMPORT_EXTENSIONS = [
  'wav',
  'mp3',
  'm4a',
  'aac',
  'mp4',
  'm4v',
  'mov',
  'webm',
  'weba',
  'mkv',
  'ogg',
  'oga',
  'opus',
  'flac',
  '3gp',
] as const;
export const IMPORT_MAX_BYTES = 1024 ** 3;
export const IMPORT_MAX_SECONDS = 4 * 3600;
export const IMPORT_MIN_SECONDS = 1;
const TITLE_CHARS = 120;

/** What stands for the app of an imported call. */
export const IMPORT_APP_NAMES = { ru: 'Импорт', en: 'Import' } as const;

/** What the page knows of a file whose sound it decodes. */
export interface ImportFileInfo {
  readonly name: string;
  /** The media type; may be empty. */
  readonly type: string;
  readonly size: number;
  readonly durationSec: number;
}

/** Why a file can't be imported. Its duration is null until it is known. */
export function importProblem(
  file: Omit<ImportFileInfo, 'durationSec'>,
  durationSec: number | null,
): TranscriptionError | null {
  if (!isMedia(file)) return 'import-type';
  if (file.size <= 0) return 'import-empty';
  if (file.size > IMPORT_MAX_BYTES) return 'import-too-large';
  if (durationSec === null) return null;
  if (!Number.isFinite(durationSec) || durationSec < IMPORT_MIN_SECONDS) return 'import-empty';
  return durationSec > IMPORT_MAX_SECONDS ? 'import-too-long' : null;
}

function isMedia({ name, type }: Pick<ImportFileInfo, 'name' | 'type'>): boolean {
  const extension = extensionOf(name.trim());
  return (
    IMPORT_EXTENSIONS.some(known => known === extension) &&
    (type === '' || /^(?:audio\/|video\/|application\/octet-stream$)/i.test(type))
  );
}

/** The file's name in words: "Team_sync_2024.mp4" becomes "Team sync 2024". */
export function importTitle(fileName: string): string {
  const name = withoutFolder(fileName);
  const bare = name.slice(0, name.length - dottedExtensionOf(name).length);
  return cutText(onOneLine(bare.replace(/_+/g, ' ')) || fileName, TITLE_CHARS);
}

/** In lower case; empty where there is none. */
function extensionOf(name: string): string {
  return dottedExtensionOf(name).slice(1).toLowerCase();
}

export function withoutFolder(path: string): string {
  return path.slice(Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\')) + 1);
}

function dottedExtensionOf(name: string): string {
  return /\.[a-z\d]{1,8}$/i.exec(name)?.[0] ?? '';
}
