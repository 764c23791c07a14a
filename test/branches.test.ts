import { chmodSync, chownSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { testRepository, withoutUserSettings } from './support/test-repository.ts';

test('the branch of a task’s folder is changed beside the message, with a Russian keyboard', async () => {
  // The test works as the superuser, whom git would refuse here.
  withoutUserSettings('[safe]\n\tdirectory = *\n');
  const { start, desktop } = await appOnDesktop();
  const { user } = desktop;
  const folder = user.folder();
  const { git, write } = testRepository({ 'notes.md': 'One\n' }, folder);
  git('branch', 'черновик');
  write({ 'notes.md': 'Two\n' });
  git('commit', '--quiet', '--all', '--message=Two');
  write({ 'notes.md': 'Mine\n' });
  user.takeAllIn(folder);
  const current = () => git('branch', '--show-current');

  const env = {
    ...systemSpeaks('ru'),
    TARN_VERDAL_TEST_PICK_FOLDER: folder,
    GIT_CONFIG_GLOBAL: '/dev/null',
  };
  const app = await start({ env });
  const { hands } = app;
  await hands.click(/^Файлы и папки:/);
  await hands.click('Добавить папку');
  await app.see('Папки задачи');
  await hands.press('Escape');
  await hands.click('Ветка: main');
  await hands.writeIn('ru');
  await hands.type('черн');
  await hands.press('Enter');
  await app.see(/изменения в рабочей копии/);

  await hands.click('Ветка: main');
  await hands.click('Новая ветка');
  await hands.type('правка');
  await hands.click(/^На основе/);
  await app.see({ css: '[role=listbox] [aria-selected=true]' });
  await hands.press('Escape');
  await hands.click('Создать и перейти');
  await app.see('Ветка: правка');
  expect(current()).toBe('правка');

  git('commit', '--quiet', '--all', '--message=Mine');
  user.takeAllIn(folder);
  await hands.click('Ветка: правка');
  await hands.click({ name: 'черновик', within: { css: '[role=menu]' } });
  await app.see('Ветка: черновик');
  expect(current()).toBe('черновик');

  // As when somebody else has made the repository.
  chownSync(join(folder, '.git'), 0, 0);
  chownSync(folder, 0, 0);
  chmodSync(folder, 0o755);
  await app.evaluate(`dispatchEvent(new Event('focus'))`);
  await app.see('Чужой репозиторий');
});
