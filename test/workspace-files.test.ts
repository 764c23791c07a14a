import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';

test('files are renamed, moved and attached beside the task, with a Russian keyboard', async () => {
  const { start, desktop } = await appOnDesktop();
  const { user } = desktop;
  const folder = user.folder();
  mkdirSync(join(folder, 'архив'));
  writeFileSync(join(folder, 'list.txt'), 'хлеб\n');
  writeFileSync(join(folder, 'plan.txt'), 'план\n');
  user.takeAllIn(folder);
  const env = { ...systemSpeaks('ru'), TARN_VERDAL_TEST_PICK_FOLDER: folder };
  const app = await start({ env });
  const { hands } = app;
  const row = (name: string) => ({ css: `[data-tree-key$="/${name}"]` });
  await hands.click(/^Файлы и папки:/);
  await hands.click('Добавить папку');
  await hands.press('Escape');
  await hands.writeIn('ru');
  await hands.press('Control+\\');
  await hands.click(row('list.txt'));
  await app.see('хлеб');

  await hands.press('F2');
  await hands.type('покупки');
  await hands.press('Enter');
  await app.see({ name: 'покупки.txt', within: { css: '[role=tablist]' } });
  expect(readFileSync(join(folder, 'покупки.txt'), 'utf8')).toBe('хлеб\n');
  await expect.poll(() => app.focused()).toContain('покупки.txt');

  // The folder opens under the hand, and moves what stands below it.
  await hands.drag(row('покупки.txt'), row('архив'), () => app.shows('Папка пуста'));
  await app.see(row('архив/покупки.txt'));
  expect(existsSync(join(folder, 'архив', 'покупки.txt'))).toBe(true);

  const composer = { css: '.composer' };
  await hands.drag(row('plan.txt'), composer, () => app.shows({ css: '.drop-area-cover' }));
  await app.see({ name: 'plan.txt', within: composer });

  await hands.press('Control+\\');
  await app.gone(row('plan.txt'));
});
