/** Calls: their first set-up, the list, and one that is open with its summary. */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { writeRecording } from '../../test/support/calls/recording-file.ts';
import type { Screen, Stage } from './stage.ts';

const NAMES = ['Weekly_plans.wav', 'Interview_with_a_designer.wav'];

export const CALL_SCREENS: readonly Screen[] = [
  { name: 'calls-setup', open: openPage },
  { name: 'calls-empty', open: finishSetup },
  { name: 'calls', open: importCalls },
  { name: 'calls-found', open: searchCalls },
  { name: 'call', open: openCall },
  { name: 'call-edited', open: editCall },
];

async function openPage({ app, t }: Stage): Promise<void> {
  await app.click(t('nav.transcription'));
  await app.see({ css: '.calls-intro' });
}

async function finishSetup(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await app.call('transcription.setEngine', 'server');
  await openPage(stage);
  await app.click(t('transcription.setup.done'));
  await app.see(t('transcription.empty'));
}

async function importCalls(stage: Stage): Promise<void> {
  const { app, picked } = stage;
  await finishSetup(stage);
  mkdirSync(picked, { recursive: true });
  await app.drop(
    NAMES.map((name, index) => {
      return writeRecording(join(picked, name), 40 + 30 * index);
    }),
  );
  await app.see({ css: '.call-row ~ .call-row' });
  await app.gone({ css: '.call-status' });
}

async function searchCalls(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await importCalls(stage);
  await app.click(t('transcription.search'));
  await app.type('begin');
  await app.see({ css: '.hit-mark' });
}

async function openCall(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await importCalls(stage);
  await app.click({ css: '.call-row-main' });
  await app.see(t('transcription.summary.section.questions'));
  await app.click(t('transcription.player.play'));
  await app.see({ css: '.is-past ~ .is-current .is-now' });
  await app.click(t('transcription.player.pause'));
}

async function editCall(stage: Stage): Promise<void> {
  const { app, t } = stage;
  await openCall(stage);
  await app.click({ css: '.segment-text' });
  await app.type('Hello! ');
  await app.see(t('transcription.summary.stale'));
}
