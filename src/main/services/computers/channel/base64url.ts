/** Bytes as text in the way that keys, channel ids and frames travel: exactly one text for any bytes. */

export function b64u(bytes: Uint8Array): string {
  return Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength).toString('base64url');
}

/** Refuses every other spelling of the same bytes, and another `length` than the one asked for. */
export function fromB64u(text: string, length?: number): Buffer {
  const bytes = Buffer.from(text, 'base64url');
  const isExact = bytes.toString('base64url') === text;
  if (!isExact || (length !== undefined && bytes.length !== length)) {
    throw new Error('remote-control-encoding-invalid');
  }
  return bytes;
}
