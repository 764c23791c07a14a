import { expect, test } from 'vitest';
import { taskScript } from '../stand-ins/router/script.ts';
import type { App } from './support/application/app.ts';
import { workingApp } from './support/application/working-app.ts';
import { temporaryFolder } from './support/temporary-folder.ts';

const inside = (css: string, name: string) => ({ name, within: { css } });
const inProjects = (name: string) => inside('[aria-label=Projects]', name);

async function choose(app: App, row: string, action: string): Promise<void> {
  await app.click(inside('[aria-label=Recents]', row), 'right');
  await app.click(inside('[role=menu]', action));
}

test('a project, its chat and what was archived are found again the next day', async () => {
  const { start } = await workingApp(taskScript([[{ say: 'It is done' }]], [{ say: 'Plans' }]));
  const today = await start({ env: { TARN_VERDAL_TEST_PICK_FOLDER: temporaryFolder() } });
  await today.click('New project');
  await today.type('Garden');
  await today.click('Add folder');
  await today.see('Read and write');
  await today.click(inside('.dialog-foot', 'Create project'));
  await today.click('New task in this project');
  await today.see('Stand-in Large');
  await today.type('Plan the beds\n');
  await today.see('It is done');
  await choose(today, 'Plans', 'Duplicate');
  await choose(today, 'Plans (copy)', 'Archive');
  await today.gone('Plans (copy)');
  await today.click('Close window');
  expect(await today.ended).toBe(0);

  const tomorrow = await start();
  await tomorrow.click(inProjects('Garden'));
  await tomorrow.click(inside('.chat-table', 'Plans'));
  await tomorrow.see('It is done');
  await tomorrow.click(/^Account menu/);
  await tomorrow.click(/^Settings/);
  await tomorrow.click('Archive');
  await tomorrow.click('Bring back');
  await tomorrow.press('Escape');
  await tomorrow.click(inProjects('Garden'));
  await tomorrow.see(inside('.chat-table', 'Plans (copy)'));
});
