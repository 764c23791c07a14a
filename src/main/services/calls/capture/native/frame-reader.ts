/** Cuts the output of the capture helper into its frames: a kind, a length, and so many bytes. */

export const FRAME = { json: 0, me: 1, them: 2 } as const;
const HEADER_BYTES = 5;
const MAX_FRAME_BYTES = 4 * 1024 * 1024;

export interface Frame {
  readonly kind: number;
  readonly payload: Uint8Array;
}

export class FrameReader {
  #rest = Buffer.alloc(0);

  /** The frames that are complete now. Fails at one that no helper of ours would send. */
  *read(bytes: Uint8Array): Generator<Frame> {
    this.#rest = Buffer.concat([this.#rest, bytes]);
    while (this.#rest.length >= HEADER_BYTES) {
      const length = this.#rest.readUInt32LE(1);
      if (length > MAX_FRAME_BYTES) throw new Error('tarn-audio: frame too large');
      const end = HEADER_BYTES + length;
      if (this.#rest.length < end) return;
      const frame = {
        kind: this.#rest.readUInt8(0),
        payload: this.#rest.subarray(HEADER_BYTES, end),
      };
      this.#rest = this.#rest.subarray(end);
      yield frame;
    }
  }
}
