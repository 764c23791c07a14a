import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { workingApp } from './support/application/working-app.ts';

test('a new user does a first task by mouse and keys, and goes on the next day', async () => {
  const { open, allowSignIn, dataDir } = await workingApp();
  const chatIds = () =>
    execFileSync('sqlite3', [join(dataDir, 'verdal.sqlite'), 'SELECT id FROM chats']).toString();

  const today = await open();
  await today.click('Sign in with Tarn LLM');
  await today.see('Waiting for confirmation in the browser');
  await allowSignIn(today);
  await today.see('Vera, what should I do?');
  await today.see('Stand-in Large');
  await today.type('Write list.md with "bread, milk"\n');

  // The turn is still under way: it waits for the answer.
  await today.see('How should I lay out list.md?');
  await today.see('Looked through the folder');
  await today.click('Checklist');
  await today.see('Done: I have written list.md.');
  await today.click({ name: 'Preview', within: 'list.md' });
  await today.see({ name: 'milk', within: { css: '.file-preview' } });
  await today.press('Escape');
  const made = chatIds();
  expect(made).toMatch(/^chat_req_[0-9a-f]{32}\n$/);
  await today.click('Close window');
  expect(await today.ended).toBe(0);

  const tomorrow = await open();
  await tomorrow.click({ name: /^Write list\.md/, within: { css: 'nav' } });
  await tomorrow.see('Done: I have written list.md.');
  await tomorrow.click('Message the agent');
  await tomorrow.type('What is there now?\n');
  await tomorrow.see(/This is what I found in the folder:.*list\.md/);
  expect(chatIds()).toBe(made);
  await tomorrow.press('Control+n');
  await tomorrow.see('Vera, what should I do?');
  await tomorrow.press('Control+[');
  await tomorrow.see('This is what I found in the folder');
  expect(today.output + tomorrow.output).not.toMatch(/renderer(?!: loaded)/);
});
