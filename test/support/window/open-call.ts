/** Opens the page of a call whose sound is silence, with these answers of the main process. */
import { expect } from 'vitest';
import type { CallRecord } from '../../../src/domain/calls/call-record.ts';
import { summaryOf } from '../../../src/domain/calls/call-summary.ts';
import type { TranscriptionSnapshot } from '../../../src/domain/calls/transcription-state.ts';
import { toBase64 } from '../../../src/shared/base64.ts';
import { silentWav } from '../sound/silent-wav.ts';
import { openMainLayout } from './main-layout.ts';
import type { Answers } from './scripted-window.ts';

function callsState(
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
    'transcription.audioUrl': `data:audio/wav;base64,${toBase64(silentWav(call.durationSec))}`,
    ...answers,
  });
  const { page, button } = opened;
  await button('Transcription').click();
  await page.getByRole('button', { name: call.title ?? 'Call' }).click();
  await page.getByRole('heading', { name: 'Transcript' }).waitFor();
  await expect.poll(() => button('Play').isEnabled()).toBe(true);
  return opened;
}
