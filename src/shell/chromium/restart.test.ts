import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { expect, test } from 'vitest';

test('whoever can start the program again is asked to, whatever it ends with', async () => {
  const shell = new URL('chromium-shell.ts', import.meta.url).href;
  const program = `
    import { createChromiumShell } from '${shell}';
    const options = { applicationName: 'Test', packaged: false, windowScripts: '' };
    createChromiumShell({ ...options, restartCode: 75 }).relaunchAfterExit();
    process.exit(0);`;
  const ended = execFile(process.execPath, ['--input-type=module', '--eval', program]);
  expect(await once(ended, 'exit')).toEqual([75, null]);
});
