import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { CallRecord } from '../src/domain/calls/call-record.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { writeRecording } from './support/calls/recording-file.ts';
import { SoundServer } from './support/sound/sound-server.ts';

test('a user imports a recording, hears it, corrects a phrase by a Russian keyboard and saves it', async () => {
  const sound = await SoundServer.start();
  const { start, desktop } = await appOnDesktop();
  const folder = desktop.user.folder();
  const app = await start({ env: { ...systemSpeaks('ru'), TARN_VERDAL_TEST_SAVE_DIR: folder } });
  const { hands } = app;
  await hands.writeIn('ru');
  await hands.click('Транскрибация');
  await hands.click(/^На сервере Tarn/);
  await hands.click('Готово');
  await app.see('Звонков пока нет');
  await app.drop([writeRecording(join(folder, 'plans.wav'), 40)]);
  await app.see({ css: '.call-row-main' });
  await app.gone({ css: '.call-status' });
  await hands.click({ css: '.call-row-main' });

  const speakers = sound.recordSpeakers();
  await hands.click('Воспроизвести');
  // An imported recording is stored as that of the others, with the user's own side silent.
  await expect.poll(() => speakersHeard(readFileSync(speakers))).toEqual(['left', 'right']);
  await app.see({ css: '.is-past ~ .is-current .is-now' });
  await hands.press(' ');
  await app.see('Воспроизвести');

  await hands.click({ css: '.segment-text' });
  await hands.press('Home');
  await hands.type('Итак, ');
  await hands.click('Звонки');
  const { calls } = (await app.call('transcription.state')) as { calls: { id: string }[] };
  const id = calls[0]?.id;
  const firstPhrase = async () =>
    ((await app.call('transcription.call', id)) as CallRecord).segments[0]?.text;
  await expect.poll(firstPhrase).toBe('Итак, Good morning, can you hear me?');

  await hands.click({ css: '.call-row-main' });
  await app.see('Расшифровку правили после саммари — оно может не совпадать с текстом.');
  for (const item of ['Экспорт', /^Markdown/, 'Скачать запись']) {
    if (typeof item === 'string') await hands.click(/^Ещё: экспорт/);
    await hands.click({ name: item, within: { css: '[role=menu]' } });
  }
  const { title } = (await app.call('transcription.call', id)) as CallRecord;
  const saved = (extension: string) => join(folder, `${title}.${extension}`);
  await expect.poll(() => readFileSync(saved('md'), 'utf8')).toContain('Итак, Good morning');
  await expect.poll(() => existsSync(saved('ogg')) || existsSync(saved('wav'))).toBe(true);
});

function speakersHeard(recorded: Buffer): readonly string[] {
  const samples = new Int16Array(new Uint8Array(recorded).buffer, 0, recorded.length >> 1);
  return ['left', 'right'].filter((_, side) =>
    samples.some((sample, index) => index % 2 === side && Math.abs(sample) > 1000),
  );
}
