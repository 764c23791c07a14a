/** Names for files that every supported operating system accepts. */
import { withoutTrailing } from '../../shared/plain-text.ts';
import { readablePath } from '../servers/remote-workspace-path.ts';

export const FILE_NAME_CHARS = 80;
const FILE_NAME_BYTES = 255;

/** What some system refuses in a name, and marks that would show it in another order. */
const REFUSED =
  // biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are refused
  /[\\/:*?"<>|\u0000-\u001f\u007f\u200e\u200f\u202a-\u202e\u2066-\u2069]/;

/** Devices of Windows: a file of that name, whatever its extension, can't be made there. */
export const WINDOWS_RESERVED_NAME = /^(?:con|prn|aux|nul|com[1-9]|lpt[1-9])(?:\.|$)/i;

const REFUSED_RUN = new RegExp(`${REFUSED.source}+`, 'g');

export interface FileNameRoom {
  readonly maxChars?: number;
  /** What the caller will add to the name: an extension, a number. */
  readonly affixBytes?: number;
}

/** The fallback stands where nothing of the title can be used. */
export function safeFileName(
  title: string | undefined,
  fallback: string,
  { maxChars = FILE_NAME_CHARS, affixBytes = 0 }: FileNameRoom = {},
): string {
  const maxBytes = FILE_NAME_BYTES - affixBytes;
  const plain = (title ?? '').replace(REFUSED_RUN, ' ').replace(/\s+/g, ' ');
  const name = clipName(plain.replace(/^[. ]+/, ''), maxChars, maxBytes);
  if (name === '') return fallback;
  return WINDOWS_RESERVED_NAME.test(name) ? `_${clipName(name, maxChars, maxBytes - 1)}` : name;
}

/** Counts characters as code points and bytes as UTF-8; no name ends in dots or blanks. */
export function clipName(text: string, maxChars: number, maxBytes: number): string {
  let end = 0;
  let chars = 0;
  let bytes = 0;
  for (const char of text) {
    chars += 1;
    bytes += utf8Length(char);
    if (chars > maxChars || bytes > maxBytes) break;
    end += char.length;
  }
  return withoutTrailing(text.slice(0, end), /[.\s]/).trimStart();
}

/** In lower case and without its dot; empty for hidden files that have no other dot. */
export function fileExtension(path: string): string {
  const name = lastSegment(path);
  const dot = name.lastIndexOf('.');
  return dot > 0 ? name.slice(dot + 1).toLowerCase() : '';
}

/** The name of the file or folder, whichever system wrote the path; the workspace on a server has none. */
export function lastSegment(path: string): string {
  return (
    readablePath(path)
      .split(/[\\/]/)
      .findLast(segment => segment !== '') ?? ''
  );
}

function utf8Length(char: string): number {
  const code = char.codePointAt(0) ?? 0;
  if (code < 0x80) return 1;
  if (code < 0x800) return 2;
  return code < 0x10000 ? 3 : 4;
}
