import { readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, test } from 'vitest';
import { workingApp } from './support/application/working-app.ts';
import { temporaryFolder } from './support/temporary-folder.ts';

const CARD = { css: '.result-file.is-sent' };

test('the built-in agent asks, writes and hands over a file, which opens in the program for it', async () => {
  const desktop = temporaryFolder();
  const shown = join(desktop, 'shown');
  const setProgram = (script: string) =>
    writeFileSync(join(desktop, 'xdg-open'), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
  const env = {
    PATH: `${desktop}${delimiter}${process.env.PATH}`,
    TARN_VERDAL_TEST_SAVE_DIR: desktop,
  };
  const app = await (await workingApp()).start({ env });
  await app.click('Describe the task');
  await app.type('Write list.md with "bread, milk"');
  await app.click('Send');
  await app.see('How should I lay out list.md?');
  await app.click(/^Checklist/);
  await app.see('Done: I have written list.md.');
  await app.see({ name: 'Task work folder', within: CARD });
  await app.see({ name: /^Write list.md$/, within: { css: '.sidebar' } });

  setProgram('exit 3');
  await app.click({ name: 'Open', within: CARD });
  await app.see('“list.md” was not opened: this computer has no program for it');

  setProgram(`cat "$1" > '${shown}'`);
  await app.click({ name: 'Open', within: CARD });
  const content = '- [ ] bread\n- [ ] milk';
  await expect.poll(() => readFileSync(shown, 'utf8')).toBe(content);

  await app.click({ name: 'Save a copy…', within: CARD });
  await app.see('File saved');
  expect(readFileSync(join(desktop, 'list.md'), 'utf8')).toBe(content);
});
