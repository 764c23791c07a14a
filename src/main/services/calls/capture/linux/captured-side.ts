/** One side of a call: what one or several programs hand over, as one steady sound. */
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import { Parec } from './parec.ts';
import { SoundMix } from './sound-mix.ts';
import { STALL_MS, samplesIn, type TimedSound, TrackClock } from './track-clock.ts';

/** After a long silence the rest isn't handed over at once. */
const PIECE_MAX = 10 * SAMPLE_RATE;
/** Each piece costs a write: programs hand over smaller ones. */
const PIECE_MIN = 0.2 * SAMPLE_RATE;

export interface CapturedSideOptions {
  /** Milliseconds since the capture began. */
  readonly now: () => number;
  readonly write: (pcm: Uint8Array) => Promise<void>;
  readonly failed: (error: unknown) => void;
  /** Whatever was listened to is gone, or couldn't be listened to. */
  readonly sourceEnded: (source: string, end: 'ended' | 'not-started') => void;
  readonly log: (line: string) => void;
}

interface Listener {
  readonly parec: Parec;
  readonly clock: TrackClock;
}

export class CapturedSide {
  readonly #options: CapturedSideOptions;
  readonly #listeners = new Map<string, Listener>();
  readonly #mix = new SoundMix();
  #writes = Promise.resolve();
  #pendingWrites = 0;
  #hasFailed = false;

  constructor(options: CapturedSideOptions) {
    this.#options = options;
  }

  get sources(): readonly string[] {
    return [...this.#listeners.keys()];
  }

  /** `source` is the argument by which `parec` knows it. */
  listenTo(source: string): void {
    const { now, log, sourceEnded } = this.#options;
    const clock = new TrackClock(this.#mix.taken, now());
    const parec = new Parec({
      source,
      log,
      onSound: samples => this.#add(clock, clock.hear(samples, now())),
      onEnd: end => {
        this.#add(clock, clock.settle());
        this.#listeners.delete(source);
        this.#advance();
        sourceEnded(source, end);
      },
    });
    if (this.#pendingWrites > 0) parec.pause();
    this.#listeners.set(source, { parec, clock });
  }

  stopListeningTo(source: string): Promise<void> | undefined {
    return this.#listeners.get(source)?.parec.stop();
  }

  /** To be called several times a second: a side that is silent goes on nevertheless. */
  tick(): void {
    // What waits behind a slow disk isn't missing.
    if (this.#pendingWrites > 0) return;
    const now = this.#options.now();
    for (const { clock } of this.#listeners.values()) this.#add(clock, clock.tick(now));
    this.#advance();
  }

  /** The application itself was held up: what has arrived since is still unread. */
  listenAgain(): void {
    const now = this.#options.now();
    for (const { clock } of this.#listeners.values()) clock.listenAgain(now);
  }

  /** Settles when all that was heard has been written. */
  async stop(): Promise<void> {
    await Promise.all(this.sources.map(source => this.stopListeningTo(source)));
    this.#writeUntil(this.#mix.end);
    await this.#writes;
  }

  #add(clock: TrackClock, sound: TimedSound | null): void {
    if (!sound) return;
    this.#mix.add(clock.place - sound.samples.length, sound.samples);
    this.#advance();
  }

  /** Goes as far as everybody has come. */
  #advance(): void {
    const places = [...this.#listeners.values()].map(({ clock }) => clock.place);
    const silence = samplesIn(this.#options.now() - STALL_MS);
    const place = places.length > 0 ? Math.min(...places) : Math.max(this.#mix.end, silence);
    if (place - this.#mix.taken >= PIECE_MIN) this.#writeUntil(place);
  }

  #writeUntil(place: number): void {
    while (this.#mix.taken < place) {
      this.#write(this.#mix.take(Math.min(place - this.#mix.taken, PIECE_MAX)));
    }
  }

  #write(pcm: Uint8Array): void {
    this.#pendingWrites += 1;
    for (const { parec } of this.#listeners.values()) parec.pause();
    this.#writes = this.#writes.then(async () => {
      try {
        if (!this.#hasFailed) await this.#options.write(pcm);
      } catch (error) {
        this.#hasFailed = true;
        this.#options.failed(error);
      }
      this.#pendingWrites -= 1;
      if (this.#pendingWrites > 0) return;
      this.listenAgain();
      for (const { parec } of this.#listeners.values()) parec.resume();
    });
  }
}
