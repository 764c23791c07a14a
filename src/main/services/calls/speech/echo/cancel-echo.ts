/** Cleans the microphone of a recorded call of the other side, where it was heard over loudspeakers. */
import { setImmediate as yieldToEvents } from 'node:timers/promises';
import { type CallAudio, toFloats, toPcm } from '../../audio/call-audio.ts';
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

interface FoundEcho {
  /** Samples by which the other side has to wait for its echo. */
  readonly delay: number;
  /** Where the windows begin in which it is the loudest. */
  readonly loudest: readonly number[];
}

/** Gives the call as it is where no echo can be found. `scratch` is a file that may be written. */
export async function cancelEcho(
  audio: CallAudio,
  scratch: string,
  { signal, onProgress }: CancelOptions = {},
): Promise<CleanedCall> {
  const unchanged: CleanedCall = { audio, release() {} };
  const loudest = await loudestWindows(audio, signal);
  const found = estimateDelay(
    loudest.map(start => ({
      reference: audio.samples('them', start, start + WINDOW),
      microphone: audio.samples('me', start, start + WINDOW + MAX_DELAY_SECONDS * SAMPLE_RATE),
    })),
  );
  if (found === null) return unchanged;
  signal?.throwIfAborted();
  const track = new CleanedTrack(scratch, audio.frames);
  try {
    const delay = Math.max(0, found - HEADROOM);
    await clean(audio, { delay, loudest }, track, { signal, onProgress });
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
  { delay, loudest }: FoundEcho,
  track: CleanedTrack,
  { signal, onProgress }: CancelOptions,
): Promise<void> {
  const canceller = new EchoCanceller();
  const pass = async (from: number, to: number, take: (output: Float32Array) => void) => {
    const microphone = audio.samples('me', from, to);
    const reference = new Float32Array(microphone.length);
    const played = audio.samples('them', from - delay, from - delay + microphone.length);
    reference.set(played, Math.max(0, delay - from));
    for (let at = 0; at < microphone.length; at += AEC_BLOCK) {
      if ((at / AEC_BLOCK) % BLOCKS_PER_TURN === 0) {
        await yieldToEvents();
        signal?.throwIfAborted();
      }
      const end = at + AEC_BLOCK;
      take(canceller.process(microphone.subarray(at, end), reference.subarray(at, end)));
    }
  };
  // The call is known as a whole, so its first words needn't be the ones to learn from.
  for (const start of loudest) await pass(start, start + WINDOW, () => {});
  // What comes out belongs to the block before, so the very first has nothing of the call.
  let isFirst = true;
  const take = (output: Float32Array) => {
    if (!isFirst) track.append(toPcm(output));
    isFirst = false;
  };
  for (let from = 0; from < audio.frames; from += CHUNK) {
    await pass(from, from + CHUNK, take);
    onProgress?.(Math.min(1, (from + CHUNK) / audio.frames));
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
