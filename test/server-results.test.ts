import { readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { ChatRecord } from '../src/domain/chats/chat-records.ts';
import type { RemoteEnvironment } from '../src/domain/servers/environments.ts';
import type { RemoteConnectionInfo } from '../src/domain/servers/remote-connections.ts';
import { DEFAULT_TASK_SETTINGS } from '../src/domain/tasks/task-settings.ts';
import { STAND_IN_MODELS } from '../stand-ins/router/models.ts';
import { taskScript } from '../stand-ins/router/script.ts';
import { shell } from './support/agent/asking-agent.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { PATIENCE_MS } from './support/patience.ts';
import { startTestServer } from './support/servers/stand-in-server.ts';

const PATIENCE = { timeout: PATIENCE_MS };
const LINES = Array.from({ length: 20 }, (_, index) => `${index + 1}\n`);

test('a folder goes to a server, comes back with the work of its task and of the user, and can be put back', async () => {
  const work = 'sed -i 1s/.*/agent/ plan.md && echo new > new.md';
  const { start, desktop, router } = await appOnDesktop(
    taskScript([[shell(work)], [{ say: 'Готово' }]]),
  );
  const models = { url: router.url, key: router.issueKey().key };
  const server = await startTestServer({ kind: 'supervisor', router: models });
  const { user } = desktop;
  const folder = user.folder();
  const plan = join(folder, 'plan.md');
  writeFileSync(plan, LINES.join(''));
  user.takeAllIn(folder);

  const env = { ...systemSpeaks('ru'), TARN_VERDAL_TEST_PICK_FOLDER: folder };
  const app = await start({ env });
  const { hands } = app;
  const { id } = (await app.call('remote.add', server.input)) as RemoteConnectionInfo;
  await hands.press('Control+,');
  await hands.click('Серверы');
  await hands.click('Сведения о сервере');
  await hands.click('ID проекта на сервере');
  await hands.type('notes');
  await hands.click('Выбрать папку и подготовить снимок');
  await hands.click('Опубликовать снимок');
  await app.see('Снимок опубликован на сервере');

  const target = { kind: 'remote', connectionId: id, projectId: 'notes', directory: '/workspace' };
  const settings = {
    ...DEFAULT_TASK_SETTINGS,
    modelId: STAND_IN_MODELS[0]?.id,
    tools: { ...DEFAULT_TASK_SETTINGS.tools, browser: false },
    executionTarget: target,
  };
  await app.call('agent.startChat', settings, 'Work', [], `chat_req_${'0a'.repeat(16)}`);
  const chats = () => app.call('agent.listChats') as Promise<readonly ChatRecord[]>;
  await expect.poll(chats, PATIENCE).toMatchObject([{ status: 'done' }]);
  const [chat] = await chats();
  const said = async () => JSON.stringify(await app.call('agent.messages', chat?.id));
  await expect.poll(said, PATIENCE).toContain('Готово');
  const [task] = (await app.call('remote.environments', id)) as readonly RemoteEnvironment[];
  await app.call('remote.stopEnvironment', id, task?.id, task?.generation);

  const mine = LINES.with(19, 'user\n');
  writeFileSync(plan, mine.join(''));
  await hands.click('Обновить список');
  await hands.click({ css: '.server-grant [role=combobox]' });
  await hands.click(task?.id ?? '');
  await hands.click('Получить и сравнить результаты');
  await hands.click('Применить выбранные изменения');
  await app.see('Применено: 2. Конфликтов: 0.');
  expect(readFileSync(plan, 'utf8')).toBe(mine.with(0, 'agent\n').join(''));

  await hands.click('Резервные копии и восстановление');
  await hands.click('plan.md');
  await hands.click('Восстановить выбранные файлы из копии');
  await app.see('Применено: 1. Конфликтов: 0.');
  expect(readFileSync(plan, 'utf8')).toBe(mine.join(''));
  expect(readFileSync(join(folder, 'new.md'), 'utf8')).toBe('new\n');
  expect(statSync(plan).nlink).toBe(1);
});
