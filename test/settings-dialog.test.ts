import { globSync } from 'node:fs';
import { expect, test } from 'vitest';
import { taskScript } from '../stand-ins/router/script.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';

const inDialog = (name: string) => ({ name, within: { css: '.settings-dialog' } });
const inConfirmation = (name: string) => ({ name, within: { css: '.dialog-foot' } });

test('a user finds settings by a Russian keyboard, sees what a task cost, and deletes it for good', async () => {
  const usage = { inputTokens: 7, outputTokens: 5 };
  const script = taskScript(
    [[{ say: 'Готово' }, { usage: { ...usage, cost: 0.25 } }]],
    [{ say: 'Список' }, { usage: { ...usage, cost: 0 } }],
  );
  const { start, dataDir } = await appOnDesktop(script);
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;
  await app.see('Stand-in Large');
  await hands.writeIn('ru');
  await hands.type('Составь список');
  await hands.press('Enter');
  await app.see('Готово');
  await app.see({ css: 'nav [aria-current]' });

  await hands.press('Control+,');
  await app.see('Профиль');
  await expect.poll(() => app.focused()).toBe('Аккаунт');
  await hands.type('тема');
  await hands.press('Enter');
  await expect.poll(() => app.focused()).toBe('Тема');
  await hands.press('Enter');
  await hands.press('End');
  await hands.press('Enter');
  await app.see({ css: ':root[data-theme=dark]' });

  await hands.click(inDialog('Траты'));
  await app.see('1 задача');
  const amounts = `[...document.querySelectorAll('.usage-total, .device-spending dd')]
    .map(element => element.textContent)`;
  await expect.poll(() => app.evaluate(amounts)).toEqual(Array(4).fill('0,25 ₽'));
  await hands.press('Escape');

  const [chat] = (await app.call('agent.listChats')) as { id: string }[];
  // Where it works, and what an undo would need.
  const folders = () => globSync(`**/${chat?.id}`, { cwd: dataDir });
  await expect.poll(folders).toHaveLength(2);
  await hands.click({ css: 'nav [aria-current]' }, 'right');
  await hands.click({ name: 'Удалить', within: { css: '[role=menu]' } });
  await hands.click(inConfirmation('Удалить'));
  await hands.press('Control+,');
  await hands.click(inDialog('Архив'));
  await hands.click(inDialog('Удалить навсегда'));
  await hands.click(inConfirmation('Удалить навсегда'));
  await app.see('Удалённых чатов нет');
  await expect.poll(folders).toEqual([]);
  expect(await app.call('agent.listChats')).toEqual([]);
});
