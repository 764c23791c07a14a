/** Sound as numbers: 16-bit samples in files and on their way, floats from -1 to 1 in between. */

const FULL = 0x8000;

/** Memory for samples that come piece by piece. New memory would take longer than the work in it. */
export class SampleRoom {
  #samples = new Float32Array();

  /** Overwrites what it gave before. */
  take(length: number): Float32Array<ArrayBuffer> {
    if (length > this.#samples.length) this.#samples = new Float32Array(length);
    return this.#samples.subarray(0, length);
  }
}

/** Of two channels the middle. The bytes are whole frames, the lower byte of a sample first. */
export function pcm16ToMonoFloat(
  pcm: Uint8Array,
  channels: number,
  room = new SampleRoom(),
): Float32Array {
  const samples = samplesOf(pcm);
  const mono = room.take(samples.length / channels);
  if (channels === 1) {
    for (let at = 0; at < mono.length; at += 1) mono[at] = (samples[at] ?? 0) / FULL;
  } else {
    for (let at = 0; at < mono.length; at += 1) {
      mono[at] = ((samples[2 * at] ?? 0) + (samples[2 * at + 1] ?? 0)) / (2 * FULL);
    }
  }
  return mono;
}

/** Louder than can be said is cut. */
export function pcm16FromFloat(
  samples: Float32Array,
  pcm = new Int16Array(samples.length),
): Int16Array {
  for (let at = 0; at < samples.length; at += 1) {
    const sample = Math.max(-1, Math.min(1, samples[at] ?? 0));
    pcm[at] = Math.floor(sample * (sample < 0 ? FULL : FULL - 1) + 0.5);
  }
  return pcm;
}

/** How loud they are together, from 0 to 1. */
export function levelOf(samples: Float32Array): number {
  if (samples.length === 0) return 0;
  const power = samples.reduce((sum, sample) => sum + sample * sample, 0);
  return Math.min(1, Math.sqrt(power / samples.length));
}

/** Every computer that shows our pages has the lower byte first. */
function samplesOf(pcm: Uint8Array): Int16Array {
  const isAligned = pcm.byteOffset % Int16Array.BYTES_PER_ELEMENT === 0;
  const { buffer, byteOffset, byteLength } = isAligned ? pcm : pcm.slice();
  return new Int16Array(buffer, byteOffset, byteLength / Int16Array.BYTES_PER_ELEMENT);
}
