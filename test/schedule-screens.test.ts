import { expect, test } from 'vitest';
import type { App } from './support/application/app.ts';
import { appOnDesktop } from './support/application/working-app.ts';

const rowsOf = (app: App) => app.evaluate('document.querySelectorAll(".schedule-row").length');

test('a task that was made by hand is one row, runs at a press, and is still paused the next day', async () => {
  const profile = await appOnDesktop(() => [{ say: 'Готово, всё собрано' }]);
  const app = await profile.start();
  await app.choose({ language: 'ru' });
  const { hands } = app;
  await hands.click('Запланированные');
  await hands.click({ css: '.page-actions .btn' });
  await app.see('Создать задачу');
  await hands.writeIn('ru');
  await hands.type('сводка');
  await hands.click({ css: '.schedule-prompt-field' });
  await hands.type('собери письма');
  await hands.click('По будням');
  await hands.click('Создать задачу');
  await app.gone('Создать задачу');
  await app.see('По будням, 09:00');
  expect(await rowsOf(app)).toBe(1);

  await hands.click('Запустить сейчас');
  await hands.click('Открыть чат');
  await app.see('Готово, всё собрано');
  await hands.click(/^Запланированные/);
  await hands.click('Включена');
  await app.see('на паузе');
  await app.stop();

  const next = await profile.start();
  await next.hands.click('Запланированные');
  await next.see('на паузе');
  expect(await rowsOf(next)).toBe(1);
});
