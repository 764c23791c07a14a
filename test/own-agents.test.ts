/** What a user makes in the settings for their agents, and what becomes of it in a task. */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { ModelRequest } from '../stand-ins/router/script.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';

const inDialog = (name: string) => ({ name, within: { css: '.settings-dialog' } });
const inFoot = (name: string) => ({ name, within: { css: '.dialog-foot' } });

test('an own agent, a command and a rule work as the settings said they would', async () => {
  const asked: ModelRequest[] = [];
  const { start, desktop } = await appOnDesktop(request => {
    if (request.tools.length === 0) return [{ say: 'Task' }];
    const name = ['a.env', 'a.txt'][asked.push(request) - 1];
    if (!name) return [{ say: 'Готово' }];
    return [{ call: 'write', with: { filePath: join(folder, name), content: 'KEY=1' } }];
  });
  const folder = desktop.user.folder();
  const env = { ...systemSpeaks('ru'), TARN_VERDAL_TEST_PICK_FOLDER: folder };
  const app = await start({ env });
  const { hands } = app;
  await app.see('Stand-in Large');
  await hands.click(/^Файлы и папки:/);
  await hands.click('Добавить папку');
  await app.see('Папки задачи');
  await hands.press('Escape');

  await hands.press('Control+,');
  await hands.click(inDialog('Агенты'));
  await hands.click('Добавить агента');
  await hands.writeIn('ru');
  await hands.type('Редактор');
  await hands.click('Инструкции');
  await hands.type('Отвечай стихами');
  await hands.click(inFoot('Сохранить'));
  await app.see('Изменить агента «Редактор»');

  await hands.click(inDialog('Команды'));
  await hands.click(/^\/translate/);
  await hands.click({ css: '.command-trial input' });
  await hands.writeIn('us');
  await hands.type('"May report.docx" English');
  const preview = 'Переведи May report.docx на English. Сохрани форматирование';
  await app.see(new RegExp(`^${preview}`));
  const sent = await app.evaluate(`document.querySelector('.command-trial-sent').textContent`);
  await hands.click(inFoot('Сохранить'));
  await app.see('Изменить команду «translate»');
  await hands.press('Escape');

  await hands.click(/^Настройки агента: /);
  await hands.click(/^Правила разрешений/);
  await hands.click('Не трогать .env');
  await hands.click({ name: 'Инструмент', within: { css: '.rules-check' } });
  await hands.click({ name: 'Правка файла', within: { css: '[role=listbox]' } });
  await hands.click({ css: '.rules-check input' });
  await hands.type('a.env');
  await app.see('Запретит');
  await hands.click(inFoot('Сохранить'));

  await hands.click(/^Агент: /);
  await hands.click(/^Редактор/);
  await hands.click({ css: '.composer textarea' });
  await hands.type('/translate "May report.docx" English');
  await hands.press('Enter');
  await app.see('Готово');

  const [first] = asked;
  expect(first?.messages.find(({ role }) => role === 'system')?.text).toContain('Отвечай стихами');
  expect(first?.messages.findLast(({ role }) => role === 'user')?.text).toContain(sent);
  expect(readdirSync(folder)).toEqual(['a.txt']);

  await hands.press('Control+,');
  await hands.click(inDialog('Папки'));
  await app.see('1 чат');
  await hands.click(`Отозвать: ${folder}`);
  await hands.click(inFoot('Отозвать'));
  await app.see('Разрешённых папок пока нет.');
  const [chat] = (await app.call('agent.listChats')) as { settings: { folders: unknown[] } }[];
  expect(chat?.settings.folders).toEqual([]);
});
