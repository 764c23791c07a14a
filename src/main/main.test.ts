import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { disposableFolder } from '../../test/support/disposable-folder.ts';

test('the application outlives whoever read its output', async () => {
  using folder = disposableFolder();
  const main = join(import.meta.dirname, 'start.js');
  const child = spawn(process.execPath, [main, `--user-data-dir=${folder.path}`], {
    env: { ...process.env, TARN_VERDAL_BACKGROUND: '1' },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  onTestFinished(() => void child.kill('SIGKILL'));
  const ended = once(child, 'exit');
  await once(child.stdout, 'data');
  child.stdout.destroy();
  child.stderr.destroy();
  const logged = () => readFileSync(join(folder.path, 'verdal.log'), 'utf8');
  await expect.poll(logged).toContain('renderer: loaded');
  child.kill('SIGTERM');
  expect(await ended).toEqual([0, null]);
  expect(logged()).not.toContain('uncaught');
});
