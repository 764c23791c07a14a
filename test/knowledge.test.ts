import { expect, test } from 'vitest';
import type { ModelRequest } from '../stand-ins/router/script.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';

test('what the user writes down for the agent is kept as the settings close, and reaches the next task', async () => {
  const told: string[] = [];
  const { start } = await appOnDesktop(({ messages, tools }: ModelRequest) => {
    if (tools.length === 0) return [{ say: 'Отчёт' }];
    told.push(messages.map(({ text }) => text).join('\n'));
    if (messages.at(-1)?.role === 'tool') return [{ say: 'Готово' }];
    return [{ call: 'skill', with: { name: 'weekly-report' } }];
  });
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;
  await hands.press('Control+,');
  await hands.click('Память и инструкции');
  // What comes late moves the field away from under the hand.
  await app.see('Заметок пока нет.');
  await hands.click({ css: '.memory-new input' });
  await hands.type('sales.md');
  await app.see({ css: '.memory-new button:not([disabled])' });
  await hands.press('Enter');
  await app.see({ css: '#memory-note:focus' });
  await hands.writeIn('ru');
  await hands.type('Отчёт сдаём в пятницу');
  await hands.press('Escape');
  await expect.poll(() => app.call('memory.read', 'sales.md')).toBe('Отчёт сдаём в пятницу');

  await hands.press('Control+,');
  await hands.click('Навыки');
  await hands.click('Новый навык');
  await hands.writeIn('us');
  await hands.type('Weekly Report');
  await hands.press('Tab');
  await hands.writeIn('ru');
  await hands.type('Для отчётов');
  await hands.press('Tab');
  await hands.type('Начни с итогов');
  await hands.click('Сохранить');
  await app.see('weekly-report: Вкл.');
  await hands.press('Escape');

  await hands.click({ css: '.composer textarea' });
  await hands.type('Сделай отчёт');
  await hands.press('Enter');
  await app.see('Готово');
  expect(told[0]).toContain('- sales.md — Отчёт сдаём в пятницу');
  expect(told[1]).toContain('Начни с итогов');
});
