import { writeFileSync } from 'node:fs';
import { SAMPLE_RATE, wavHeader } from '../../../src/main/services/calls/audio/call-wav.ts';

/** A sound file in two channels, with a tone of 440 Hz in both. */
export function writeRecording(file: string, seconds: number): string {
  const samples = new Int16Array(2 * seconds * SAMPLE_RATE);
  for (let index = 0; index < samples.length; index += 1) {
    samples[index] = 8000 * Math.sin(((index >> 1) * 2 * Math.PI * 440) / SAMPLE_RATE);
  }
  const bytes = Buffer.from(samples.buffer);
  writeFileSync(file, Buffer.concat([wavHeader(bytes.length), bytes]));
  return file;
}
