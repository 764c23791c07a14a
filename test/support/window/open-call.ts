/** Opens the page of a call whose sound is silence, with these answers of the main process. */
import { expect } from 'vitest';
import type { CallRecord } from '../../../src/domain/calls/call-record.ts';
import { summaryOf } from '../../../src/domain/calls/call-summary.ts';
import type { TranscriptionSnapshot } from '../../../src/domain/calls/transcription-state.ts';
import { openMainLayout } from './main-layout.ts';
import type { Answers } from './scripted-window.ts';

const SAMPLE_RATE = 3000;
const HEADER_BYTES = 44;

export function callsState(
  calls: readonly CallRecord[],
  fields: Partial<TranscriptionSnapshot> = {},
): TranscriptionSnapshot {
  return {
    setupDone: true,
    engine: 'local',
    retentionDays: 30,
    server: null,
    models: { status: 'ready', total: 1 },
    hardware: null,
    permissions: { microphone: 'granted', systemAudio: 'granted' },
    recording: null,
    calls: calls.map(summaryOf),
    ...fields,
  };
}

export async function openCall(call: CallRecord, answers: Answers = {}) {
  const opened = await openMainLayout({
    'transcription.state': callsState([call]),
    'transcription.call': call,
    'transcription.audioUrl': silence(call.durationSec),
    ...answers,
  });
  const { page, button } = opened;
  await button('Transcription').click();
  await page.getByRole('button', { name: call.title ?? 'Call' }).click();
  await page.getByRole('heading', { name: 'Transcript' }).waitFor();
  await expect.poll(() => button('Play').isEnabled()).toBe(true);
  return opened;
}

/** As an address. */
function silence(seconds: number): string {
  const samples = Buffer.alloc(seconds * SAMPLE_RATE, 128);
  const header = Buffer.alloc(HEADER_BYTES);
  header.write('RIFF', 0);
  header.writeUInt32LE(HEADER_BYTES - 8 + samples.length, 4);
  header.write('WAVEfmt ', 8);
  header.writeUInt32LE(16, 16);
  header.writeUInt16LE(1, 20);
  header.writeUInt16LE(1, 22);
  header.writeUInt32LE(SAMPLE_RATE, 24);
  header.writeUInt32LE(SAMPLE_RATE, 28);
  header.writeUInt16LE(1, 32);
  header.writeUInt16LE(8, 34);
  header.write('data', 36);
  header.writeUInt32LE(samples.length, 40);
  return `data:audio/wav;base64,${Buffer.concat([header, samples]).toString('base64')}`;
}
