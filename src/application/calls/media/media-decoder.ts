/** The sound of a file as transcription takes it: 16-bit mono of 16,000 samples a second. */
export interface DecodedMedia {
  readonly durationSec: number;
  /** Decoded as they are asked for. They end early, without a failure, once it was cancelled. */
  readonly chunks: AsyncIterable<Uint8Array>;
}

export interface MediaDecoder {
  /**
   * Fails with "import-decode" where the sound can't be read; `chunks` can do so too. No chunk is
   * longer than `chunkBytes`. What decodes it is held until `signal` is aborted.
   */
  decode(file: File, chunkBytes: number, signal: AbortSignal): Promise<DecodedMedia>;
}
