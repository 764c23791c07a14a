import { lastSegment, safeFileName } from '../../../domain/files/file-names.ts';

const ATTACHMENT_NAME_CHARS = 120;
/** Random bytes in front of a pasted copy's name, written in hexadecimal digits and a hyphen. */
export const PASTED_ID_BYTES = 6;
const PASTED_PREFIX_BYTES = 2 * PASTED_ID_BYTES + 1;
const EXTENSION = /(?<=.)\.[\p{L}\p{N}]{1,16}$/su;

interface NameLimits {
  readonly maxChars?: number;
  /** Bytes that whoever stores the file puts in front of the name. */
  readonly prefixBytes?: number;
}

/** A name that every file system takes, whatever a page called the file; it keeps its extension. */
export function attachmentFileName(
  name: string,
  { maxChars = ATTACHMENT_NAME_CHARS, prefixBytes = PASTED_PREFIX_BYTES }: NameLimits = {},
): string {
  const last = lastSegment(name);
  const extension = EXTENSION.exec(last)?.[0] ?? '';
  const stem = safeFileName(last.slice(0, last.length - extension.length), 'file', {
    maxChars: maxChars - extension.length,
    affixBytes: prefixBytes + Buffer.byteLength(extension),
  });
  return `${stem}${extension}`;
}
