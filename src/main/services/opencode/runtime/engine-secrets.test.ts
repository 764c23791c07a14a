import { spawnSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { HostDriver } from '../../sandbox/host-driver.ts';
import { guardedShell } from './engine-secrets.ts';

const TELL = 'printf "%s\\n" "$SHELL" "$1" "$TARN_ROUTER_KEY"; ps -o comm= -p $$; exit 7';

test.each([
  ['the shell of the user', '/bin/bash', 'bash'],
  ['a plain shell', '/bin/sh', 'sh'],
  ['bash for a shell with a language of its own', '/usr/bin/fish', 'bash'],
  ['the shell of that name when a sandbox hides the own one', '/nowhere/bash', 'bash'],
])('commands run in %s, without the secrets of the engine', (_, userShell, program) => {
  const shell = guardedShell(new HostDriver('/tmp'), userShell);
  const { stdout, status } = spawnSync(
    shell.SHELL ?? '',
    ['-c', TELL, 'name', 'two  "words"\n$x'],
    {
      env: { PATH: process.env.PATH, TARN_ROUTER_KEY: 'secret', ...shell },
      encoding: 'utf8',
    },
  );
  expect(stdout).toBe(`${userShell}\ntwo  "words"\n$x\n\n${program}\n`);
  expect(status).toBe(7);
});

test('no engine starts where commands would get a shell that tells the secrets', () => {
  const driver = new HostDriver('/tmp');
  const sandbox = Object.assign(driver, {
    capabilities: { ...driver.capabilities, isolatedFilesystem: true },
  });
  expect(() => guardedShell(sandbox, '/bin/bash')).toThrow(/^agent-shell-missing: .*bash$/);
});
