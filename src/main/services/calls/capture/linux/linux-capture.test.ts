import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { PATIENCE_MS } from '../../../../../../test/support/patience.ts';
import {
  delayBetween,
  loudnessOf,
  noiseOf,
  parecOf,
  SoundServer,
} from '../../../../../../test/support/sound/sound-server.ts';
import type { AudioChannel } from '../../../../../domain/calls/recording.ts';
import type { CaptureOptions } from '../call-capture.ts';
import { LinuxCapture } from './linux-capture.ts';

let sound: SoundServer;

beforeEach(async () => {
  sound = await SoundServer.start();
});

/** The programs of a test are its descendants, and yet none of the application's. */
const ownPid = 0;

class Heard {
  readonly me: Uint8Array[] = [];
  readonly them: Uint8Array[] = [];
  readonly ends: string[] = [];

  samples(side: AudioChannel): Int16Array {
    const bytes = new Uint8Array(Buffer.concat(this[side]));
    return new Int16Array(bytes.buffer, 0, bytes.length / 2);
  }

  seconds(side: AudioChannel): number {
    return this.samples(side).length / 16_000;
  }

  async until(side: AudioChannel, seconds: number): Promise<void> {
    await expect.poll(() => this.seconds(side), { timeout: PATIENCE_MS }).toBeGreaterThan(seconds);
  }
}

async function capture(pids: readonly number[], options?: CaptureOptions) {
  const heard = new Heard();
  const log = vi.fn();
  const handlers = {
    async pcm(side: AudioChannel, bytes: Uint8Array) {
      heard[side].push(bytes);
    },
    ended: (reason: string) => heard.ends.push(reason),
  };
  const session = await new LinuxCapture({ log, ownPid }).start(pids, handlers, options);
  onTestFinished(() => session.stop());
  return { heard, session, log };
}

test(
  'a call sounds like all that its program plays, and like nothing else',
  async () => {
    const app = sound.listen('zoom');
    const music = { hertz: 500, seconds: 60 };
    sound.play(music);
    sound.speak({ hertz: 2000, seconds: 60 });
    const first = sound.play({ hertz: 1000, seconds: 60 }, 'zoom');
    await expect.poll(() => sound.control('list', 'short', 'sink-inputs')).toMatch(/\n.*\n.*\n/);
    const { heard, session } = await capture([app.pid ?? 0]);
    await heard.until('them', 2);
    sound.play({ hertz: 3000, seconds: 60 }, 'zoom');
    await heard.until('them', 4);
    first.kill();
    await heard.until('them', 6);
    await session.stop();
    const tones = (side: AudioChannel, from: number) => {
      const part = heard.samples(side).subarray(from * 16_000, (from + 0.5) * 16_000);
      return [500, 1000, 2000, 3000].filter(hertz => loudnessOf(hertz, part) > 0.05);
    };
    expect(tones('them', 1)).toEqual([1000]);
    expect(tones('them', 3.4)).toEqual([1000, 3000]);
    expect(tones('them', 5.4)).toEqual([3000]);
    expect(tones('me', 5.4)).toEqual([2000]);
    expect(heard.ends).toEqual([]);
  },
  PATIENCE_MS,
);

test(
  'both sides stay on one timeline, whatever holds one of them up',
  async () => {
    // The microphone hears the speakers: whatever sounds is on both sides at the same time.
    await sound.control('set-default-source', 'speakers.monitor');
    sound.play(noiseOf(60));
    const { heard, session } = await capture([]);
    const delayAt = (second: number) => {
      const part = (side: AudioChannel) =>
        heard.samples(side).subarray(second * 16_000, (second + 1) * 16_000);
      return Math.abs(delayBetween(part('me'), part('them'))) / 16;
    };
    await heard.until('me', 2);
    const stalled = parecOf('@DEFAULT_SOURCE@');
    process.kill(stalled, 'SIGSTOP');
    await heard.until('me', 5);
    process.kill(stalled, 'SIGCONT');
    await heard.until('me', 8);
    await session.stop();
    expect(delayAt(0.5)).toBeLessThan(40);
    expect(delayAt(6.5)).toBeLessThan(40);
  },
  PATIENCE_MS,
);
