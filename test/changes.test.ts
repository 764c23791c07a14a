import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { taskScript } from '../stand-ins/router/script.ts';
import { shell } from './support/agent/asking-agent.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { startGitServer } from './support/git-server.ts';
import { testRepository, withoutUserSettings } from './support/test-repository.ts';

test('what a task has changed is looked at, committed, pushed and replaced beside it, with a Russian keyboard', async () => {
  // The test works as the superuser, whom git would refuse here.
  withoutUserSettings('[safe]\n\tdirectory = *\n');
  const script = taskScript([[shell('echo творожок > покупки.txt')], [{ say: 'Сделано' }]]);
  const { start, desktop, dataDir } = await appOnDesktop(script);
  const { user, screen } = desktop;
  const folder = user.folder();
  const { url, notes } = await startGitServer();
  const { git, write } = testRepository({ 'docs/a.md': '1\n2\n3\n', 'b.md': '1\n2\n' }, folder);
  git('remote', 'add', 'origin', `${url}/notes.git`);
  write({ 'docs/a.md': '1\nдва\n3\n4\n' });
  git('rm', '--quiet', 'b.md');
  user.takeAllIn(folder);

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
  await hands.click({ css: '.composer textarea' });
  await hands.writeIn('ru');
  await hands.type('запиши');
  await hands.press('Enter');
  await app.see('Сделано');

  await hands.click('Посмотреть');
  await app.see('рабочая копия');
  const shown = (await app.evaluate(
    `[...document.querySelectorAll('.changes-pane [role=treeitem][aria-label]')].map(row => row.ariaLabel)`,
  )) as readonly string[];
  const counted = git('diff', '--numstat', 'HEAD')
    .split('\n')
    .map(line => line.split('\t'));
  for (const [added, deleted, path = ''] of counted) {
    const name = path.split('/').at(-1);
    expect(shown).toContainEqual(expect.stringContaining(`${name}, +${added} −${deleted}, `));
  }

  await hands.click('Закоммитить');
  await hands.type('правка');
  await hands.press('Control+Enter');
  await expect.poll(() => git('log', '-1', '--format=%s')).toBe('правка');
  // With nothing left to commit, its button can't keep the focus.
  await expect.poll(() => app.focused()).toBe('Обновить');
  expect(git('status', '--porcelain')).toBe('');

  const window = await screen.focused();
  await hands.click('Запушить');
  await screen.windowOver(window);
  await hands.press('Tab');
  await hands.press('Enter');
  await expect.poll(() => notes.git('for-each-ref')).toContain(git('rev-parse', 'HEAD'));

  await hands.click('Эта задача');
  await app.see('покупки.txt');

  await hands.click({ name: 'Файлы', within: { css: '.workspace-toggles' } });
  await hands.click({ name: 'Поиск', within: { css: '.files-side-head' } });
  await hands.type('творожок');
  await app.see('Совпадений: 1, файлов: 1');
  await hands.click('Показать замену');
  await hands.click({ css: '[placeholder="Заменить"]' });
  await hands.type('чай');
  await hands.click('Заменить все');
  await hands.click({ name: 'Заменить все', within: { css: '[role=dialog]' } });
  await app.see('Нет совпадений');
  const [chatId = ''] = readdirSync(join(dataDir, 'work'));
  expect(readFileSync(join(dataDir, 'work', chatId, 'покупки.txt'), 'utf8')).toBe('чай\n');
});
