/** A tool server that the user has set up in another agent application, from its file to its answer. */
import { spawnSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';

const SERVER = 'node_modules/@modelcontextprotocol/server-everything/dist/index.js';
const SECRET = 'a-secret-of-the-other-application';

test('a server of another application is imported, and its tool answers only when the user lets it', async () => {
  const answers: string[] = [];
  const { start, desktop, home, dataDir } = await appOnDesktop(({ messages, tools }) => {
    const echo = tools.find(({ name }) => name.endsWith('_echo'))?.name;
    if (!echo) return [{ say: 'Эхо' }];
    const last = messages.at(-1);
    if (last?.role === 'tool') answers.push(last.text);
    return answers.length < 2 ? [{ call: echo, with: { message: 'hi' } }] : [{ say: 'Готово' }];
  });
  const { user } = desktop;
  const everything = {
    command: user.node,
    args: [join(user.checkout, SERVER)],
    env: { API_KEY: SECRET },
  };
  writeFileSync(join(home, '.claude.json'), JSON.stringify({ mcpServers: { everything } }));
  const app = await start({ env: systemSpeaks('ru') });
  const { hands } = app;

  await hands.press('Control+,');
  await hands.click('Коннекторы');
  await hands.click('Импорт');
  await hands.click(/^Из Claude/);
  await hands.click('Импортировать (1)');
  await app.see('Импортировано коннекторов: 1 из 1');
  await hands.click('Найти коннектор');
  await hands.writeIn('us');
  await hands.type('everything');
  await app.see({ name: 'Команда на этом компьютере', within: { css: '.settings-list' } });
  await hands.press('Escape');

  await hands.click(/^Настройки агента: /);
  await hands.click(/^Коннекторы \(MCP\)\s*1 из 1/);
  await app.see('everything');
  await hands.press('Escape');
  await hands.press('Escape');
  await hands.click(/^Подтверждения:/);
  await hands.click(/^Спрашивать всегда/);
  await hands.click({ css: '.composer textarea' });
  await hands.type('Say hi');
  await hands.press('Enter');
  await hands.click('Разрешить один раз');
  await expect.poll(() => answers).toEqual(['Echo: hi']);
  await hands.click('Отклонить');
  await app.see('Готово');
  expect(answers[1]).toContain('Connector action denied');
  expect(JSON.stringify(app.events) + app.output).not.toContain(SECRET);
  expect(spawnSync('grep', ['-rlF', SECRET, dataDir], { encoding: 'utf8' }).stdout).toBe('');
});
