/** One dictation, from the first word to the last. */
import {
  appendDictation,
  DICTATION_PUSH_MS,
  pushLevel,
  smoothLevel,
} from '../../../src/application/composer/dictation-sound.ts';
import { type MicrophoneMeter, measureMicrophone } from './microphone-meter.ts';
import {
  type DictationError,
  recogniseSpeech,
  type SpokenWords,
  speechRecognitionClass,
} from './speech-recognition.ts';

/** Who understands the words: the web view, or the system, which types them itself. */
export type DictationEngine = 'browser' | 'system';

export interface DictationOptions {
  readonly engine: DictationEngine;
  readonly locale: string;
  /** The text of the draft. */
  read(): string;
  write(text: string): void;
  showLevel(level: number): void;
  switchSystemDictation(on: boolean): Promise<boolean>;
  /** Called once, however it ends. */
  ended(error: DictationError | null): void;
}

export class DictationRun {
  readonly startedAt = Date.now();
  /** How loud it has been of late, the newest last. */
  levels: readonly number[] = [];
  readonly #options: DictationOptions;
  readonly #base: string;
  #words: SpokenWords = { final: '', interim: '' };
  /** What the draft holds if only the recogniser has written to it. */
  #written: string;
  #microphone: MicrophoneMeter | undefined;
  #stopListening: (() => void) | undefined;
  #ended = false;
  #level = 0;
  #pushedAt = 0;

  constructor(options: DictationOptions) {
    this.#options = options;
    this.#base = options.read();
    this.#written = this.#base;
  }

  start(): void {
    this.#microphone = measureMicrophone(error => this.#refused(error));
    this.#drawNext();
    if (this.#options.engine === 'browser') this.#listen();
    else void this.#switchOn();
  }

  /** Only the user's own word discards what was said. */
  finish(keep: boolean): void {
    const { engine, switchSystemDictation, write } = this.#options;
    if (this.#ended) return;
    if (engine === 'browser') this.#write(keep ? this.#words : null);
    else {
      void switchSystemDictation(false).catch(() => false);
      if (!keep) write(this.#base);
    }
    this.#end(null);
  }

  #listen(): void {
    const SpeechRecognition = speechRecognitionClass();
    if (!SpeechRecognition) {
      this.#fail('failed');
      return;
    }
    this.#stopListening = recogniseSpeech(SpeechRecognition, {
      locale: this.#options.locale,
      heard: words => {
        this.#words = words;
        // The user goes on by hand: whoever writes over that loses what was typed.
        if (!this.#write(words)) this.#end(null);
      },
      failed: error => this.#fail(error),
    });
    // It may have failed at once.
    if (this.#ended) this.#stopListening();
  }

  async #switchOn(): Promise<void> {
    const isOn = await this.#options.switchSystemDictation(true).catch(() => false);
    if (!isOn) this.#fail('failed');
  }

  /** The system's dictation has a microphone of its own: it goes on without our display. */
  #refused(error: unknown): void {
    if (this.#options.engine === 'system') return;
    const isDenied = error instanceof DOMException && error.name === 'NotAllowedError';
    this.#fail(isDenied ? 'denied' : 'failed');
  }

  /** What was understood for certain stays. */
  #fail(error: DictationError): void {
    if (this.#ended) return;
    if (this.#options.engine === 'browser') this.#write({ ...this.#words, interim: '' });
    this.#end(error);
  }

  /** Answers whether the draft was still as the recogniser had left it. */
  #write(words: SpokenWords | null): boolean {
    const { read, write } = this.#options;
    if (read() !== this.#written) return false;
    this.#written = words
      ? appendDictation(this.#base, `${words.final} ${words.interim}`)
      : this.#base;
    write(this.#written);
    return true;
  }

  #end(error: DictationError | null): void {
    this.#ended = true;
    this.#microphone?.close();
    this.#stopListening?.();
    this.#options.showLevel(0);
    this.#options.ended(error);
  }

  #drawNext(): void {
    requestAnimationFrame(now => {
      if (this.#ended) return;
      this.#level = smoothLevel(this.#level, this.#microphone?.level() ?? 0);
      if (now - this.#pushedAt >= DICTATION_PUSH_MS) {
        this.#pushedAt = now;
        this.levels = pushLevel(this.levels, this.#level);
      }
      this.#options.showLevel(this.#level);
      this.#drawNext();
    });
  }
}
