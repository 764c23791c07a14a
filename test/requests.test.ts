import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { MessageRecord } from '../src/domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS } from '../src/domain/tasks/task-settings.ts';
import { Store } from '../src/main/services/store/store.ts';
import { playerOf, taskScript } from '../stand-ins/router/script.ts';
import type { App } from './support/application/app.ts';
import { keyEvents } from './support/application/keyboard.ts';
import { workingApp } from './support/application/working-app.ts';
import { temporaryFolder } from './support/temporary-folder.ts';

const ID = `chat_req_${'0b'.repeat(16)}`;
const NOW = '(performance.timeOrigin + performance.now())';

test('a change is made as its card shows it, and not by keys that were meant for something else', async () => {
  const folder = temporaryFolder();
  const filePath = join(folder, 'query.sql');
  writeFileSync(filePath, '-- old\nselect 1;\n');
  const reading = Promise.withResolvers<void>();
  const play = playerOf(
    taskScript(
      [
        [{ call: 'edit', with: { filePath, oldString: '-- old', newString: '++ new' } }],
        [{ say: 'It is changed.' }],
      ],
      [{ say: 'Change the query' }],
    ),
  );
  const { start, dataDir } = await workingApp(request => reading.promise.then(() => play(request)));
  const store = new Store(dataDir);
  store.setSetting('grants.folders', [folder]);
  store.close();
  const app = await start();
  await app.choose({ language: 'en' });
  await app.call('sandbox.confirmHostAccess', `create:${ID}`);
  const folders = [{ path: folder, mode: 'rw' }];
  const settings = { ...DEFAULT_TASK_SETTINGS, approvals: 'auto-read', folders };
  await app.call('agent.startChat', settings, 'Change the query', [], ID);
  await app.click('Change the query');
  // While the user is in the composer, a card leaves the focus there.
  await expect.poll(() => app.focused()).toBe('Message the agent');
  await app.click({ name: 'Change the query', within: { css: 'main' } });
  await app.evaluate(`addEventListener('focusin', () => { window.focusedAt = ${NOW}; })`);
  reading.resolve();
  await expect.poll(() => app.focused()).toBe('Allow once');
  await app.see({ name: '--- old', within: { css: '.unified-diff:has(.diff-line-removed)' } });
  await app.see({ name: '+++ new', within: { css: '.unified-diff:has(.diff-line-added)' } });
  await app.see(filePath);

  // The key goes down in time but arrives too late, as it does on a busy machine.
  const focusedAt = Number(await app.evaluate('focusedAt'));
  await expect.poll(() => app.evaluate(NOW)).toBeGreaterThan(focusedAt + 800);
  await pressAt(app, 'Enter', focusedAt + 500);

  // Who takes the focus to be in the composer writes a message: its blanks allow nothing.
  await app.type('and then');
  expect(await app.evaluate('document.activeElement.value')).toBe('and then');

  await app.click('What the agent should know or do instead');
  await app.type('go on');
  expect(readFileSync(filePath, 'utf8')).toBe('-- old\nselect 1;\n');
  await app.click('Allow once');
  await app.see('It is changed.');
  expect(readFileSync(filePath, 'utf8')).toBe('++ new\nselect 1;\n');
  const feed = (await app.call('agent.messages', ID)) as readonly MessageRecord[];
  const parts = feed.flatMap(message => (message.role === 'assistant' ? message.parts : []));
  // Only the answer that came after the typing can have the note.
  expect(parts.filter(({ type }) => type === 'permission')).toMatchObject([
    { decision: 'once', note: 'go on' },
  ]);
});

async function pressAt(app: App, key: string, time: number): Promise<void> {
  for (const event of keyEvents(key)) {
    await app.devtools('Input.dispatchKeyEvent', { ...event, timestamp: time / 1000 });
  }
}
