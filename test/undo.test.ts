import { hash } from 'node:crypto';
import { existsSync, lstatSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { MessageRecord } from '../src/domain/chats/chat-records.ts';
import { taskScript } from '../stand-ins/router/script.ts';
import { shell } from './support/agent/asking-agent.ts';
import { systemSpeaks } from './support/application/app-process.ts';
import { appOnDesktop } from './support/application/working-app.ts';

const FILES = 300;
const MAKE = `mkdir old && for n in $(seq ${FILES}); do echo "one $n" > old/$n; done
  echo keep > plan && chmod 600 plan && echo gone > gone`;
const CHANGE = `for n in $(seq ${FILES}); do echo "two $n" > old/$n; done
  echo changed > plan && chmod 755 plan && rm gone && mkdir new && echo new > new/file`;

test('a user takes back what the agent did, also when the application is killed meanwhile', async () => {
  const script = taskScript([
    ...[[shell(MAKE)], [{ say: 'Сделано' }]],
    ...[[shell(CHANGE)], [{ say: 'Изменено' }]],
  ]);
  const { start, dataDir, desktop } = await appOnDesktop(script);
  const env = systemSpeaks('ru');
  const sign = join(desktop.user.folder(), 'kill');
  const killedUndo = join(desktop.user.checkout, 'test/support/application/killed-undo.ts');
  const app = await start({
    env: { ...env, NODE_OPTIONS: `--import=${killedUndo}`, TARN_VERDAL_TEST_KILL_SIGN: sign },
  });
  const { hands } = app;
  const typed = () => app.evaluate('document.querySelector("textarea").value');
  await hands.writeIn('ru');
  await hands.type('создай');
  await hands.press('Enter');
  await app.see('Сделано');
  const [chatId = ''] = readdirSync(join(dataDir, 'work'));
  const folder = join(dataDir, 'work', chatId);
  const before = stateOf(folder);
  await hands.type('измени');
  await hands.press('Enter');
  await app.see('Изменено');
  const after = stateOf(folder);

  const undo = async () => {
    const messages = (await app.call('agent.messages', chatId)) as readonly MessageRecord[];
    const asked = { css: `#msg-${messages.findLast(({ role }) => role === 'user')?.id}` };
    await hands.hover(asked);
    await hands.click({ name: 'Отменить запрос', within: asked });
    await app.see('будет удалён');
    await hands.click('Вернуться');
  };
  await undo();
  await app.see('Запрос отменён, файлы возвращены.');
  expect(stateOf(folder)).toEqual(before);
  expect(await typed()).toBe('измени');
  await hands.click('Вернуть запрос');
  await app.see('Изменено');
  expect(stateOf(folder)).toEqual(after);
  expect(await typed()).toBe('');

  writeFileSync(sign, '');
  await undo();
  expect(await app.ended).toBeNull();
  expect(existsSync(join(folder, 'new/file'))).toBe(false);
  expect(stateOf(folder)).not.toEqual(before);
  const next = await start({ env });
  await expect.poll(() => stateOf(folder)).toEqual(before);
  await next.hands.click('Task');
  await next.hands.click('Вернуть запрос');
  await next.see('Изменено');
  expect(stateOf(folder)).toEqual(after);
});

function stateOf(folder: string): Record<string, string> {
  const state: Record<string, string> = {};
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    const stats = lstatSync(join(folder, name));
    if (!stats.isFile()) continue;
    const digest = hash('sha256', readFileSync(join(folder, name)));
    state[name] = `${stats.mode.toString(8)} ${digest}`;
  }
  return state;
}
