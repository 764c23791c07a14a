/** Cleans the microphone of a recorded call of the other side, where it was heard over loudspeakers. */
import { setImmediate as yieldToEvents } from 'node:timers/promises';
import { type CallAudio, toFloats } from '../../audio/call-audio.ts';
import { SAMPLE_RATE } from '../../audio/call-wav.ts';
import { CleanedTrack } from './cleaned-track.ts';
import { AEC_BLOCK, EchoCanceller } from './echo-canceller.ts';
import { estimateDelay, MAX_DELAY_SECONDS } from './estimate-delay.ts';

const CHUNK = 60 * SAMPLE_RATE;
const WINDOW = 2 * SAMPLE_RATE;
const MAX_WINDOWS = 12;
/** The mean square of 16-bit samples above which the other side is loud enough to be found again. */
const LOUD_ENERGY = 300 ** 2;
/** The filter hears the echo this much after its reference, in case the estimate is too high. */
const HEADROOM = 2 * AEC_BLOCK;
const BLOCKS_PER_TURN = 32;

export interface CleanedCall {
  readonly audio: CallAudio;
  release(): void;
}

export interface CancelOptions {
  readonly signal?: AbortSignal | undefined;
  /** The share of the call that is done. */
  readonly onProgress?: ((done: number) => void) | undefined;
}

/** Gives the call as it is where no echo can be found. `scratch` is a file that may be written. */
export async function cancelEcho(
  audio: CallAudio,
  scratch: string,
  { signal, onProgress }: CancelOptions = {},
): Promise<CleanedCall> {
  const unchanged: CleanedCall = { audio, release() {} };
  const starts = await loudestWindows(audio, signal);
  const delay = estimateDelay(
    starts.map(start => ({
      reference: audio.samples('them', start, start + WINDOW),
      microphone: audio.samples('me', start, start + WINDOW + MAX_DELAY_SECONDS * SAMPLE_RATE),
    })),
  );
  if (delay === null) return unchanged;
  signal?.throwIfAborted();
  const track = new CleanedTrack(scratch, audio.frames);
  try {
    await clean(audio, Math.max(0, delay - HEADROOM), track, { signal, onProgress });
  } catch (error) {
    track.dispose();
    throw error;
  }
  return { audio: withMicrophone(audio, track), release: () => track.dispose() };
}

/** Where the other side is the loudest. */
async function loudestWindows(audio: CallAudio, signal?: AbortSignal): Promise<number[]> {
  const loud: { readonly start: number; readonly energy: number }[] = [];
  for (let chunk = 0; chunk + WINDOW <= audio.frames; chunk += CHUNK) {
    await yieldToEvents();
    signal?.throwIfAborted();
    const samples = audio.pcm('them', chunk, chunk + CHUNK);
    for (let start = 0; start + WINDOW <= samples.length; start += WINDOW) {
      let sum = 0;
      for (let at = start; at < start + WINDOW; at += 4) sum += (samples[at] ?? 0) ** 2;
      const energy = sum / (WINDOW / 4);
      if (energy > LOUD_ENERGY) loud.push({ start: chunk + start, energy });
    }
  }
  return loud
    .toSorted((a, b) => b.energy - a.energy)
    .slice(0, MAX_WINDOWS)
    .map(({ start }) => start);
}

async function clean(
  audio: CallAudio,
  delay: number,
  track: CleanedTrack,
  { signal, onProgress }: CancelOptions,
): Promise<void> {
  const canceller = new EchoCanceller();
  // What comes out belongs to the block before, so the very first has nothing.
  let isFirst = true;
  const take = (output: Float32Array) => {
    if (!isFirst) track.append(toPcm(output));
    isFirst = false;
  };
  for (let chunk = 0; chunk < audio.frames; chunk += CHUNK) {
    const microphone = audio.samples('me', chunk, chunk + CHUNK);
    const reference = new Float32Array(microphone.length);
    const played = audio.samples('them', chunk - delay, chunk - delay + microphone.length);
    reference.set(played, Math.max(0, delay - chunk));
    for (let at = 0; at < microphone.length; at += AEC_BLOCK) {
      if ((at / AEC_BLOCK) % BLOCKS_PER_TURN === 0) {
        await yieldToEvents();
        signal?.throwIfAborted();
      }
      const end = at + AEC_BLOCK;
      take(canceller.process(microphone.subarray(at, end), reference.subarray(at, end)));
    }
    onProgress?.(Math.min(1, (chunk + CHUNK) / audio.frames));
  }
  take(canceller.process(new Float32Array(AEC_BLOCK), new Float32Array(AEC_BLOCK)));
}

function withMicrophone(audio: CallAudio, track: CleanedTrack): CallAudio {
  return {
    frames: audio.frames,
    pcm: (channel, from, to) =>
      channel === 'me' ? track.read(from, to) : audio.pcm(channel, from, to),
    samples: (channel, from, to) =>
      channel === 'me' ? toFloats(track.read(from, to)) : audio.samples(channel, from, to),
  };
}

function toPcm(samples: Float32Array): Int16Array {
  const pcm = new Int16Array(samples.length);
  for (let at = 0; at < pcm.length; at++) {
    const value = Math.round((samples[at] ?? 0) * 32_768);
    pcm[at] = Math.min(32_767, Math.max(-32_768, value));
  }
  return pcm;
}
