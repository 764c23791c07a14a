/**
 * The later life of a recording: compressed once it is transcribed, and deleted when its time is up.
 * The call itself stays.
 */
import type { CallRecord } from '../../../../domain/calls/call-record.ts';
import type { RetentionDays } from '../../../../domain/calls/transcription-state.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import type { CallStore } from '../store/call-store.ts';
import { CallAudioStore, type CallCodec } from './call-audio-store.ts';

const DAY_MS = 24 * 3600 * 1000;

export interface RecordingArchiveOptions {
  readonly store: CallStore;
  readonly closing: () => boolean;
  readonly now: () => number;
  readonly log: (line: string) => void;
  /** Makes the addresses at which the folder's recording is played lead nowhere. */
  readonly unserve: (folder: string) => void;
  readonly codec: CallCodec | null;
  /** Whether the call is being transcribed. */
  readonly inUse: (callId: string) => boolean;
}

export class RecordingArchive {
  readonly files: CallAudioStore;
  readonly #options: RecordingArchiveOptions;
  readonly #turns = new SerialQueue();
  /** Marked as expired before this start; their audio may still be there. */
  readonly #marked: Set<string>;
  #timer: NodeJS.Timeout | undefined;
  #sweep: Promise<void> | undefined;
  #isAskedAgain = false;

  constructor(options: RecordingArchiveOptions) {
    const { store, codec, log } = options;
    this.#options = options;
    this.files = new CallAudioStore({ dir: id => store.callDir(id), codec, log });
    const marked = store.all().filter(call => call.audio === 'expired');
    this.#marked = new Set(marked.map(call => call.id));
  }

  /** Sweeps now and then every day. */
  start(): void {
    this.sweep();
    this.#timer = setInterval(() => this.sweep(), DAY_MS);
    this.#timer.unref();
  }

  dispose(): void {
    clearInterval(this.#timer);
  }

  /** Never fails: the next sweep tries again. */
  compress(callId: string): Promise<void> {
    return this.#inTurn(callId, () => this.#compress(callId));
  }

  /** Deletes and compresses what is due, by the setting as it is then. Never fails. */
  sweep(): Promise<void> {
    if (this.#sweep) {
      this.#isAskedAgain = true;
      return this.#sweep;
    }
    this.#sweep = this.#passes().finally(() => {
      this.#sweep = undefined;
    });
    return this.#sweep;
  }

  async #passes(): Promise<void> {
    do {
      this.#isAskedAgain = false;
      const { store, now, closing } = this.#options;
      const start = now();
      for (const { id } of store.all()) {
        if (closing()) return;
        await this.#inTurn(id, () => this.#tidy(id, start));
      }
    } while (this.#isAskedAgain);
  }

  async #tidy(id: string, now: number): Promise<void> {
    const { store, inUse, unserve, log } = this.#options;
    const call = store.get(id);
    if (!call || inUse(id) || store.isRemoving(id)) return;
    if (!this.#marked.has(id) && !audioExpired(call, store.state.retentionDays, now)) {
      await this.#compress(id);
      return;
    }
    try {
      unserve(store.callDir(id));
      await this.files.expire(id);
    } catch (error) {
      log(`transcription: expire call ${id}: ${messageOf(error)}`);
      return;
    }
    this.#marked.delete(id);
    if (store.get(id)?.audio !== 'expired') store.update(id, { audio: 'expired' });
  }

  async #compress(id: string): Promise<void> {
    const { store, inUse, closing } = this.#options;
    const isWaiting = () => {
      const call = store.get(id);
      return call?.status === 'ready' && !call.audio && !store.isRemoving(id);
    };
    if (!isWaiting()) return;
    const isCompressed = await this.files.compress(id, () => inUse(id) || !isWaiting());
    if (isCompressed && !closing() && isWaiting()) store.update(id, { audio: 'opus' });
  }

  /** Nothing else happens to the same call's audio meanwhile. */
  async #inTurn(id: string, work: () => Promise<void>): Promise<void> {
    try {
      await this.#turns.run(id, work);
    } catch (error) {
      this.#options.log(`transcription: recording of call ${id}: ${messageOf(error)}`);
    }
  }
}

/** The time counts from the end of the call. What waits to be transcribed never expires. */
function audioExpired(call: CallRecord, days: RetentionDays, now: number): boolean {
  if (days === null || call.audio === 'expired') return false;
  if (call.status !== 'ready' && call.status !== 'failed') return false;
  return call.startedAt + call.durationSec * 1000 + days * DAY_MS <= now;
}
