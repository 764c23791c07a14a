import { spawn } from 'node:child_process';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';

test('an update is installed after the application has ended, however it ends, and then something runs', async () => {
  const folder = temporaryFolder();
  const path = (name: string) => join(folder, name);
  // Stands in for the program that gives the installer its rights.
  writeFileSync(path('pkexec'), `#!/bin/sh\nprintf '%s|' "$@" > "${path('installed')}"\n`, {
    mode: 0o755,
  });
  writeFileSync(path('a package'), '');
  const installation = {
    installer: '/installer',
    file: path('a package'),
    offered: { size: 7, sha512: 'digest', signature: 'signature' },
    logFile: path('log'),
    afterwards: ['/bin/sh', '-c', 'echo "$0" > "$1"', 'with a space', path('afterwards')],
  };
  const module = pathToFileURL(join(import.meta.dirname, 'install-after-quit.ts'));
  const code = `import { installAfterQuit } from '${module}';
    installAfterQuit(${JSON.stringify(installation)});
    console.log('handed over');
    setInterval(() => {}, 1000);`;
  const application = spawn(process.execPath, ['--input-type=module', '-e', code], {
    env: { ...process.env, PATH: `${folder}:${process.env.PATH}` },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  await new Promise(resolve => application.stdout.once('data', resolve));
  expect(existsSync(path('installed'))).toBe(false);
  application.kill('SIGKILL');
  await expect.poll(() => existsSync(path('afterwards'))).toBe(true);
  expect(readFileSync(path('installed'), 'utf8')).toBe(
    `/installer|${path('a package')}|7|digest|signature|`,
  );
  await expect.poll(() => readFileSync(path('afterwards'), 'utf8')).toBe('with a space\n');
  expect(existsSync(path('a package'))).toBe(false);
});
