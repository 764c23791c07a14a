/** The sound of a call as it is recorded: 16 kHz, 16 bits, the user first and the other side second. */
import { type FileHandle, open } from 'node:fs/promises';
import { SAMPLE_RATE } from '../../../../domain/calls/calls.ts';
import type { TranscriptionError } from '../../../../domain/calls/transcription-errors.ts';
import { tolerateMissing } from '../../../../shared/node/file-errors.ts';

export { SAMPLE_RATE };
export const WAV_HEADER_BYTES = 44;
export const BYTES_PER_SAMPLE = 2;
/** One sample of each side. */
export const FRAME_BYTES = 4;
/** Where the sound of a file has to begin for us to find it. */
export const HEAD_BYTES = 4096;
/** The most that is read at once. */
export const READ_BLOCK_FRAMES = 2 ** 20;
const CHANNELS = FRAME_BYTES / BYTES_PER_SAMPLE;
const SIZE_MAX = 0xffff_ffff;
const PCM = 1;
const EXTENSIBLE = 0xfffe;

export interface WavInfo {
  readonly channels: number;
  readonly sampleRate: number;
  readonly dataOffset: number;
  /** A whole number of frames. */
  readonly dataBytes: number;
}

export function wavHeader(
  dataBytes: number,
  channels = CHANNELS,
  sampleRate = SAMPLE_RATE,
): Uint8Array {
  const header = Buffer.alloc(WAV_HEADER_BYTES);
  const frameBytes = channels * BYTES_PER_SAMPLE;
  header.write('RIFF', 0, 'latin1');
  // Beyond 4 GB the header names the most that it can, and the file can still be read.
  header.writeUInt32LE(Math.min(36 + dataBytes, SIZE_MAX), 4);
  header.write('WAVEfmt ', 8, 'latin1');
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(PCM, 20);
  header.writeUInt16LE(channels, 22);
  header.writeUInt32LE(sampleRate, 24);
  header.writeUInt32LE(sampleRate * frameBytes, 28);
  header.writeUInt16LE(frameBytes, 32);
  header.writeUInt16LE(BYTES_PER_SAMPLE * 8, 34);
  header.write('data', 36, 'latin1');
  header.writeUInt32LE(Math.min(dataBytes, SIZE_MAX), 40);
  return header;
}

/** `start` is the beginning of a file of `fileBytes` bytes. Null for what isn't 16-bit sound. */
export function parseWavHeader(start: Uint8Array, fileBytes = start.length): WavInfo | null {
  const head = Buffer.from(start.buffer, start.byteOffset, start.length);
  if (head.length < 12 || text(head, 0) !== 'RIFF' || text(head, 8) !== 'WAVE') return null;
  let format: { channels: number; sampleRate: number; bits: number } | undefined;
  for (let at = 12; at + 8 <= head.length; ) {
    const name = text(head, at);
    const size = head.readUInt32LE(at + 4);
    const body = at + 8;
    if (name === 'fmt ' && body + 16 <= head.length) {
      if (![PCM, EXTENSIBLE].includes(head.readUInt16LE(body))) return null;
      format = {
        channels: head.readUInt16LE(body + 2),
        sampleRate: head.readUInt32LE(body + 4),
        bits: head.readUInt16LE(body + 14),
      };
    } else if (name === 'data') {
      if (!format || format.channels === 0 || format.bits !== 16) return null;
      const { channels, sampleRate } = format;
      const available = Math.max(0, fileBytes - body);
      // A recording that was cut short still has the size with which it began.
      const dataBytes = size === 0 ? available : Math.min(size, available);
      const torn = dataBytes % (channels * BYTES_PER_SAMPLE);
      return { channels, sampleRate, dataOffset: body, dataBytes: dataBytes - torn };
    }
    at = body + size + (size % 2);
  }
  return null;
}

/** Refuses sound that no call of ours has. */
export function callFile(info: WavInfo): WavInfo {
  if (info.sampleRate !== SAMPLE_RATE) fail('audio-sample-rate');
  if (info.channels !== 1 && info.channels !== 2) fail('audio-unreadable');
  return info;
}

/** A single read may give less than it was asked for. Answers how much there was. */
export async function readInto(
  file: FileHandle,
  buffer: Uint8Array,
  length: number,
  position: number,
): Promise<number> {
  let done = 0;
  while (done < length) {
    const { bytesRead } = await file.read(buffer, done, length - done, position + done);
    if (bytesRead === 0) break;
    done += bytesRead;
  }
  return done;
}

export async function writeExact(
  file: FileHandle,
  bytes: Uint8Array,
  position: number,
): Promise<void> {
  for (let done = 0; done < bytes.length; ) {
    const { bytesWritten } = await file.write(bytes, done, bytes.length - done, position + done);
    if (bytesWritten === 0) fail('recording-failed');
    done += bytesWritten;
  }
}

/**
 * Gives a recording that was cut short its true size, and answers its seconds. Null for a file that is
 * missing or was never a call's.
 */
export async function repairWav(path: string): Promise<number | null> {
  const file = await open(path, 'r+').catch(tolerateMissing);
  if (!file) return null;
  try {
    const { size } = await file.stat();
    let dataBytes = 0;
    if (size >= WAV_HEADER_BYTES) {
      const head = new Uint8Array(WAV_HEADER_BYTES);
      await readInto(file, head, head.length, 0);
      const info = parseWavHeader(head, size);
      if (info?.dataOffset !== WAV_HEADER_BYTES || info.channels !== CHANNELS) return null;
      dataBytes = size - WAV_HEADER_BYTES;
      dataBytes -= dataBytes % FRAME_BYTES;
      await file.truncate(WAV_HEADER_BYTES + dataBytes);
    }
    await writeExact(file, wavHeader(dataBytes), 0);
    return dataBytes / FRAME_BYTES / SAMPLE_RATE;
  } finally {
    await file.close();
  }
}

function text(bytes: Buffer, at: number): string {
  return bytes.toString('latin1', at, at + 4);
}

function fail(reason: TranscriptionError): never {
  throw new Error(reason);
}
