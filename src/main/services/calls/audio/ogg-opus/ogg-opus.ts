/** Compresses the recording of a call, and gives it back sample by sample as long as it was. */

import { randomInt } from 'node:crypto';
import {
  closeSync,
  fsyncSync,
  openSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
  writeSync,
} from 'node:fs';
import type { TranscriptionError } from '../../../../../domain/calls/transcription-errors.ts';
import { messageOf } from '../../../../../shared/unknown-values.ts';
import { readWavInfo, WavReader } from '../call-audio.ts';
import { FRAME_BYTES, SAMPLE_RATE, wavHeader } from '../call-wav.ts';
import { LOOKAHEAD_SAMPLES, monoDecoder, monoEncoder, PACKET_SAMPLES } from './mono-codec.ts';
import { FIRST_PAGE, LAST_PAGE, type OggPage, oggPackets, oggPage } from './ogg-pages.ts';
import { packStreams, unpackStreams } from './opus-packets.ts';

/** Ogg Opus counts in 48 kHz, whatever the sound was. */
const GRANULE_PER_SAMPLE = 3;
const PACKETS_PER_PAGE = 50;
const BITRATE = 24_000;
const LONG_BITRATE = 12_000;
/** Longer tracks would be too large to send. */
const LONG_SAMPLES = 2 * 3600 * SAMPLE_RATE;
const VENDOR = 'libopus 1.4 (tarn-verdal)';

/** Told of the share that is done. */
export type CodingProgress = (fraction: number) => void;

/** Answers the size of the new file. */
export function encodeWavToOgg(
  file: string,
  out: string,
  onProgress: CodingProgress = () => {},
): number {
  const info = readWavInfo(file);
  if (info?.sampleRate !== SAMPLE_RATE || (info.channels !== 1 && info.channels !== 2)) {
    unreadable();
  }
  const audio = WavReader.open(file);
  try {
    return writeWhole(out, fd => encode(audio, info.channels, fd, onProgress));
  } finally {
    audio.close();
  }
}

function encode(
  audio: WavReader,
  channels: number,
  fd: number,
  onProgress: CodingProgress,
): number {
  const bitrate = channels === 1 && audio.frames > LONG_SAMPLES ? LONG_BITRATE : BITRATE;
  const sides = channels === 1 ? (['them'] as const) : (['me', 'them'] as const);
  const encoders = sides.map(side => ({ side, encode: monoEncoder(bitrate, channels === 1) }));
  const serial = randomInt(1, 2 ** 31 - 1);
  let sequence = 0;
  let bytes = 0;
  const write = (page: Omit<OggPage, 'serial' | 'sequence'>) => {
    const data = oggPage({ ...page, serial, sequence });
    writeFileSync(fd, data);
    sequence += 1;
    bytes += data.length;
  };

  write({ packets: [opusHead(channels)], granule: 0, flags: FIRST_PAGE });
  write({ packets: [opusTags()], granule: 0, flags: 0 });
  // Silence after the end brings the last samples out of the encoder.
  const total = Math.ceil((audio.frames + LOOKAHEAD_SAMPLES) / PACKET_SAMPLES);
  for (let done = 0; done < total; ) {
    const count = Math.min(PACKETS_PER_PAGE, total - done);
    const from = done * PACKET_SAMPLES;
    const streams = encoders.map(({ side, encode: pack }) => {
      const pcm = new Int16Array(count * PACKET_SAMPLES);
      pcm.set(audio.pcm(side, from, from + pcm.length));
      return Array.from({ length: count }, (_, index) =>
        pack(pcm.subarray(index * PACKET_SAMPLES, (index + 1) * PACKET_SAMPLES)),
      );
    });
    const [first = [], second] = streams;
    done += count;
    const isLast = done === total;
    write({
      packets: first.map((packet, index) => {
        const other = second?.[index];
        return other ? packStreams(packet, other) : packet;
      }),
      granule:
        GRANULE_PER_SAMPLE * (isLast ? LOOKAHEAD_SAMPLES + audio.frames : done * PACKET_SAMPLES),
      flags: isLast ? LAST_PAGE : 0,
    });
    onProgress(done / total);
  }
  fsyncSync(fd);
  return bytes;
}

