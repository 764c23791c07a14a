/** Reads the bytes of a server's file as the editor shows them. */
import { isUtf8 } from 'node:buffer';
import type { TextRead } from '../../../../domain/files/file-listings.ts';
import { MAX_EDIT_BYTES } from '../../../../domain/files/preview-kind.ts';

/**
 * Text only where saving it gives the same bytes again, mark of the byte order included: in another
 * encoding, letters would be lost for good.
 */
export function readServerText(bytes: Uint8Array): TextRead {
  const size = bytes.length;
  if (!isUtf8(bytes) || bytes.includes(0)) return { kind: 'binary', size };
  const truncated = size > MAX_EDIT_BYTES;
  const decoder = new TextDecoder('utf-8', { ignoreBOM: true });
  // As part of a stream, a letter that was cut in two is held back.
  const text = decoder.decode(bytes.subarray(0, MAX_EDIT_BYTES), { stream: truncated });
  return { kind: 'text', text, size, truncated };
}
