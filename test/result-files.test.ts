import { readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, test } from 'vitest';
import { workingApp } from './support/application/working-app.ts';
import { temporaryFolder } from './support/temporary-folder.ts';

const CARD = { css: '.result-file.is-sent' };
const PREVIEW = { css: '.file-preview' };

test('the built-in agent asks, writes and hands over a file, which the user sees, opens elsewhere and edits', async () => {
  const desktop = temporaryFolder();
  const shown = join(desktop, 'shown');
  const setProgram = (script: string) =>
    writeFileSync(join(desktop, 'xdg-open'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const env = { PATH: `${desktop}${delimiter}${process.env.PATH}` };
  const app = await (await workingApp()).start({ env });
  await app.click('Describe the task');
  await app.type('Write list.md with "bread, milk"');
  await app.click('Send');
  await app.see('How should I lay out list.md?');
  await app.click(/^Checklist/);
  await app.see('Done: I have written list.md.');
  await app.see({ name: 'Task work folder', within: CARD });
  await app.see({ name: /^Write list.md$/, within: { css: '.sidebar' } });

  const file = await app.evaluate(`document.querySelector('.result-file-place').title`);
  await app.click({ name: 'Preview', within: CARD });
  await app.see({ name: 'milk', within: PREVIEW });

  setProgram('exit 3');
  await app.click({ name: 'Open in another app', within: PREVIEW });
  await app.see('“list.md” was not opened: this computer has no program for it');
  setProgram(`cat "$1" > '${shown}'`);
  await app.click({ name: 'Open in another app', within: PREVIEW });
  await expect.poll(() => readFileSync(shown, 'utf8')).toBe('- [ ] bread\n- [ ] milk');

  writeFileSync(String(file), 'bread\r\nmilk\r\n');
  await app.click({ name: 'Close', within: PREVIEW });
  await app.click({ name: 'Open in Tarn Verdal Notepad', within: CARD });
  await app.click({ css: '.cm-content' });
  await app.press('Control+End');
  await app.type('tea\n');
  await app.press('Control+s');
  await expect.poll(() => readFileSync(String(file), 'utf8')).toBe('bread\r\nmilk\r\ntea\r\n');
});
