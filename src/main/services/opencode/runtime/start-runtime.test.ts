import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { afterEach, expect, test, vi } from 'vitest';
import { processesWith, stillRunning } from '../../../../../test/support/processes.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import { HostDriver } from '../../sandbox/host-driver.ts';
import { buildConfig } from '../config/build-config.ts';
import { configInput } from '../config/fixtures/config-input.ts';
import type { EngineStartSpec } from './engine-runtime.ts';
import { startRuntime } from './start-runtime.ts';

const ROUTER_KEY = 'key-of-the-relay';
/** Tells all that it knows, and leaves a child behind that it never ends. */
const BEGIN = `
import { spawn } from 'node:child_process';
import { createServer } from 'node:http';
const { OPENCODE_SERVER_PASSWORD: password, TARN_ROUTER_KEY: key } = process.env;
spawn('sleep', ['60'], { stdio: 'inherit' });
console.log('password', password);
process.stderr.write('key ' + key);
const ours = 'Basic ' + btoa('opencode:' + password);
const serve = answer => createServer((request, response) => {
  const status = answer(request.headers.authorization === ours);
  if (status) response.writeHead(status).end();
}).listen(0, '127.0.0.1', function () {
  console.log('server listening on http://127.0.0.1:' + this.address().port);
});`;

let engines = 0;

function specOf(program: string, changes: Partial<EngineStartSpec> = {}) {
  const folder = temporaryFolder();
  const binary = join(folder, 'engine.mjs');
  writeFileSync(binary, `#!${process.execPath}\n${BEGIN}\n${program}`, { mode: 0o755 });
  engines += 1;
  const mark = `${process.pid}-${engines}`;
  const spec: EngineStartSpec = {
    driver: new HostDriver(folder),
    binary,
    config: buildConfig(configInput()),
    routerKey: ROUTER_KEY,
    cwd: folder,
    env: { TEST_ENGINE: mark },
    lspDownload: false,
    listenHost: '127.0.0.1',
    sameSigner: async () => true,
    ...changes,
  };
  return { spec, mark: `TEST_ENGINE=${mark}` };
}

afterEach(() => {
  vi.useRealTimers();
});

const TELLS = expect.stringMatching(/password \*\*\*\n(.*\n)*key \*\*\*$/);

test.each([
  ['ends at once', 'process.exit(3)', 'agent-startup-exited: 3', TELLS],
  ['is killed', 'process.kill(process.pid, "SIGKILL")', 'agent-startup-exited', TELLS],
  [
    'ends while it is asked for its health',
    'serve(() => process.exit(4))',
    'agent-startup-exited: 4',
    TELLS,
  ],
  [
    'ends when a stranger comes',
    'serve(isOurs => isOurs ? 200 : process.exit(5))',
    'agent-startup-exited: 5',
    TELLS,
  ],
  ['is never healthy', 'serve(() => 401)', 'agent-server-unreachable', TELLS],
  ['lets everybody in', 'serve(() => 200)', 'agent-server-foreign-password', ''],
])('an engine that %s leaves nothing but its error', async (_, program, message, output) => {
  const isWaitedOut = message === 'agent-server-unreachable';
  const { spec, mark } = specOf(program, isWaitedOut ? { readyTimeoutMs: 1500 } : {});
  await expect(startRuntime(spec)).rejects.toMatchObject({ message, output });
  expect(await stillRunning(mark, 0)).toEqual([]);
});

test('an engine that never listens is given up after a minute', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const { spec, mark } = specOf('');
  const failure = startRuntime(spec).catch((error: unknown) => error);
  while (!processesWith(mark).some(({ command }) => command.startsWith('sleep'))) await pause(20);
  vi.advanceTimersByTime(59_000);
  expect(processesWith(mark)).not.toEqual([]);
  await pause(200);
  vi.advanceTimersByTime(1000);
  vi.useRealTimers();
  expect(await failure).toMatchObject({ message: 'agent-startup-timeout', output: TELLS });
  expect(await stillRunning(mark, 0)).toEqual([]);
});

interface Progress {
  readonly mark: string;
  /** How often the engine was asked for its health. */
  readonly requests: number;
}

test.each([
  ['its program is checked', '', () => true],
  ['it gets ready to listen', '', ({ mark }: Progress) => processesWith(mark).length > 0],
  ['its health is awaited', 'serve(() => {})', ({ requests }: Progress) => requests === 1],
  [
    'a stranger is tried',
    'serve(isOurs => isOurs && 200)',
    ({ requests }: Progress) => requests === 2,
  ],
])('a start that is called off while %s leaves nothing behind', async (_, program, isReached) => {
  let requests = 0;
  const request: typeof fetch = (...call) => {
    requests += 1;
    return fetch(...call);
  };
  const calledOff = new AbortController();
  const { spec, mark } = specOf(program, { signal: calledOff.signal });
  const failure = startRuntime(spec, request).catch((error: unknown) => error);
  while (!isReached({ mark, requests })) await pause(5);
  const reason = new Error('called off');
  calledOff.abort(reason);
  expect(await failure).toBe(reason);
  expect(await stillRunning(mark, 0)).toEqual([]);
});

test('an engine that could not be stopped after its failure is handed back', async () => {
  const { spec, mark } = specOf('serve(() => 200)');
  const driver = new HostDriver(spec.cwd);
  const spawn = driver.spawn.bind(driver);
  driver.spawn = async process => {
    const child = await spawn(process);
    let tries = 0;
    const kill = async () => {
      tries += 1;
      if (tries === 1) throw new Error('process-stop-timeout');
      await child.kill();
    };
    return { ...child, kill };
  };
  const left = Promise.withResolvers<() => Promise<void>>();
  await expect(startRuntime({ ...spec, driver, onCleanupFailure: left.resolve })).rejects.toThrow(
    'agent-server-foreign-password',
  );
  expect(processesWith(mark)).not.toEqual([]);
  await (await left.promise)();
  expect(await stillRunning(mark, 0)).toEqual([]);
});
