import { globSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../stand-ins/router/start.ts';
import { startJobService } from '../stand-ins/web-host/job-service.ts';
import { loudnessOf } from './support/sound/sound-server.ts';
import { temporaryFolder } from './support/temporary-folder.ts';
import { openRecordingBrowser } from './support/web/recording-browser.ts';
import { startWebProcess } from './support/web/web-process.ts';

const HEADER_BYTES = 44;
const MICROPHONE = 500;
const TAB = 1000;

test('a browser records a tab and the microphone apart, and a killed host sends them once', async () => {
  const router = await startStandInRouter();
  onTestFinished(() => router[Symbol.asyncDispose]());
  const jobs = await startJobService();
  onTestFinished(() => jobs[Symbol.asyncDispose]());
  const folder = temporaryFolder();
  const env = {
    TARN_VERDAL_ROUTER: router.secureUrl,
    TARN_VERDAL_ROUTER_CERTIFICATE: await router.certificate(),
    TARN_TRANSCRIPTION_URL: jobs.url,
  };
  const start = () => startWebProcess(folder, env);
  const host = await start();

  const page = await openRecordingBrowser({ microphone: MICROPHONE, tab: TAB });
  await page.goto(host.url);
  await page.getByRole('button', { name: 'Allow' }).click();
  await page.getByRole('button', { name: 'Skip the tour' }).click();
  await page.getByRole('button', { name: 'Next' }).click();
  await page.getByRole('button', { name: 'Open Verdal' }).click();
  await page.getByRole('button', { name: 'Transcription' }).click();
  await page.getByRole('button', { name: 'Done' }).click();
  await page.getByRole('button', { name: 'Record', exact: true }).click();
  await page
    .getByText(/^00:(0[3-9]|[1-5]\d)$/)
    .first()
    .waitFor();
  await page.getByRole('button', { name: /^Stop/ }).first().click();
  await expect.poll(() => jobs.uploads).toHaveLength(1);
  await host.kill();

  const [me, them] = channelsIn(folder);
  expect(loudnessOf(MICROPHONE, me)).toBeGreaterThan(10 * loudnessOf(TAB, me));
  expect(loudnessOf(TAB, them)).toBeGreaterThan(10 * loudnessOf(MICROPHONE, them));

  await start();
  await page
    .getByText(/bytes were heard/)
    .first()
    .waitFor();
  expect(jobs.uploads).toHaveLength(1);
});

/** Of the one call that was recorded. */
function channelsIn(folder: string): [me: Int16Array, them: Int16Array] {
  const [file = ''] = globSync(join(folder, '**/calls/*/audio.wav'));
  const sound = Uint8Array.from(readFileSync(file).subarray(HEADER_BYTES));
  const samples = new Int16Array(sound.buffer);
  return [samples.filter((_, at) => at % 2 === 0), samples.filter((_, at) => at % 2 === 1)];
}
