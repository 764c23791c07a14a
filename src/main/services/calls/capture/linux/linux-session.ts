/** One capture: the microphone, and what the call or the whole computer plays. */
import type { AudioChannel } from '../../../../../domain/calls/recording.ts';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import type { CaptureEnd, CaptureHandlers, CaptureSession } from '../call-capture.ts';
import { CallStreams, EVERYTHING_PLAYED } from './call-streams.ts';
import { CapturedSide } from './captured-side.ts';

const MICROPHONE = '--device=@DEFAULT_SOURCE@';
const TICK_MS = 100;
/** A tick so late shows that this process was held up. */
const HELD_UP_MS = 500;

export interface LinuxSessionOptions {
  readonly handlers: CaptureHandlers;
  readonly ownPid: number;
  readonly log: (line: string) => void;
}

export class LinuxSession implements CaptureSession {
  readonly #options: LinuxSessionOptions;
  readonly #startedAt = performance.now();
  readonly #sides = new Map<AudioChannel, CapturedSide>();
  #streams: CallStreams | null = null;
  #ticks: NodeJS.Timeout | undefined;
  #tickedAt = 0;
  /** The time at which the end began: what comes later was heard before. */
  #endedAt: number | null = null;
  #end: Promise<void> | null = null;
  #isStopped = false;

  constructor(options: LinuxSessionOptions) {
    this.#options = options;
  }

  /** The other side is what these processes play, or everything without any; null: there is none. */
  async start(pids: readonly number[] | null): Promise<void> {
    const them = pids && this.#addSide('them');
    if (them && pids.length > 0) {
      const { ownPid, log } = this.#options;
      const changed = (sources: readonly string[]) => this.#follow(them, sources);
      this.#streams = new CallStreams({ pids, ownPid, changed, log });
      await this.#streams.start();
      // Nobody would stop what begins after the end.
      if (this.#end) return;
    } else {
      them?.listenTo(EVERYTHING_PLAYED);
    }
    this.#addSide('me').listenTo(MICROPHONE);
    this.#tickedAt = this.#now();
    this.#ticks = setInterval(() => this.#tick(), TICK_MS).unref();
  }

  stop(): Promise<void> {
    this.#isStopped = true;
    return this.#finish();
  }

  /** A clock that neither sleep nor a change of the time can move. */
  #now(): number {
    return this.#endedAt ?? performance.now() - this.#startedAt;
  }

  #addSide(channel: AudioChannel): CapturedSide {
    const { handlers, log } = this.#options;
    const side = new CapturedSide({
      now: () => this.#now(),
      write: pcm => handlers.pcm(channel, pcm),
      failed: error => {
        log(`parec ${channel}: PCM: ${messageOf(error)}`);
        this.#endBy('error');
      },
      sourceEnded: (_, end) => {
        if (end === 'not-started') this.#endBy('error');
        // The streams of a call end while it goes on.
        else if (channel === 'them' && this.#streams) this.#streams.lookAgain();
        else this.#endBy('device-lost');
      },
      log: line => log(`parec ${channel}: ${line}`),
    });
    this.#sides.set(channel, side);
    return side;
  }

  #follow(side: CapturedSide, sources: readonly string[]): void {
    if (this.#end) return;
    for (const source of side.sources) {
      if (!sources.includes(source)) void side.stopListeningTo(source);
    }
    for (const source of sources) if (!side.sources.includes(source)) side.listenTo(source);
  }

  #tick(): void {
    const now = this.#now();
    const wasHeldUp = now - this.#tickedAt > HELD_UP_MS;
    this.#tickedAt = now;
    for (const side of this.#sides.values()) {
      if (wasHeldUp) side.listenAgain();
      else side.tick();
    }
  }

  #endBy(reason: CaptureEnd): void {
    if (this.#end) return;
    void this.#finish().then(() => {
      if (!this.#isStopped) this.#options.handlers.ended(reason);
    });
  }

  #finish(): Promise<void> {
    this.#end ??= this.#drain();
    return this.#end;
  }

  async #drain(): Promise<void> {
    this.#endedAt = this.#now();
    clearInterval(this.#ticks);
    this.#streams?.close();
    await Promise.all([...this.#sides.values()].map(side => side.stop()));
  }
}
