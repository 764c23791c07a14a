/** Finds the sound in a WAV file of 16-bit samples, the one kind that can be read as it is. */

export interface WavLayout {
  readonly offset: number;
  /** In bytes. */
  readonly length: number;
  readonly channels: number;
  readonly sampleRate: number;
}

const PCM = 1;
const SAMPLE_BYTES = 2;
const CHUNK_HEADER_BYTES = 8;
const FORMAT_BYTES = 16;

type Format = Pick<WavLayout, 'channels' | 'sampleRate'>;

/** Null for any other file, or where the sound begins later than `head` reaches. */
export function readWavLayout(head: Uint8Array, fileSize: number): WavLayout | null {
  if (textAt(head, 0) !== 'RIFF' || textAt(head, 8) !== 'WAVE') return null;
  const view = new DataView(head.buffer, head.byteOffset, head.byteLength);
  let format: Format | null = null;
  let at = 12;
  while (at + CHUNK_HEADER_BYTES <= head.length) {
    const length = view.getUint32(at + 4, true);
    const offset = at + CHUNK_HEADER_BYTES;
    switch (textAt(head, at)) {
      case 'fmt ':
        if (length < FORMAT_BYTES || offset + FORMAT_BYTES > head.length) return null;
        format = plainFormat(view, offset);
        if (!format) return null;
        break;
      case 'data': {
        const isWhole = length > 0 && offset + length <= fileSize;
        if (!format || !isWhole || length % (format.channels * SAMPLE_BYTES) !== 0) return null;
        return { offset, length, ...format };
      }
    }
    // A chunk of an odd length is followed by one more byte.
    at = offset + length + (length % 2);
  }
  return null;
}

function plainFormat(view: DataView, offset: number): Format | null {
  const channels = view.getUint16(offset + 2, true);
  const sampleRate = view.getUint32(offset + 4, true);
  const isPlain =
    view.getUint16(offset, true) === PCM &&
    (channels === 1 || channels === 2) &&
    sampleRate >= 8000 &&
    sampleRate <= 192_000 &&
    view.getUint16(offset + 12, true) === channels * SAMPLE_BYTES &&
    view.getUint16(offset + 14, true) === 8 * SAMPLE_BYTES;
  return isPlain ? { channels, sampleRate } : null;
}

function textAt(bytes: Uint8Array, at: number): string {
  return String.fromCharCode(...bytes.subarray(at, at + 4));
}
