/** A PulseAudio of its own, in which a test speaks into the microphone and other programs play. */
import { type ChildProcess, execFile, execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmodSync, copyFileSync, existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { onTestFinished, vi } from 'vitest';
import { PATIENCE_MS } from '../patience.ts';
import { temporaryFolder } from '../temporary-folder.ts';

const RATE = 16_000;
const PLAYER = '/usr/bin/pacat';

export interface Tone {
  readonly hertz: number;
  readonly seconds: number;
  /** A share of the loudest. */
  readonly volume?: number;
}

export class SoundServer {
  readonly address: string;
  readonly #folder: string;
  readonly #programs: ChildProcess[] = [];
  #files = 0;

  private constructor(folder: string) {
    this.#folder = folder;
    this.address = `unix:${join(folder, 'socket')}`;
  }

  /** Programs that the test starts reach it by themselves, until the test ends. */
  static async start(): Promise<SoundServer> {
    const folder = temporaryFolder();
    // The application may run as another user.
    chmodSync(folder, 0o755);
    const server = new SoundServer(folder);
    vi.stubEnv('PULSE_SERVER', server.address);
    onTestFinished(async () => {
      await server.#close();
      vi.unstubAllEnvs();
    });
    const modules = [
      `module-native-protocol-unix socket=${join(folder, 'socket')} auth-anonymous=1`,
      'module-null-sink sink_name=speakers norewinds=1',
      'module-null-sink sink_name=voice norewinds=1',
      'module-remap-source master=voice.monitor source_name=mic',
    ];
    const words = ['-n', '--daemonize=no', '--exit-idle-time=-1', '--use-pid-file=no'];
    server.#run('pulseaudio', [
      ...words,
      '--disable-shm=yes',
      ...modules.flatMap(module => ['-L', module]),
    ]);
    await vi.waitFor(() => server.control('set-default-source', 'mic'), PATIENCE_MS);
    await server.control('set-default-sink', 'speakers');
    return server;
  }

  async control(...words: readonly string[]): Promise<string> {
    return (await promisify(execFile)('pactl', words)).stdout;
  }

  /** Speaks into the microphone. */
  speak(sound: Tone | Int16Array): ChildProcess {
    return this.#play(PLAYER, sound, 'voice');
  }

  /** What the user hears; `name` is that of the program. */
  play(sound: Tone | Int16Array, name = 'music'): ChildProcess {
    return this.#play(this.#programNamed(name), sound, 'speakers');
  }

  /** A program of this name holds the microphone until it is killed. */
  listen(name: string): ChildProcess {
    return this.#run(this.#programNamed(name), ['--record', '--raw']);
  }

  /** From now on a file takes what is played: 16 bits for the left speaker, then for the right one. */
  recordSpeakers(): string {
    const file = join(this.#folder, 'speakers.raw');
    const format = ['--raw', `--rate=${RATE}`, '--channels=2', '--format=s16le'];
    this.#run(PLAYER, ['--record', '--device=speakers.monitor', ...format, file]);
    return file;
  }

  #programNamed(name: string): string {
    const program = join(this.#folder, name);
    if (!existsSync(program)) copyFileSync(PLAYER, program);
    return program;
  }

  #play(program: string, sound: Tone | Int16Array, device: string): ChildProcess {
    this.#files += 1;
    const file = join(this.#folder, `${this.#files}.raw`);
    const samples = sound instanceof Int16Array ? sound : toneOf(sound);
    writeFileSync(file, new Uint8Array(samples.buffer));
    const format = ['--raw', `--rate=${RATE}`, '--channels=1', '--format=s16le'];
    return this.#run(program, ['--playback', `--device=${device}`, ...format, file]);
  }

  #run(program: string, words: readonly string[]): ChildProcess {
    const folder = this.#folder;
    const child = spawn(program, words, {
      stdio: 'ignore',
      env: { ...process.env, HOME: folder, XDG_RUNTIME_DIR: folder },
    });
    this.#programs.push(child);
    return child;
  }

  async #close(): Promise<void> {
    for (const program of this.#programs.toReversed()) {
      if (program.exitCode !== null || program.signalCode !== null) continue;
      const ended = once(program, 'exit');
      program.kill('SIGKILL');
      await ended;
    }
  }
}

function toneOf({ hertz, seconds, volume = 0.3 }: Tone): Int16Array {
  const step = (2 * Math.PI * hertz) / RATE;
  return Int16Array.from(
    { length: seconds * RATE },
    (_, at) => Math.sin(at * step) * volume * 32_767,
  );
}

/** How loud a tone is within the samples, as a share of the loudest. */
export function loudnessOf(hertz: number, samples: Int16Array): number {
  const step = (2 * Math.PI * hertz) / RATE;
  let real = 0;
  let imaginary = 0;
  for (const [at, sample] of samples.entries()) {
    real += sample * Math.cos(at * step);
    imaginary += sample * Math.sin(at * step);
  }
  return (2 * Math.hypot(real, imaginary)) / (samples.length || 1) / 32_767;
}

/** No two parts of it are alike. */
export function noiseOf(seconds: number): Int16Array {
  return Int16Array.from({ length: seconds * RATE }, () => (Math.random() - 0.5) * 20_000);
}

const LONGEST_DELAY = 0.5 * RATE;
/** Enough to know a place in a noise. */
const PATTERN = 2000;

/** By how many samples the second sound comes after the first. */
export function delayBetween(first: Int16Array, second: Int16Array): number {
  let best = { likeness: 0, delay: Number.NaN };
  const from = Math.floor((first.length - PATTERN) / 2);
  for (let delay = -LONGEST_DELAY; delay <= LONGEST_DELAY; delay++) {
    let likeness = 0;
    for (let at = from; at < from + PATTERN; at++) {
      likeness += (first[at] ?? 0) * (second[at + delay] ?? 0);
    }
    if (likeness > best.likeness) best = { likeness, delay };
  }
  return best.delay;
}

/** The process that records from `device` for this test. */
export function parecOf(device: string): number {
  const found = execFileSync('pgrep', ['-P', String(process.pid), '-f', `^parec.*${device}`]);
  return Number(found.toString());
}
