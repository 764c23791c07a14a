/** One `parec`: a program of PulseAudio that writes down what a device or a program sounds like. */
import { type ChildProcessByStdio, spawn } from 'node:child_process';
import type { Readable } from 'node:stream';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import { BYTES_PER_SAMPLE, SAMPLE_RATE } from '../../audio/call-wav.ts';
import { LATENCY_MS } from './track-clock.ts';

const FORMAT = [
  '--format=s16le',
  `--rate=${SAMPLE_RATE}`,
  '--channels=1',
  '--raw',
  `--latency-msec=${LATENCY_MS}`,
];
const STOP_WAIT_MS = 2000;
const COMPLAINT_MAX = 500;

export interface ParecOptions {
  /** The argument that names what it listens to. */
  readonly source: string;
  readonly onSound: (samples: Int16Array) => void;
  /** It has ended, and all its sound was handed over. */
  readonly onEnd: (end: 'ended' | 'not-started') => void;
  readonly log: (line: string) => void;
}

export class Parec {
  readonly #child: ChildProcessByStdio<null, Readable, Readable>;
  readonly #closed = Promise.withResolvers<void>();
  /** Half a sample, of which the rest is still to come. */
  #rest: Uint8Array = new Uint8Array();

  constructor({ source, onSound, onEnd, log }: ParecOptions) {
    const child = spawn('parec', [source, ...FORMAT], { stdio: ['ignore', 'pipe', 'pipe'] });
    this.#child = child;
    let end: 'ended' | 'not-started' = 'ended';
    child.stdout.on('data', (bytes: Uint8Array) => {
      const samples = this.#samplesOf(bytes);
      if (samples.length > 0) onSound(samples);
    });
    child.stderr
      .setEncoding('utf8')
      .on('data', (text: string) => log(text.trim().slice(0, COMPLAINT_MAX)));
    child.on('error', error => {
      log(messageOf(error));
      if (child.pid === undefined) end = 'not-started';
    });
    child.on('close', () => {
      this.#closed.resolve();
      onEnd(end);
    });
  }

  pause(): void {
    this.#child.stdout.pause();
  }

  resume(): void {
    this.#child.stdout.resume();
  }

  /** Settles when all that it has heard was handed over. */
  async stop(): Promise<void> {
    const child = this.#child;
    this.resume();
    child.kill('SIGTERM');
    const insist = setTimeout(() => {
      child.kill('SIGKILL');
      child.stdout.destroy();
      child.stderr.destroy();
    }, STOP_WAIT_MS);
    await this.#closed.promise;
    clearTimeout(insist);
  }

  #samplesOf(bytes: Uint8Array): Int16Array {
    const all = new Uint8Array(this.#rest.length + bytes.length);
    all.set(this.#rest);
    all.set(bytes, this.#rest.length);
    const whole = all.length - (all.length % BYTES_PER_SAMPLE);
    this.#rest = all.slice(whole);
    return new Int16Array(all.buffer, 0, whole / BYTES_PER_SAMPLE);
  }
}
