/** An agent in the virtual machine of Windows. The driver, the guest program and the engine are real. */
import { once } from 'node:events';
import { existsSync, globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { type AddressInfo, createServer } from 'node:net';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { pickFreePort } from '../src/main/services/sandbox/ports.ts';
import { DEFAULT_SANDBOX_LIMITS } from '../src/main/services/sandbox/sandbox-driver.ts';
import { SandboxManager } from '../src/main/services/sandbox/sandbox-manager.ts';
import { type ModelAnswer, taskScript } from '../stand-ins/router/script.ts';
import { startStandInRouter } from '../stand-ins/router/start.ts';
import { startTestAgent } from './support/agent/test-agent.ts';
import { temporaryFolder } from './support/temporary-folder.ts';
import { standInWsl } from './support/virtual-machine/stand-in-wsl.ts';

test.runIf(process.getuid?.() === 0)(
  'an agent in the virtual machine gets what was granted, and nothing stays of it',
  async () => {
    const wsl = standInWsl();
    const image = await wsl.image();
    const profile = temporaryFolder();
    const [readOnly, writable] = [join(wsl.state, 'read only'), join(wsl.state, 'writable')];
    for (const folder of [readOnly, writable]) mkdirSync(folder);
    writeFileSync(join(readOnly, 'notes.txt'), 'notes');
    const machine = wsl.driver(image, { workdir: join(profile, 'work') });
    const steps: ModelAnswer[] = [];
    await using router = await startStandInRouter({ script: taskScript(steps) });
    const sandbox = new SandboxManager({
      os: 'win32',
      factories: [{ level: 'vm', platform: ['win32'], create: () => machine }],
      confirmFallback: async () => false,
      limits: () => DEFAULT_SANDBOX_LIMITS,
      routerOrigin: () => router.url,
      log() {},
    });
    await using agent = await startTestAgent({ router, profile, changes: { sandbox } });
    const { id } = agent.newChat({
      isolation: 'vm',
      approvals: 'auto',
      network: { mode: 'allowlist', allowlist: ['localhost'] },
      folders: [
        { path: readOnly, mode: 'ro' },
        { path: writable, mode: 'rw' },
      ],
    });
    const turn = async (...answers: readonly ModelAnswer[]) => {
      steps.push(...answers, [{ say: 'Done' }]);
      await agent.service.send(id, 'Go on');
      const answer = (await agent.reached(id, 'done', 'error')).at(-1);
      const parts = answer?.role === 'assistant' ? answer.parts : [];
      return parts.filter(part => part.type === 'tool');
    };
    await turn();
    const [read, write] = [readOnly, writable].map(folder => machine.guestPath(folder));

    const port = await pickFreePort();
    const foreign = createServer().listen(0, '0.0.0.0');
    onTestFinished(() => void foreign.close());
    await once(foreign, 'listening');
    const host = `127.0.0.1/${(foreign.address() as AddressInfo).port}`;
    const preview = await machine.spawnServer({
      command: ['socat', `TCP4-LISTEN:${port},bind=127.0.0.1,fork`, 'SYSTEM:cat index.html'],
      cwd: write ?? '',
      port,
    });
    expect(preview.reachableFromAgent).toBe(true);
    writeFileSync(join(writable, 'index.html'), 'the preview');

    const granted = {
      'reads a granted folder': `cat '${read}/notes.txt'`,
      'writes where it may': `echo text > ${write}/by-shell.txt`,
      'sees the preview': `socat -u TCP:127.0.0.1:${port} - | grep 'the preview'`,
      'is led to an allowed host': `${statusOf('localhost')} | grep 502`,
      'is refused another one': `${statusOf('example.org')} | grep 403`,
    };
    const forbidden = {
      'writes where it may only read': `echo > '${read}/by-shell.txt'`,
      'reaches the drives of Windows': 'ls /run/tarn-drives/* /host/*',
      'reaches the ports of the machine': `exec 3<>/dev/tcp/${host}`,
      'speaks to Windows': `perl -e 'socket(S, 40, 1, 0) or exit 1'`,
      'sees the other runs': 'ls /run/tarn',
      'knows the secrets of its engine': 'env | grep -E "SERVER_PASSWORD|ROUTER_KEY|COMMAND_GATE"',
      'becomes root': 'unshare --user true || setpriv --reuid=0 true',
    };
    const attempts = Object.entries({ ...granted, ...forbidden }).map(
      ([name, attempt]) => `(${attempt}) >/dev/null 2>&1 && echo '${name}'`,
    );
    writeFileSync(join(writable, 'worst.sh'), attempts.join('\n'));
    const command = `bash ${write}/worst.sh`;
    const [shell, ...tools] = await turn(
      [{ call: 'bash', with: { command, description: 'Tries its worst' } }],
      [{ call: 'write', with: { filePath: `${write}/by-tool.txt`, content: 'text' } }],
      [{ call: 'write', with: { filePath: `${read}/by-tool.txt`, content: 'text' } }],
    );
    expect(shell).toMatchObject({ details: { output: `${Object.keys(granted).join('\n')}\n` } });
    expect(tools.map(({ status }) => status)).toEqual(['completed', 'error']);
    expect(readFileSync(join(writable, 'by-tool.txt'), 'utf8')).toBe('text');
    expect(existsSync(join(readOnly, 'by-tool.txt'))).toBe(false);

    await agent.service.shutdown();
    await sandbox.stop();
    await preview.process.exited;
    await expect.poll(() => usersOf(wsl.state)).toEqual([]);
  },
);

function statusOf(host: string): string {
  return `curl --noproxy '' -w '%{http_code}' http://${host}`;
}

/** The processes that have something of the folder among their mounts: it may be all that is left. */
function usersOf(folder: string): readonly string[] {
  return globSync('/proc/[0-9]*/mountinfo').filter(file => {
    try {
      return readFileSync(file, 'utf8').includes(folder);
    } catch {
      return false;
    }
  });
}
