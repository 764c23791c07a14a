/** Understands a call while it is recorded, phrase by phrase, and lets go of what it has no time for. */
import type { AudioChannel, LiveSegment } from '../../../../../domain/calls/recording.ts';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import { toFloats, toPcm } from '../../audio/call-audio.ts';
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import { AEC_BLOCK, EchoCanceller } from '../echo/echo-canceller.ts';
import { echoRanges, echoSeconds, envelope } from '../echo/echo-ranges.ts';
import { type HeardPhrase, type PhraseDetector, VAD_WINDOW } from '../engine/phrase-detector.ts';
import { Windows } from '../engine/windows.ts';
import { ECHO_SHARE } from '../pipeline/transcribe.ts';
import type { LiveModels } from './live-models.ts';
import { RecentSound } from './recent-sound.ts';

const MIN_PHRASE = 0.4 * SAMPLE_RATE;
const MAX_BACKLOG = 2;
const MAX_AGE = 20 * SAMPLE_RATE;
const HISTORY = 30 * SAMPLE_RATE;
/** As much of the other side the canceller has to hear before its work can be judged. */
const WARM_UP = 3 * SAMPLE_RATE;
/** Of 16-bit samples: below it nothing comes back from the loudspeakers. */
const AUDIBLE = 300;

interface WaitingPhrase extends HeardPhrase {
  readonly channel: AudioChannel;
}

export class LiveSession {
  readonly #models: LiveModels;
  readonly #emit: (segment: LiveSegment) => void;
  readonly #log: (line: string) => void;
  readonly #canceller = new EchoCanceller();
  readonly #detectors: Readonly<Record<AudioChannel, PhraseDetector>>;
  /** Cut into the canceller's blocks, for which both sides wait for each other. */
  readonly #blocks: Readonly<Record<AudioChannel, Float32Array[]>> = { me: [], them: [] };
  readonly #sides: Readonly<Record<AudioChannel, Windows>>;
  readonly #cleaned: Windows;
  readonly #played: Windows;
  readonly #microphone = new RecentSound(HISTORY);
  readonly #them = new RecentSound(HISTORY);
  readonly #waiting: WaitingPhrase[] = [];
  /** Until here the canceller was learning: what it made of a phrase says nothing. */
  #learned = 0;
  #isScheduled = false;
  #isStopped = false;
  #emitted = 0;
  #skipped = 0;

  constructor(
    models: LiveModels,
    emit: (segment: LiveSegment) => void,
    log: (line: string) => void,
  ) {
    this.#models = models;
    this.#emit = emit;
    this.#log = log;
    this.#detectors = { me: models.detector(), them: models.detector() };
    const blocksOf = (channel: AudioChannel) =>
      new Windows(AEC_BLOCK, block => this.#blocks[channel].push(block));
    this.#sides = { me: blocksOf('me'), them: blocksOf('them') };
    const listenTo = (channel: AudioChannel) =>
      new Windows(VAD_WINDOW, window =>
        this.#heard(channel, this.#detectors[channel].accept(window)),
      );
    this.#cleaned = listenTo('me');
    this.#played = listenTo('them');
  }

  /** How many phrases were let go. */
  get skipped(): number {
    return this.#skipped;
  }

  /** `pcm`: 16-bit samples. */
  push(channel: AudioChannel, pcm: Uint8Array): void {
    if (this.#isStopped) return;
    // A copy begins where 16-bit numbers may. (The `slice` of a Buffer is none.)
    const samples = new Int16Array(new Uint8Array(pcm).buffer, 0, Math.floor(pcm.length / 2));
    this.#sides[channel].push(toFloats(samples));
    const { me, them } = this.#blocks;
    while (me[0] && them[0]) this.#listen(me.shift() ?? me[0], them.shift() ?? them[0]);
  }

  /** What was said until now is still recognised. */
  stop(): void {
    if (this.#isStopped) return;
    for (const channel of ['me', 'them'] as const) {
      this.#heard(channel, this.#detectors[channel].flush());
    }
    this.#isStopped = true;
  }

  #listen(me: Float32Array, them: Float32Array): void {
    const cleaned = this.#canceller.process(me, them);
    this.#microphone.push(me);
    this.#them.push(them);
    const isLearning = this.#canceller.farBlocks * AEC_BLOCK < WARM_UP;
    if (isLearning) this.#learned = this.#them.end;
    this.#cleaned.push(cleaned);
    this.#played.push(them);
  }

  #heard(channel: AudioChannel, phrases: readonly HeardPhrase[]): void {
    for (const { start: found, samples } of phrases) {
      if (samples.length < MIN_PHRASE) continue;
      // The canceller gives each block one later.
      const start = channel === 'me' ? Math.max(0, found - AEC_BLOCK) : found;
      if (channel === 'me' && this.#isEcho(start, samples)) continue;
      this.#waiting.push({ channel, start, samples });
      if (this.#waiting.length > MAX_BACKLOG) {
        this.#waiting.shift();
        this.#skipped++;
      }
      this.#schedule();
    }
  }

  #isEcho(start: number, samples: Float32Array): boolean {
    const them = this.#them.read(start, samples.length);
    const theirs = them && toPcm(them);
    if (!theirs?.some(sample => Math.abs(sample) > AUDIBLE)) return false;
    const raw = start < this.#learned ? this.#microphone.read(start, samples.length) : null;
    const mine = envelope(toPcm(raw ?? samples), SAMPLE_RATE);
    const seconds = samples.length / SAMPLE_RATE;
    const echoes = echoRanges(mine, envelope(theirs, SAMPLE_RATE));
    return echoSeconds(echoes, 0, seconds) >= ECHO_SHARE * seconds;
  }

  /** One phrase a turn, so that sound which has come meanwhile is heard in between. */
  #schedule(): void {
    if (this.#isScheduled || this.#waiting.length === 0) return;
    this.#isScheduled = true;
    setImmediate(() => {
      const phrase = this.#nextPhrase();
      if (phrase) this.#recognize(phrase);
      this.#isScheduled = false;
      this.#schedule();
    });
  }

  /** Leaves out what is too long ago for anybody to read along. */
  #nextPhrase(): WaitingPhrase | undefined {
    for (;;) {
      const phrase = this.#waiting.shift();
      const isOld = phrase && phrase.start + phrase.samples.length < this.#them.end - MAX_AGE;
      if (!isOld) return phrase;
      this.#skipped++;
    }
  }

  #recognize({ channel, start, samples }: WaitingPhrase): void {
    const text = this.#textOf(samples);
    if (text === '') return;
    const seconds = (sample: number) => Math.round((sample / SAMPLE_RATE) * 1000) / 1000;
    this.#emitted++;
    this.#emit({
      id: `live-${this.#emitted}`,
      channel,
      start: seconds(start),
      end: seconds(start + samples.length),
      text,
    });
  }

  #textOf(samples: Float32Array): string {
    try {
      return this.#models.recognize(samples).trim();
    } catch (error) {
      this.#log(`live: recognize: ${messageOf(error)}`);
      return '';
    }
  }
}
