import { chownSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ATTACHMENTS_NOTE } from '../src/domain/chats/attachments-note.ts';
import type { ModelRequest } from '../stand-ins/router/script.ts';
import { appOnDesktop } from './support/application/working-app.ts';

test('a file of a granted folder is found after an at sign, and the agent gets it', async () => {
  const asked: ModelRequest[] = [];
  const { start, desktop } = await appOnDesktop(request => {
    if (request.tools.length > 0) asked.push(request);
    return [{ say: 'Прочитал' }];
  });
  const folder = desktop.user.folder();
  const report = join(folder, 'отчёт за март.md');
  writeFileSync(report, 'Всё продано.');
  chownSync(report, desktop.user.ids.uid, desktop.user.ids.gid);

  const app = await start({ env: { TARN_VERDAL_TEST_PICK_FOLDER: folder } });
  await app.choose({ language: 'ru' });
  const { hands } = app;
  await hands.click(/^Файлы и папки:/);
  await hands.click('Добавить папку');
  await app.see('Папки задачи');
  await hands.press('Escape');
  await hands.click({ css: '.composer textarea' });
  await hands.type('@');
  await hands.writeIn('ru');
  await hands.type('март');
  await app.see({ name: 'отчёт за март.md', within: { css: '[role=listbox]' } });
  await hands.press('Enter');
  await app.see({ css: '.attachment-card' });
  await hands.type('прочитай');
  await hands.press('Enter');
  await app.see('Прочитал');

  const told = asked[0]?.messages.at(-1)?.text;
  expect(told).toContain(`@"${report}" прочитай`);
  expect(told).toContain(`${ATTACHMENTS_NOTE}\n- отчёт за март.md (22 bytes): ${report}`);
});
