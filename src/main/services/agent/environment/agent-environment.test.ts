import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../../stand-ins/router/start.ts';
import { startTestEnvironment } from '../../../../../test/support/agent/test-environment.ts';
import { PATIENCE_MS } from '../../../../../test/support/patience.ts';
import { processesWith, stillRunning } from '../../../../../test/support/processes.ts';
import { temporaryFolder } from '../../../../../test/support/temporary-folder.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { engineHome } from '../../opencode/engine-home.ts';
import type { AgentOptions } from '../agent-options.ts';
import type { RunningEnvironment } from './running-environment.ts';
import { EnvironmentBusyError } from './running-environment.ts';

const NOTHING_OPEN = expect.objectContaining({ open: [] });
const NEIGHBOUR: TaskSettings['network'] = { mode: 'allowlist', allowlist: ['127.0.0.2'] };
const OFFLINE: TaskSettings['network'] = { mode: 'off', allowlist: [] };

test('chats with the same needs work in one environment, and others wait for their turn', async () => {
  const { computer, engines } = await computerWithAgents();
  const { context, environment } = computer;
  const one = computer.chat({ network: NEIGHBOUR }, 'running');
  const two = computer.chat({ network: NEIGHBOUR }, 'running');
  const [env, same] = await Promise.all([
    environment.ensure(one.settings, one.id),
    environment.ensure(two.settings, two.id),
  ]);
  expect(same).toBe(env);
  expect(engines()).toHaveLength(1);
  const answers = [one, two].map(async ({ id }) =>
    ask(env, await computer.prompt.directoryOf(env, id)),
  );
  expect(await Promise.all(answers)).toEqual(['Готово', 'Готово']);

  const offline = computer.chat({ network: OFFLINE });
  const formatted = computer.chat({
    network: NEIGHBOUR,
    languageTools: {
      lspEnabled: false,
      formattersEnabled: false,
      autoDownload: false,
      servers: [],
      formatters: [],
    },
  });
  for (const other of [offline, formatted]) {
    expect(() => environment.assertEnvironmentFor(other)).toThrow(EnvironmentBusyError);
    await expect(environment.ensure(other.settings, other.id)).rejects.toThrow(
      EnvironmentBusyError,
    );
  }
  expect(() => environment.assertEnvironmentFor(two)).not.toThrow();

  for (const { id } of [one, two]) context.patchChat(id, { status: 'done' });
  const reach = () => computer.answerTo(env.egressToken ?? '', 'egress', 'http://127.0.0.2/');
  expect(await reach()).not.toBe(403);
  expect(await environment.ensure(offline.settings, offline.id)).toBe(env);
  expect(await reach()).toBe(403);
  // The settings that the environment was started with belong to the first chat.
  expect(one.settings.network).toEqual(NEIGHBOUR);

  // Nobody knows this model: another environment would not help.
  const unknown = { ...offline.settings, modelId: 'maker/unknown' };
  expect(await environment.ensure(unknown, offline.id)).toBe(env);

  const next = await environment.ensure(formatted.settings, formatted.id);
  expect(context.env).toBe(next);
  expect(next).not.toBe(env);
  expect(engines()).toHaveLength(1);
  expect((await computer.tokens()).open.toSorted()).toEqual(['egress', 'hostBridge', 'relay']);
  await environment.teardown();
  expect(engines()).toEqual([]);
  expect(await computer.tokens()).toEqual(NOTHING_OPEN);
});

type Interruption = (options: AgentOptions, stop: () => void) => Partial<AgentOptions>;

const atLine =
  (text: string): Interruption =>
  ({ log }, stop) => ({
    log(line) {
      log(line);
      if (line.startsWith(text)) stop();
    },
  });

