import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { APPLICATION_NAME } from '../src/shared/build-settings.ts';
import type { ModelStep } from '../stand-ins/router/script.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { PATIENCE_MS } from './support/patience.ts';

const PATIENCE = { timeout: PATIENCE_MS };
const MAKES_FILE = { call: 'bash', with: { command: 'touch made.txt', description: 'Файл' } };
const inTray = (name: string) => ({ name, within: { css: '.queue-tray' } });

test('a user gives a server a task with its folder, steers it there, and takes the work home', async () => {
  const heard: string[] = [];
  const { start, router, desktop } = await appOnDesktop(
    ({ tools, messages }): readonly ModelStep[] => {
      if (tools.length === 0) return [{ say: 'Задача' }];
      if (messages.at(-1)?.role === 'tool') return [{ say: 'Файл готов' }, { pause: 600_000 }];
      const said = messages.findLast(({ role }) => role === 'user')?.text ?? '';
      heard.push(said);
      return said === 'сделай' ? [MAKES_FILE] : [{ say: `Ответ: ${said}` }];
    },
    { secure: true },
  );
  const home = desktop.user.folder();
  const folder = join(home, 'shop');
  mkdirSync(folder);
  writeFileSync(join(folder, 'notes.md'), 'mine');
  desktop.user.takeAllIn(home);
  const { serverId, server } = await router.enrolServer();
  const startPicking = (picked: string) =>
    start({
      env: {
        ...systemSpeaks('ru'),
        TARN_VERDAL_TEST_PICK_FOLDER: picked,
        // The copy would be shown by another program, over the window.
        TARN_VERDAL_TEST_SHELL_LOG: '1',
      },
    });
  const app = await startPicking(folder);
  const { hands } = app;
  await app.call('remote.importAccountServer', serverId);

  await hands.click(/^Файлы и папки/);
  await hands.click('Добавить папку');
  await app.see({ name: 'shop', within: { css: '.composer-tray' } });
  await hands.press('Escape');
  await hands.click(/^Место:/);
  await hands.click({ name: /^Сервер/, within: { css: '[role=radiogroup]' } });
  await hands.click('Подтверждения: Без подтверждений');
  await hands.click(/^Спрашивать всегда/);
  await hands.click({ css: '.composer textarea' });
  await hands.writeIn('ru');
  await hands.type('сделай');
  await app.see({ css: '.send-button:enabled' });
  const window = await desktop.screen.focused();
  await hands.press('Enter');
  // The safe answer has the focus of the one question, whether the folder may go there.
  await expect.poll(() => desktop.screen.windows(APPLICATION_NAME), PATIENCE).toHaveLength(2);
  await desktop.screen.windowOver(window);
  await hands.press('Tab');
  await hands.press('Enter');
  await hands.click('Разрешить один раз');
  await app.see('Файл готов');
  expect(heard).toEqual(['сделай']);

  for (const text of ['раз', 'два', 'три']) {
    await hands.click({ css: '.composer textarea' });
    await hands.type(text);
    await hands.press('Enter');
    await app.see(inTray(text));
  }
  await hands.click(inTray('три'));
  await hands.press('Alt+ArrowUp');
  await hands.press('Alt+ArrowUp');
  await app.see({ name: 'три', within: { css: '.queue-row:first-child' } });
  await hands.click({ css: '.composer textarea' });
  await hands.click('Остановить');
  await hands.click('Продолжить');
  await app.see('Ответ: два');
  expect(heard).toEqual(['сделай', 'три', 'раз', 'два']);

  await expect
    .poll(() => app.call('agent.listChats'), PATIENCE)
    .toMatchObject([{ status: 'done' }]);
  await app.stop();

  const later = await startPicking(home);
  await later.hands.click({ name: 'Задача', within: { css: 'nav' } });
  await later.hands.click('Окружение');
  await later.hands.click('Скачать копию проекта');
  await later.see('Копия проекта сохранена');
  const copy = readdirSync(home).find(name => name !== 'shop') ?? '';
  expect(readdirSync(join(home, copy)).toSorted()).toEqual(['made.txt', 'notes.md']);
  expect(readdirSync(folder)).toEqual(['notes.md']);

  await server.goDown();
  await later.hands.click({ css: 'nav [aria-current]' }, 'right');
  await later.hands.click({ name: 'Удалить', within: { css: '[role=menu]' } });
  await later.hands.click({ name: 'Удалить', within: { css: '.dialog-foot' } });
  await later.see('удаление повторится само');
  await server.comeBack();
  await expect.poll(() => later.call('agent.listChats'), PATIENCE).toEqual([]);
});
