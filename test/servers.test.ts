import { expect, test } from 'vitest';
import type { App } from './support/application/app.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { startEngineServer } from './support/servers/engine-server.ts';

const inDialog = (name: string) => ({ name, within: { css: '.settings-dialog' } });
const inMenu = (name: string) => ({ name, within: { css: '[role=menu]' } });

async function openServers({ hands }: App): Promise<void> {
  await hands.press('Control+,');
  await hands.click(inDialog('Серверы'));
}

test('a user adds a server by its address, and has it again after a crash', async () => {
  const [{ start }, engine] = await Promise.all([
    appOnDesktop(undefined, { secure: true }),
    startEngineServer('secret'),
  ]);
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;
  await openServers(app);
  await hands.click('Добавить сервер');
  await expect.poll(() => app.focused()).toBe('Установить на сервер');
  await hands.press('ArrowDown');
  await hands.press('Enter');
  await expect.poll(() => app.focused()).toBe('https://server.example.com');
  await hands.type(`http://localhost:${engine.port}`);
  await hands.press('Tab');
  await hands.type('secrets');
  await hands.press('Tab');
  await hands.writeIn('ru');
  await hands.type('Рабочий');
  await hands.press('Enter');
  await app.see('Сервер не принял имя пользователя или пароль.');
  await hands.press('Shift+Tab');
  await hands.press('End');
  await hands.press('Backspace');
  await hands.press('Enter');
  await app.see('Модели не подключены');
  await app.see('Рабочий');
  await app.kill();

  const again = await start({ env: systemSpeaks('ru') });
  await openServers(again);
  await again.see('Модели не подключены');
  await again.hands.click('Действия с сервером');
  await again.hands.click(inMenu('Отключить'));
  await again.see('Отключён');
  await again.hands.click('Действия с сервером');
  await again.hands.click(inMenu('Убрать с этого компьютера'));
  await again.hands.click({ name: 'Убрать', within: { css: '.dialog-foot' } });
  await again.see('Работайте на своём сервере');
  expect(await again.call('remote.list')).toEqual([]);
});

test('a server that the user enrols appears by itself, ready for tasks', async () => {
  const { start, router } = await appOnDesktop(undefined, { secure: true });
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;
  await openServers(app);
  await hands.click('Добавить сервер');
  await hands.click(inMenu('Установить на сервер'));
  await app.see('vera@example.org');
  await router.enrolServer();
  await hands.click('Проверить');
  await app.see('Готов');
  await hands.click('Действия с сервером');
  await hands.click(inMenu('Убрать с этого компьютера'));
  await hands.click({ name: 'Убрать', within: { css: '.dialog-foot' } });
  await app.see('на этот компьютер ещё не добавлен');
  await hands.click(inDialog('Добавить'));
  await app.see('Готов');
});
