/** Compresses and unpacks one side of a call, in packets of 20 ms. */
import { createRequire } from 'node:module';
import type { Decoder, Encoder } from '@evan/opus';
import { SAMPLE_RATE } from '../call-wav.ts';

export const PACKET_SAMPLES = 320;
/** The encoder's delay, with which each file begins. */
export const LOOKAHEAD_SAMPLES = 104;
const COMPLEXITY = 8;
/** The most that three frames can take. */
const PACKET_BYTES_MAX = 3 * 1276;

const load = createRequire(import.meta.url);
/** Only a process that works on audio pays for it. */
let library: typeof import('@evan/opus') | undefined;

function codec(): typeof import('@evan/opus') {
  library ??= load('@evan/opus') as typeof import('@evan/opus');
  return library;
}

export function monoEncoder(bitrate: number, isConstant: boolean): (pcm: Int16Array) => Uint8Array {
  const { Encoder: Opus } = codec();
  const encoder: Encoder = new Opus({ channels: 1, sample_rate: SAMPLE_RATE, application: 'voip' });
  encoder.bitrate = bitrate;
  encoder.complexity = COMPLEXITY;
  encoder.vbr = !isConstant;
  return pcm => attempt('opus-encode', () => encoder.encode(pcm));
}

export function monoDecoder(): (packet: Uint8Array) => Int16Array {
  const { Decoder: Opus } = codec();
  const decoder: Decoder = new Opus({ channels: 1, sample_rate: SAMPLE_RATE });
  return packet => {
    if (packet.length > PACKET_BYTES_MAX) throw new Error('opus-packet-too-large');
    const pcm = attempt('opus-decode', () => decoder.decode(packet));
    return new Int16Array(pcm.buffer, pcm.byteOffset, pcm.length / 2);
  };
}

function attempt<T>(step: string, work: () => T): T {
  try {
    return work();
  } catch (cause) {
    throw new Error(`${step}: ${cause}`, { cause });
  }
}
