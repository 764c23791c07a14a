import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { appOnDesktop } from './support/application/working-app.ts';

const LAST_REQUEST = `[...document.querySelectorAll('.user-message')].at(-1).id`;

test('without a model of their own, somebody sees a sandbox ask, a page, a document and an undo', async () => {
  const { start, dataDir } = await appOnDesktop();
  const app = await start();
  const { hands } = app;
  await hands.click(/^Isolation:/);
  await hands.click(/^Process sandbox/);
  await hands.click({ css: '.composer textarea' });
  await hands.type('Make a web page\n');
  await hands.click('Allow once');
  await app.see('Done: the page is open beside our chat.');
  await app.see({ name: 'Apples', within: { css: '[role=tab]' } });

  await hands.click({ css: '.composer textarea' });
  await hands.type('Write a letter in Word: "Dear Vera"\n');
  await app.see('Done: open the letter to see its page.');
  await hands.click({ name: 'Preview', within: 'letter.docx' });
  await app.see({ css: 'iframe[title="letter.docx"]' });
  await hands.press('Escape');

  const [chat = ''] = readdirSync(join(dataDir, 'work'));
  const files = () => readdirSync(join(dataDir, 'work', chat));
  expect(files()).toContain('letter.docx');
  const asked = { css: `#${await app.evaluate(LAST_REQUEST)}` };
  await hands.hover(asked);
  await hands.click({ name: 'Undo request', within: asked });
  await hands.click({ name: 'Undo request', within: { css: '[role=dialog]' } });
  await app.see(/^Request undone, files put back/);
  expect(files()).not.toContain('letter.docx');
  expect(files()).toContain('index.html');
});
