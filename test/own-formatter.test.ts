/** What a user sets for code in the settings, and what it does to the files of a task. */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';

const inDialog = (name: string | RegExp) => ({ name, within: { css: '.settings-dialog' } });
const inFoot = (name: string) => ({ name, within: { css: '.dialog-foot' } });

test('an own formatter changes the file that the agent wrote, and downloads are asked about', async () => {
  const { start, desktop } = await appOnDesktop(({ messages, tools }) => {
    if (tools.length === 0) return [{ say: 'Task' }];
    if (messages.some(({ role }) => role === 'tool')) return [{ say: 'Готово' }];
    return [{ call: 'write', with: { filePath: file, content: 'third\nfirst\nsecond\n' } }];
  });
  const folder = desktop.user.folder();
  const file = join(folder, 'my list.ts');
  const env = { ...systemSpeaks('ru'), TARN_VERDAL_TEST_PICK_FOLDER: folder };
  const app = await start({ env });
  const { hands } = app;
  await app.see('Stand-in Large');

  await hands.press('Control+,');
  await hands.click('Поиск по настройкам');
  await hands.writeIn('ru');
  await hands.type('форматировать');
  await hands.press('Enter');
  await expect.poll(() => app.focused()).toBe('Форматировать после правок');
  await hands.press('Enter');
  await hands.click(inDialog(/^Свои программы/));
  await hands.click(/^Дополнительно: свои программы/);
  await hands.click({ css: '.new-program [role=combobox]' });
  await hands.click({ name: 'Форматировщик', within: { css: '[role=listbox]' } });
  await hands.writeIn('us');
  await hands.click('Название');
  await hands.type('order');
  await hands.press('Tab');
  await hands.type('ts');
  await hands.press('Tab');
  await hands.type('sort -o $FILE $FILE');
  await hands.click(inFoot('Сохранить'));
  await app.see('Своих: 1');
  await hands.press('Escape');

  await hands.click('Новая задача');
  await hands.click(/^Файлы и папки:/);
  await hands.click('Добавить папку');
  await app.see('Папки задачи');
  await hands.press('Escape');
  await hands.click({ css: '.composer textarea' });
  await hands.type('Write the list');
  await hands.press('Enter');
  await app.see('Готово');
  await expect.poll(() => readFileSync(file, 'utf8')).toBe('first\nsecond\nthird\n');

  await hands.click(/^Подтверждения:/);
  await hands.click(/^Спрашивать всегда/);
  await app.see('Скачать typescript-language-server для TypeScript, JavaScript?');
  await hands.click('Не спрашивать');
  await hands.click(/^Настройки агента: /);
  await hands.click(/^Языки/);
  await app.see('Не скачивать');
});
