import { expect, test } from 'vitest';
import type { ChatRecord } from '../src/domain/chats/chat-records.ts';
import type { ScheduledTask } from '../src/domain/schedules/scheduled-tasks.ts';
import type { RemoteJobView } from '../src/domain/servers/server-jobs.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';
import { PATIENCE_MS } from './support/patience.ts';

const PATIENCE = { timeout: PATIENCE_MS };
const inRow = (name: string) => ({ name, within: { css: '.schedule-row' } });

test('a task goes to a server that never answers a killed application, and runs only there', async () => {
  const profile = await appOnDesktop(() => [{ say: 'Всё спокойно' }], { secure: true });
  const { router } = profile;
  const { serverId, server } = await router.enrolServer();
  const start = () => profile.start({ env: systemSpeaks('ru') });
  const app = await start();
  const { hands } = app;
  const { id } = (await app.call('remote.importAccountServer', serverId)) as { id: string };

  await hands.click('Запланированные');
  await hands.click({ css: '.page-actions .btn' });
  await app.see('Создать задачу');
  await hands.writeIn('ru');
  await hands.type('сводка');
  await hands.click({ css: '.schedule-prompt-field' });
  await hands.type('собери письма');
  await hands.click('Создать задачу');
  await app.gone('Создать задачу');

  await hands.click(inRow('Изменить'));
  await hands.click({ name: /^Место:/, within: { css: '.dialog' } });
  await hands.click({ name: /^Сервер/, within: { css: '[role=radiogroup]' } });
  await app.see('Часовой пояс');
  await app.gone({ css: '.schedule-editor-problem' });
  const isMade = new Promise<void>(resolve => {
    server.onRequest(({ body }) => {
      if (body.includes('"jobs.create"')) resolve();
    });
  });
  server.cause({ operation: 'jobs.create', what: 'lost' });
  await hands.click('Сохранить');
  await isMade;
  const jobs = (from: typeof app) =>
    from.call('remote.jobs', id) as Promise<readonly RemoteJobView[]>;
  await expect.poll(() => jobs(app), PATIENCE).toMatchObject([{ ownership: 'pending' }]);
  await app.kill();

  const next = await start();
  await next.hands.click('Запланированные');
  await next.see('Завершить передачу');
  const tasks = () => next.call('scheduled.list') as Promise<readonly ScheduledTask[]>;
  expect(await tasks()).toMatchObject([{ enabled: false, nextRunAt: null }]);
  await next.hands.click('Завершить передачу');
  await next.hands.click(inRow('Запустить сейчас'));
  await next.hands.click(inRow('Открыть чат'));
  await next.see('Всё спокойно');
  expect(await jobs(next)).toMatchObject([{ ownership: 'server', name: 'сводка' }]);
  const chats = () => next.call('agent.listChats') as Promise<readonly ChatRecord[]>;
  await expect.poll(chats, PATIENCE).toMatchObject([{ title: 'сводка', status: 'done' }]);
});
