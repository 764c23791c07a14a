import { execFileSync, spawn } from 'node:child_process';
import { statSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { taskScript } from '../stand-ins/router/script.ts';
import { startApp } from './support/application/app.ts';
import { workingApp } from './support/application/working-app.ts';
import { disposableFolder } from './support/disposable-folder.ts';
import { PATIENCE_MS } from './support/patience.ts';
import { killMarked, ProcessMark, stillRunning } from './support/processes.ts';
import { PROFILE_SCHEMA } from './support/records/profile-schema.ts';

test('an application killed at work leaves no process, and the next start works', async () => {
  using data = disposableFolder();
  await using killed = await startApp({ dataDir: data.path });
  await killed.evaluate(`void setInterval(() => tarn.ports.update.state(), 1)`);
  process.kill(killed.pid, 'SIGKILL');
  await killed.ended;
  await killed.allEnded();

  await using next = await startApp({ dataDir: data.path });
  await expect(next.call('update.state')).resolves.toBeDefined();
});

test('the engine and its commands count among the processes of their application alone', async () => {
  const command = 'env -i setsid sleep 6100';
  const script = taskScript([[{ call: 'bash', with: { command, description: 'Waits' } }]]);
  const app = await (await workingApp(script)).start();
  await using other = await startApp();
  await app.click('Describe the task');
  await app.type('Wait');
  await app.click('Send');
  const commands = () => app.processes().map(({ command }) => command);
  await expect.poll(commands).toContain('sleep 6100');
  await other.kill();
  expect(commands()).toContain('sleep 6100');
  await expect(app.allEnded(0)).rejects.toThrow(/left behind: .*opencode serve/);
  await app.ended;
});

test('other programs can read the database, other users cannot', async () => {
  await using app = await startApp();
  const file = join(app.dataDir, 'verdal.sqlite');
  const named = (type: string) =>
    execFileSync('sqlite3', [
      file,
      `SELECT name FROM sqlite_master WHERE type = '${type}' AND sql IS NOT NULL ORDER BY name`,
    ])
      .toString()
      .trim()
      .split('\n');
  expect({ table: named('table'), index: named('index') }).toEqual(PROFILE_SCHEMA);
  const modes = ['', '-wal', '-shm'].map(end => statSync(file + end).mode & 0o777);
  expect(modes).toEqual([0o600, 0o600, 0o600]);
});

test('the start command opens a window without a display, and Ctrl+C ends all of it', async () => {
  using data = disposableFolder();
  const { DISPLAY, ...env } = process.env;
  const mark = new ProcessMark('application');
  onTestFinished(() => killMarked(mark));
  const words = ['scripts/launch.js', `--user-data-dir=${data.path}`];
  const command = spawn(...mark.on('node', words), {
    env,
    stdio: ['ignore', 'pipe', 'inherit'],
    // A terminal sends the signal to all processes of its group at once.
    detached: true,
  });
  const ended = new Promise(resolve => command.on('exit', resolve));
  let output = '';
  command.stdout.on('data', words => {
    output += words;
  });
  await expect.poll(() => output).toContain('renderer: loaded');
  expect(output).toContain('There is no display here');
  process.kill(-(command.pid ?? 0), 'SIGINT');
  expect(await ended).toBe(0);
  expect(await stillRunning(mark, PATIENCE_MS)).toEqual([]);
});
