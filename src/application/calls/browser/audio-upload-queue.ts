/** Sends the sound of a recording as it comes, both channels side by side. */
import { SAMPLE_RATE } from '../../../domain/calls/calls.ts';
import type { AudioChannel } from '../../../domain/calls/recording.ts';

const SAMPLE_BYTES = 2;
/** Five seconds of a channel. */
const AUDIO_UPLOAD_BATCH_BYTES = 5 * SAMPLE_RATE * SAMPLE_BYTES;
/** A minute of both. */
const AUDIO_UPLOAD_BACKLOG_BYTES = 120 * SAMPLE_RATE * SAMPLE_BYTES;

export type SendAudio = (channel: AudioChannel, pcm: Uint8Array) => Promise<unknown>;

interface UploadLimits {
  readonly batchBytes: number;
  readonly backlogBytes: number;
}

const LIMITS: UploadLimits = {
  batchBytes: AUDIO_UPLOAD_BATCH_BYTES,
  backlogBytes: AUDIO_UPLOAD_BACKLOG_BYTES,
};

export class AudioUploadQueue {
  readonly #onFail: (error: unknown) => void;
  readonly #limits: UploadLimits;
  readonly #waiting: Record<AudioChannel, Uint8Array[]> = { me: [], them: [] };
  readonly #ended = Promise.withResolvers<void>();
  #send: SendAudio | undefined;
  #sending: Promise<void> | undefined;
  #bytes = 0;
  #isOver = false;

  constructor(onFail: (error: unknown) => void, limits = LIMITS) {
    this.#onFail = onFail;
    this.#limits = limits;
  }

  /** In bytes. */
  get backlog(): number {
    return this.#bytes;
  }

  /** What came before is sent first. */
  connect(send: SendAudio): void {
    this.#send = send;
    this.#start();
  }

  push(channel: AudioChannel, pcm: Uint8Array): void {
    if (this.#isOver || pcm.length === 0) return;
    this.#waiting[channel].push(pcm);
    this.#bytes += pcm.length;
    if (this.#bytes > this.#limits.backlogBytes) this.#fail(new Error('connection-too-slow'));
    else this.#start();
  }

  /** Settles once all that was pushed is sent, or nothing more will be. */
  async flush(): Promise<void> {
    while (this.#sending && !this.#isOver) {
      await Promise.race([this.#sending, this.#ended.promise]);
    }
  }

  cancel(): void {
    this.#isOver = true;
    this.#waiting.me = [];
    this.#waiting.them = [];
    this.#bytes = 0;
    this.#ended.resolve();
  }

  #fail(error: unknown): void {
    if (this.#isOver) return;
    this.cancel();
    this.#onFail(error);
  }

  #start(): void {
    const send = this.#send;
    if (this.#isOver || this.#sending || !send || this.#bytes === 0) return;
    this.#sending = this.#sendAll(send)
      .catch(error => this.#fail(error))
      .finally(() => {
        this.#sending = undefined;
      });
  }

  async #sendAll(send: SendAudio): Promise<void> {
    while (!this.#isOver && this.#bytes > 0) {
      await Promise.all([this.#sendBatch(send, 'me'), this.#sendBatch(send, 'them')]);
    }
  }

  async #sendBatch(send: SendAudio, channel: AudioChannel): Promise<void> {
    const batch = this.#take(channel);
    if (batch) await send(channel, batch);
  }

  /** Whole chunks as far as they fit, else the beginning of the first. */
  #take(channel: AudioChannel): Uint8Array | null {
    const { batchBytes } = this.#limits;
    const waiting = this.#waiting[channel];
    const [first] = waiting;
    if (!first) return null;
    let batch: Uint8Array;
    if (first.length > batchBytes) {
      const cut = batchBytes - (batchBytes % SAMPLE_BYTES);
      batch = first.subarray(0, cut);
      waiting[0] = first.subarray(cut);
    } else {
      let size = 0;
      const count = waiting.findIndex(chunk => {
        size += chunk.length;
        return size > batchBytes;
      });
      batch = joined(waiting.splice(0, count < 0 ? waiting.length : count));
    }
    this.#bytes -= batch.length;
    return batch;
  }
}

function joined(chunks: readonly Uint8Array[]): Uint8Array {
  const [only] = chunks;
  if (only && chunks.length === 1) return only;
  const whole = new Uint8Array(chunks.reduce((sum, { length }) => sum + length, 0));
  let at = 0;
  for (const chunk of chunks) {
    whole.set(chunk, at);
    at += chunk.length;
  }
  return whole;
}
