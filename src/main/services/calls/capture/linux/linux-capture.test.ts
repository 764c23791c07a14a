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

  /** What sounds in the last half second. */
  tones(side: AudioChannel): readonly number[] {
    const newest = this.samples(side).subarray(-8000);
    return [500, 1000, 2000, 3000].filter(hertz => loudnessOf(hertz, newest) > 0.05);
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

test('a call sounds like all that its program plays, and like nothing else', async () => {
  const app = sound.listen('zoom');
  const music = { hertz: 500, seconds: 60 };
  sound.play(music);
  sound.speak({ hertz: 2000, seconds: 60 });
  const first = sound.play({ hertz: 1000, seconds: 60 }, 'zoom');
  await expect.poll(() => sound.control('list', 'short', 'sink-inputs')).toMatch(/\n.*\n.*\n/);
  const { heard, session } = await capture([app.pid ?? 0]);
  await heard.until('them', 1);
  await expect.poll(() => heard.tones('them')).toEqual([1000]);
  sound.play({ hertz: 3000, seconds: 60 }, 'zoom');
  await expect.poll(() => heard.tones('them')).toEqual([1000, 3000]);
  first.kill();
  await expect.poll(() => heard.tones('them')).toEqual([3000]);
  await expect.poll(() => heard.tones('me')).toEqual([2000]);
  await session.stop();
  expect(heard.ends).toEqual([]);
});

test('both sides stay on one timeline, whatever holds one of them up', async () => {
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
  const resumed = heard.seconds('me');
  await heard.until('me', resumed + 3);
  await heard.until('them', resumed + 3);
  await session.stop();
  expect(delayAt(0.5)).toBeLessThan(40);
  expect(delayAt(resumed + 1.5)).toBeLessThan(40);
});