test.each<[string, Interruption]>([
  [
    'while the services start',
    ({ ensureServices }, stop) => ({
      async ensureServices(settings) {
        stop();
        await ensureServices(settings);
      },
    }),
  ],
  [
    'while the sandbox starts',
    ({ sandbox }, stop) => ({
      sandbox: {
        assertAvailable: level => sandbox.assertAvailable(level),
        async ensure(...needs) {
          stop();
          return sandbox.ensure(...needs);
        },
      },
    }),
  ],
  [
    "while its engine's program is read from a slow disk",
    (_, stop) => ({
      hostBinary() {
        stop();
        return new Promise(() => {});
      },
    }),
  ],
  ['before its engine is started', atLine('agent: starting the engine')],
  [
    'once its engine has a process',
    ({ sandbox }, stop) => ({
      sandbox: {
        assertAvailable: level => sandbox.assertAvailable(level),
        async ensure(...needs) {
          const place = await sandbox.ensure(...needs);
          const spawn = place.driver.spawn.bind(place.driver);
          place.driver.spawn = async spec => {
            const child = await spawn(spec);
            stop();
            return child;
          };
          return place;
        },
      },
    }),
  ],
  ['when its engine is ready', atLine('agent: engine ready')],
])('a start that is cancelled %s leaves nothing behind', async (_, interruption) => {
  const { computer, enginesLeft } = await computerWithAgents();
  const { context, environment } = computer;
  const chats = [computer.chat({}, 'running'), computer.chat({}, 'running')];
  const stopped = Promise.withResolvers<void>();
  const stop = () => stopped.resolve(environment.teardown());
  Object.assign(context.options, interruption({ ...context.options }, stop));

  const starts = chats.map(({ settings, id }) => environment.ensure(settings, id));
  for (const start of starts) {
    await expect(start).rejects.toThrow('agent-environment-start-cancelled');
  }
  await stopped.promise;
  expect(context.env).toBeNull();
  expect(environment.isStarting()).toBe(false);
  expect(await enginesLeft()).toEqual([]);
  expect(await computer.tokens()).toEqual(NOTHING_OPEN);
});

test('an engine that ends by itself takes its environment along, and the next task gets a new one', async () => {
  const silent = createServer(() => {}).listen(0, '127.0.0.1');
  onTestFinished(() => void silent.close().closeAllConnections());
  await once(silent, 'listening');
  const { port } = silent.address() as AddressInfo;
  const connector = {
    id: 'silent',
    name: 'Silent',
    url: `http://127.0.0.1:${port}/mcp`,
    auth: 'none',
    enabled: true,
    status: 'connected',
  } as const;
  const { computer, engines, enginesLeft } = await computerWithAgents({
    connectors: () => [connector],
  });
  const { context, environment } = computer;
  const { id, settings } = computer.chat({}, 'running');
  const env = await environment.ensure(settings, id);
  const tools = { ...settings.tools, connectors: [connector.id] };
  const change = environment.applyLive(env, { ...settings, tools }, id);
  await once(silent, 'request');

  for (const engine of engines()) process.kill(engine.id, 'SIGKILL');
  await expect(change).rejects.toThrow();
  await expect.poll(() => context.env).toBeNull();
  expect(context.chat(id)?.status).toBe('error');
  expect(await enginesLeft()).toEqual([]);
  expect(await computer.tokens()).toEqual(NOTHING_OPEN);
  const next = await environment.ensure(settings, id);
  expect(await ask(next, await computer.prompt.directoryOf(next, id))).toBe('Готово');
});

async function ask({ runtime: { client } }: RunningEnvironment, directory: string) {
  const session = await client.session.create({ directory, title: 'Задача' });
  const { data } = await client.session.prompt({
    sessionID: session.data?.id ?? '',
    directory,
    model: { providerID: 'tarn', modelID: 'openai/stand-in-large' },
    parts: [{ type: 'text', text: 'Привет' }],
  });
  return data?.parts.flatMap(part => (part.type === 'text' ? [part.text] : [])).join('');
}

async function computerWithAgents(changes: Partial<AgentOptions> = {}) {
  const profile = temporaryFolder();
  const router = await startStandInRouter({ script: () => [{ say: 'Готово' }] });
  const computer = await startTestEnvironment({ router, profile, changes });
  onTestFinished(async () => {
    await computer[Symbol.asyncDispose]();
    await router[Symbol.asyncDispose]();
  });
  const mark = `XDG_DATA_HOME=${engineHome(profile).dataHome}`;
  return {
    computer,
    engines: () => processesWith(mark),
    enginesLeft: () => stillRunning(mark, PATIENCE_MS),
  };
}