/** Answers the seconds of sound. */
export function decodeOggToWav(
  file: string,
  out: string,
  onProgress: CodingProgress = () => {},
): number {
  const ogg = readFileSync(file);
  try {
    return writeWhole(out, fd => decode(ogg, fd, onProgress));
  } catch (error) {
    if (/^(?:ogg|opus)-/.test(messageOf(error))) unreadable();
    throw error;
  }
}

function decode(ogg: Buffer, fd: number, onProgress: CodingProgress): number {
  writeFileSync(fd, wavHeader(0));
  const packets = oggPackets(ogg);
  const head = packets.next().value;
  if (!head) unreadable();
  let toSkip = preSkipOf(head.data);
  const preSkip = toSkip;
  packets.next();
  const [me, them] = [monoDecoder(), monoDecoder()];
  let written = 0;
  let read = 0;
  for (const { data, granule, isLast } of packets) {
    const end = isLast ? Math.floor(granule / GRANULE_PER_SAMPLE) - preSkip : Infinity;
    const [first, second] = unpackStreams(data);
    const sides = [me(first), them(second)] as const;
    const length = Math.min(sides[0].length, sides[1].length);
    const from = Math.min(toSkip, length);
    toSkip -= from;
    const count = Math.max(0, Math.min(length - from, end - written));
    const frames = new Int16Array(count * 2);
    for (let frame = 0; frame < count; frame += 1) {
      frames[frame * 2] = sides[0][from + frame] ?? 0;
      frames[frame * 2 + 1] = sides[1][from + frame] ?? 0;
    }
    writeFileSync(fd, frames);
    written += count;
    read += data.length;
    onProgress(Math.min(1, read / ogg.length));
  }
  const header = wavHeader(written * FRAME_BYTES);
  writeSync(fd, header, 0, header.length, 0);
  return written / SAMPLE_RATE;
}

function opusHead(channels: number): Uint8Array {
  const head = Buffer.alloc(channels === 1 ? 19 : 23);
  head.write('OpusHead', 'latin1');
  head[8] = 1;
  head[9] = channels;
  head.writeUInt16LE(LOOKAHEAD_SAMPLES * GRANULE_PER_SAMPLE, 10);
  head.writeUInt32LE(SAMPLE_RATE, 12);
  // Both sides are streams of their own, the first one on the left.
  if (channels === 2) head.set([1, 2, 0, 0, 1], 18);
  return head;
}

/** In samples. Refuses what isn't a call of two sides. */
function preSkipOf(head: Uint8Array): number {
  const given = Buffer.from(head);
  const ours = Buffer.from(opusHead(2));
  const isCall =
    given.toString('latin1', 0, 8) === 'OpusHead' &&
    given[9] === ours[9] &&
    given.length >= ours.length &&
    given.subarray(18, 21).equals(ours.subarray(18, 21));
  return isCall ? Math.round(given.readUInt16LE(10) / GRANULE_PER_SAMPLE) : unreadable();
}

function opusTags(): Uint8Array {
  const tags = Buffer.alloc(8 + 4 + VENDOR.length + 4);
  tags.write('OpusTags', 'latin1');
  tags.writeUInt32LE(VENDOR.length, 8);
  tags.write(VENDOR, 12, 'latin1');
  return tags;
}

/** The file comes into being complete, or not at all. */
function writeWhole(out: string, write: (fd: number) => number): number {
  const temporary = `${out}.${process.pid}.tmp`;
  try {
    const fd = openSync(temporary, 'w', 0o600);
    let result: number;
    try {
      result = write(fd);
    } finally {
      closeSync(fd);
    }
    renameSync(temporary, out);
    return result;
  } catch (error) {
    rmSync(temporary, { force: true });
    throw error;
  }
}

function unreadable(): never {
  throw new Error('audio-unreadable' satisfies TranscriptionError);
}
