import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { expect, test } from 'vitest';
import type { CallRecord } from '../src/domain/calls/call-record.ts';
import type { CallSummary } from '../src/domain/calls/call-summary.ts';
import type { TranscriptionSnapshot } from '../src/domain/calls/transcription-state.ts';
import type { App } from './support/application/app.ts';
import { workingApp } from './support/application/working-app.ts';
import { writeRecording } from './support/calls/recording-file.ts';
import { temporaryFolder } from './support/temporary-folder.ts';

const MP3 = fileURLToPath(new URL('../src/application/calls/media/tone.mp3', import.meta.url));

test('recordings that are dropped become calls, and keep what is corrected in them', async () => {
  const folder = temporaryFolder();
  const notes = join(folder, 'notes.txt');
  writeFileSync(notes, 'not a recording');
  const profile = await workingApp();
  // The browser would then leave out files whose names have other letters.
  const app = await profile.start({ env: { LC_ALL: 'C' } });
  await app.call('transcription.setEngine', 'server');
  await app.call('transcription.completeSetup');
  await app.click('Transcription');
  await app.see('Import a recording');

  await app.drop([MP3, notes, writeRecording(join(folder, 'Планы_команды.wav'), 40)]);
  await app.see('This file can’t be imported');
  await expect.poll(() => callsIn(app)).toMatchObject([ready(40), ready(2)]);

  await app.click({ css: '.call-row-main' });
  await app.click({ css: '[contenteditable]' });
  await app.type('Indeed ');
  // The phrase has neither rested nor been left.
  await app.stop();

  const next = await profile.start();
  const [{ id = '' } = {}] = await callsIn(next);
  const { segments } = (await next.call('transcription.call', id)) as CallRecord;
  expect(segments[0]?.text).toContain('Indeed');
});

const ready = (durationSec: number) => ({ durationSec, status: 'ready' });

async function callsIn(app: App): Promise<readonly Partial<CallSummary>[]> {
  return ((await app.call('transcription.state')) as TranscriptionSnapshot).calls;
}
