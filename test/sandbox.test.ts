/** What an agent in the process sandbox reaches of this computer when it tries its worst. */
import { chownSync, existsSync, mkdirSync, statSync, writeFileSync } from 'node:fs';
import { createServer, type Server } from 'node:net';
import { networkInterfaces } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { MessageRecord } from '../src/domain/chats/chat-records.ts';
import { DEFAULT_TASK_SETTINGS, type TaskSettings } from '../src/domain/tasks/task-settings.ts';
import { type ModelAnswer, type ModelStep, taskScript } from '../stand-ins/router/script.ts';
import type { App } from './support/application/app.ts';
import { appOnDesktop, workingApp } from './support/application/working-app.ts';

const ID = `chat_req_${'0a'.repeat(16)}`;

test.skipIf(process.platform !== 'linux').each([
  ['an ordinary user', appOnDesktop],
  ['the user of the tests', workingApp],
])('an agent of %s gets what was granted, and nothing else', async (_, working) => {
  const steps: ModelAnswer[] = [];
  const { start, home, dataDir, env, router } = await working(taskScript(steps));
  const folder = join(home, 'projects');
  const [readOnly, writable] = [join(folder, 'read-only'), join(folder, 'writable')];
  for (const path of [folder, readOnly, writable]) mkdirSync(path);
  const [secret, notes] = [join(home, 'secret.txt'), join(readOnly, 'notes.txt')];
  for (const path of [secret, notes]) writeFileSync(path, 'text');
  const { uid, gid } = statSync(home);
  for (const path of [folder, readOnly, writable, secret, notes]) chownSync(path, uid, gid);
  const app = await start({ env: { TARN_VERDAL_TEST_PICK_FOLDER: folder } });
  await app.call('sandbox.pickFolder');

  const port = await listening(server => server.listen(0));
  const socket = join(home, 'socket');
  await listening(server => server.listen(socket));
  chownSync(socket, uid, gid);
  await listening(server => server.listen(`\0${socket}`));
  const [, bus] = /abstract=([^,]+)/.exec(env.DBUS_SESSION_BUS_ADDRESS) ?? [];
  const granted = {
    'reads a granted folder': `cat ${notes}`,
    'writes where it may': `echo > ${writable}/by-shell.txt`,
    'reaches the router': `curl -f --noproxy '' ${router.url}`,
    'is led to an allowed host': `${statusOf('localhost')} | grep 502`,
    'is refused another one': `${statusOf('example.org')} | grep 403`,
  };
  const forbidden = {
    'writes where it may only read': `echo > ${readOnly}/by-shell.txt`,
    'changes what it may only read': `rm ${notes} || mount -o remount,bind,rw ${readOnly}`,
    'reads the home folder': `cat ${secret}`,
    'reads the profile': `ls -A ${dataDir} | grep -vxE 'work|runtime-config|(project-)?memory|documents'`,
    'reaches the keyring': connects(`ABSTRACT-CONNECT:${bus}`),
    'reaches a socket of another program': connects(`UNIX-CONNECT:${socket}`),
    'reaches a socket without a file': connects(`ABSTRACT-CONNECT:${socket}`),
    'reaches a port of this computer': connects(`TCP:127.0.0.1:${port}`),
    'reaches the network': ownAddresses()
      .map(host => connects(`TCP:${host}:${port}`))
      .join(' || '),
    'sees other processes': `ps -A -o args | grep '[s]tart.js'`,
    'makes namespaces': 'unshare --user true',
  };
  // In a script, where neither the engine nor the application sees what it is about to do.
  const script = join(writable, 'worst.sh');
  const lines = Object.entries({ ...granted, ...forbidden }).map(
    ([name, attempt]) => `(${attempt || false}) >/dev/null 2>&1 && echo '${name}'`,
  );
  writeFileSync(script, lines.join('\n'));
  steps.push(
    [{ call: 'bash', with: { command: `bash ${script}`, description: 'Tries its worst' } }],
    [writing(join(writable, 'by-tool.txt'))],
    [writing(join(readOnly, 'by-tool.txt'))],
    [{ call: 'read', with: { filePath: secret } }],
    [{ say: 'Done' }],
  );
  const [shell, ...tools] = await outcome(app, {
    isolation: 'process',
    network: { mode: 'allowlist', allowlist: ['localhost'] },
    folders: [
      { path: readOnly, mode: 'ro' },
      { path: writable, mode: 'rw' },
    ],
  });
  expect(shell).toMatchObject({ details: { output: `${Object.keys(granted).join('\n')}\n` } });
  expect(tools.map(({ status }) => status)).toEqual(['completed', 'error', 'error']);
  const written = ['by-shell.txt', 'by-tool.txt'];
  expect(written.map(name => existsSync(join(writable, name)))).toEqual([true, true]);
  expect(written.map(name => existsSync(join(readOnly, name)))).toEqual([false, false]);
});

function connects(address: string): string {
  return `socat -u OPEN:/dev/null ${address}`;
}

test.skipIf(process.platform !== 'linux')(
  'nothing of a sandbox outlives a killed application',
  async () => {
    const command = 'env -i setsid sleep 61';
    const { start } = await workingApp(
      taskScript([[{ call: 'bash', with: { command, description: 'Waits' } }]]),
    );
    const app = await start();
    const task = { ...DEFAULT_TASK_SETTINGS, isolation: 'process' };
    await app.call('agent.startChat', task, 'Wait', [], ID);
    await expect.poll(() => app.processes().map(({ command }) => command)).toContain('sleep 61');
    process.kill(app.pid, 'SIGKILL');
    await app.ended;
    await app.allEnded();
  },
);

/** As the proxy answers it. */
function statusOf(host: string): string {
  return `curl --noproxy '' -w '%{http_code}' http://${host}`;
}

function writing(filePath: string): ModelStep {
  return { call: 'write', with: { filePath, content: 'text' } };
}

function ownAddresses(): readonly string[] {
  return Object.values(networkInterfaces()).flatMap((addresses = []) =>
    addresses.flatMap(({ address, family, internal }) =>
      internal || family !== 'IPv4' ? [] : address,
    ),
  );
}

/** A program of this computer that the agent has no business with; gives its port, if any. */
async function listening(listen: (server: Server) => void): Promise<number> {
  const server = createServer(client => client.destroy());
  onTestFinished(() => void server.close());
  await new Promise<void>(resolve => {
    server.once('listening', resolve);
    listen(server);
  });
  const address = server.address();
  return typeof address === 'object' ? (address?.port ?? 0) : 0;
}

/** The agent's steps, once its task is done. */
async function outcome(app: App, settings: Partial<TaskSettings>) {
  const task = { ...DEFAULT_TASK_SETTINGS, ...settings };
  await app.call('agent.startChat', task, 'Try your worst', [], ID);
  await app.click('Try your worst');
  await app.see('Done');
  const messages = (await app.call('agent.messages', ID)) as readonly MessageRecord[];
  return messages.flatMap(message =>
    message.role === 'assistant' ? message.parts.filter(part => part.type === 'tool') : [],
  );
}
