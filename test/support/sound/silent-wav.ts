const SAMPLE_RATE = 3000;
const HEADER_BYTES = 44;
/** Of 8-bit sound. */
const SILENCE = 128;

/** As small as a player takes it. Made in pages, too. */
export function silentWav(seconds: number): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(HEADER_BYTES + seconds * SAMPLE_RATE).fill(SILENCE);
  const head = new DataView(bytes.buffer);
  const write = (at: number, text: string) => bytes.set(new TextEncoder().encode(text), at);
  write(0, 'RIFF');
  head.setUint32(4, bytes.length - 8, true);
  write(8, 'WAVEfmt ');
  head.setUint32(16, 16, true);
  head.setUint16(20, 1, true);
  head.setUint16(22, 1, true);
  head.setUint32(24, SAMPLE_RATE, true);
  head.setUint32(28, SAMPLE_RATE, true);
  head.setUint16(32, 1, true);
  head.setUint16(34, 8, true);
  write(36, 'data');
  head.setUint32(40, bytes.length - HEADER_BYTES, true);
  return bytes;
}
