import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { systemSpeaks } from './support/application/app-process.ts';
import { storeConversations } from './support/application/stored-conversation.ts';
import { appOnDesktop } from './support/application/working-app.ts';

const MESSAGES = 5000;

test('what was said in the middle of a long chat is found with a Russian keyboard, and the chat saved', async () => {
  const { start, dataDir, desktop } = await appOnDesktop();
  storeConversations(dataDir, { Short: 4, con: MESSAGES });
  desktop.user.takeAllIn(dataDir);
  const saved = desktop.user.folder();
  const app = await start({ env: { ...systemSpeaks('ru'), TARN_VERDAL_TEST_SAVE_DIR: saved } });
  const { hands } = app;
  await app.see('con');
  await hands.writeIn('ru');
  await hands.press('Control+k');
  await app.see('Недавние чаты');
  await hands.type('2500');
  await app.see('в сообщениях');
  await hands.press('Enter');
  await app.see({ css: '[id^="msg-"]', name: /^Question 2500/ });

  await hands.click('con', 'right');
  await hands.click('Экспорт в Markdown');
  await app.see('_con.md');
  const document = readFileSync(join(saved, '_con.md'), 'utf8');
  expect(document).toContain('<details><summary>Шаги агента: 2</summary>');
  expect(document).toContain(`Answer ${MESSAGES - 1}.`);
});
