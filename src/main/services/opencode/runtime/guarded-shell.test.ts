import { execFile, spawnSync } from 'node:child_process';
import { expect, onTestFinished, test } from 'vitest';
import { startHostBridge } from '../../host-bridge/bridge-server.ts';
import { HostDriver } from '../../sandbox/host-driver.ts';
import { guardedShell } from './guarded-shell.ts';

const TELL = 'printf "%s\\n" "$SHELL" "$1" "$TARN_ROUTER_KEY"; ps -o comm= -p $$; exit 7';

test.each([
  ['the shell of the user', '/bin/bash', 'bash'],
  ['a plain shell', '/bin/sh', 'sh'],
  ['bash for a shell with a language of its own', '/usr/bin/fish', 'bash'],
  ['the shell of that name when a sandbox hides the own one', '/nowhere/bash', 'bash'],
])('commands run in %s, without the secrets of the engine', (_, userShell, program) => {
  const shell = guardedShell(new HostDriver('/tmp'), null, userShell);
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

test('a line runs only when leave was given for just this one', async () => {
  const bridge = await startHostBridge();
  onTestFinished(() => bridge.close());
  const gate = { url: new URL(bridge.url).origin, token: bridge.issueSessionToken('*') };
  const allowed = [
    'echo "$TARN_VERDAL_COMMAND_GATE."',
    `\n# ${'я'.repeat(50_000)}\n echo "\\\\ 'two'  🌲"\n\n`,
    'echo \ud800',
  ];
  for (const line of allowed) bridge.allowCommand(line);
  expect(await Promise.all(allowed.map(line => outputOf(line, gate)))).toEqual([
    '.\n',
    "\\ 'two'  🌲\n",
    '\ufffd\n',
  ]);
  for (const line of ['echo', `${allowed[0]} `, '']) {
    expect(await outputOf(line, gate)).toMatch(
      /^Nothing was run: leave is given for commands.+\n$/,
    );
  }
  const silence = /^Nothing was run: Tarn Verdal did not answer .+\n$/;
  expect(await outputOf('echo \ud800', { ...gate, token: 'stale' })).toMatch(silence);
  await bridge.close();
  expect(await outputOf('echo \ud800', gate)).toMatch(silence);
});

function outputOf(line: string, gate: Parameters<typeof guardedShell>[1]): Promise<string> {
  const { SHELL = '', ...variables } = guardedShell(new HostDriver('/tmp'), gate, '/bin/bash');
  const env = { ...process.env, ...variables };
  return new Promise(resolve => {
    execFile(SHELL, ['-c', line], { env }, (_, stdout, stderr) => resolve(stdout + stderr));
  });
}

test('no engine starts where commands would get a shell that tells the secrets', () => {
  const driver = new HostDriver('/elsewhere');
  const sandbox = Object.assign(driver, {
    capabilities: { ...driver.capabilities, isolatedFilesystem: true },
  });
  expect(() => guardedShell(sandbox)).toThrow(/^agent-shell-missing: .*bash$/);
});
