import { randomBytes } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { startStandInRouter } from '../../../../stand-ins/router/start.ts';
import { PATIENCE_MS } from '../../../../test/support/patience.ts';
import { statusOf } from '../../../../test/support/records/status-of.ts';
import { temporaryFolder } from '../../../../test/support/temporary-folder.ts';
import { testPlatform } from '../../../../test/support/test-platform.ts';
import { DEFAULT_TASK_SETTINGS } from '../../../domain/tasks/task-settings.ts';
import { SANDBOX_KEY_PREFIX } from '../../../shared/build-settings.ts';
import { logFlushed, setLogConsole, setLogFile } from '../../services/log/log.ts';
import { createSandbox } from '../sandbox/create-sandbox.ts';
import type { LiveSettings } from '../settings/settings-service.ts';
import { runCloseSteps } from '../shutdown.ts';
import { createHostServices } from './create-host-services.ts';

const MODEL = 'mistral/stand-in-small';

setLogConsole(false);

test('an engine reaches the models with its own token, until that is taken back', async () => {
  const answer = 'Answered through the relay';
  await using router = await startStandInRouter({ script: () => [{ say: answer }] });
  const { services, sandbox, startsOf } = hostOf(router.url, router.issueKey().key);

  const { network: policy } = DEFAULT_TASK_SETTINGS;
  await Promise.all([
    services.ensureServices(DEFAULT_TASK_SETTINGS),
    services.ensureServices(DEFAULT_TASK_SETTINGS),
  ]);
  expect(await startsOf('router relay', 'egress proxy', 'host bridge')).toEqual([1, 1, 1]);
  const [relay, proxy, hostBridge] = [services.relay(), services.egress(), services.hostBridge()];
  if (!relay || !proxy || !hostBridge) throw new Error('a service does not run');

  const sandboxKey = relay.issue();
  const proxyToken = randomBytes(18).toString('base64url');
  proxy.register(proxyToken, DEFAULT_TASK_SETTINGS);
  const bridgeToken = hostBridge.issueSessionToken('*');
  const { driver, network } = await sandbox.ensure('none', [], policy, {
    proxy: { ...proxy, token: proxyToken },
    relay,
    hostBridge,
  });
  expect(network).toEqual({
    policy,
    routerOrigin: router.url,
    proxy: { host: '127.0.0.1', port: proxy.port, token: proxyToken },
    relay: { host: '127.0.0.1', port: relay.port },
    hostBridge: { host: '127.0.0.1', port: hostBridge.port },
  });
  expect(sandbox.current()).toMatchObject({ kind: 'ready' });

  const engine = await services.hostBinary();
  const models = `${driver.guestUrl?.('relay')}/v1`;
  const { stdout, stderr } = await driver.exec({
    command: [engine ?? '', 'run', 'Say it'],
    env: engineEnv(models, SANDBOX_KEY_PREFIX + sandboxKey),
    timeoutMs: PATIENCE_MS,
  });
  expect(stdout, stderr).toContain(answer);

  const statuses = () =>
    Promise.all([
      statusOf(`${models}/models`, { authorization: `Bearer ${SANDBOX_KEY_PREFIX}${sandboxKey}` }),
      statusOf(`http://127.0.0.1:${proxy.port}`, {
        path: `${router.url}/`,
        'proxy-authorization': `Bearer ${proxyToken}`,
      }),
      statusOf(`${hostBridge.url}/mcp`, { authorization: `Bearer ${bridgeToken}` }),
    ]);
  // The bridge takes the token, and misses the session.
  expect(await statuses()).toEqual([200, 200, 400]);
  relay.revoke(sandboxKey);
  proxy.unregister(proxyToken);
  hostBridge.revokeSessionToken('*');
  expect(await statuses()).toEqual([401, 407, 401]);
});

test('a live environment follows the domains that the settings allow', async () => {
  const { services, settings } = hostOf('https://router.test', '');
  await services.ensureServices(DEFAULT_TASK_SETTINGS);
  const proxy = services.egress();
  if (!proxy) throw new Error('the proxy does not run');
  const network = { mode: 'allowlist', allowlist: [] } as const;
  proxy.register('token', { ...DEFAULT_TASK_SETTINGS, network });
  const status = () =>
    statusOf(`http://127.0.0.1:${proxy.port}`, {
      path: 'http://127.0.0.1/',
      'proxy-authorization': 'Bearer token',
    });
  expect(await status()).toBe(403);
  settings.doc.domainAllowlist = ['127.0.0.1'];
  services.repolicy();
  expect(await status()).not.toBe(403);
});

/** The services of a computer whose user is signed in to the router. */
function hostOf(routerUrl: string, key: string) {
  const applicationFolder = process.cwd();
  const { platform, folder } = testPlatform({ appPath: applicationFolder });
  const logFile = join(folder, 'log');
  setLogFile(logFile);
  const doc: LiveSettings = {};
  const settings = { doc, language: () => 'en' as const };
  const auth = { routerUrl: () => routerUrl };
  const services = createHostServices({
    platform,
    settings,
    auth,
    key: () => key,
    agent: () => undefined,
    connectors: { handleRequest: async () => false },
  });
  onTestFinished(() =>
    runCloseSteps([...services.closers(), { name: 'log', close: () => logFlushed() }]),
  );
  return {
    services,
    settings,
    sandbox: createSandbox({ platform, settings, auth, machineData: folder, userData: folder })
      .sandbox,
    async startsOf(...names: readonly string[]) {
      await logFlushed();
      const log = readFileSync(logFile, 'utf8');
      return names.map(name => log.split(` ${name} on `).length - 1);
    },
  };
}

/** Nothing of the user's own engine, nor of the network, takes part. */
function engineEnv(baseURL: string, apiKey: string): Readonly<Record<string, string>> {
  const home = temporaryFolder();
  const config = {
    model: `tarn/${MODEL}`,
    provider: {
      tarn: {
        npm: '@ai-sdk/openai-compatible',
        options: { baseURL, apiKey },
        models: { [MODEL]: {} },
      },
    },
  };
  return {
    HOME: home,
    XDG_CONFIG_HOME: home,
    XDG_DATA_HOME: home,
    XDG_CACHE_HOME: home,
    XDG_STATE_HOME: home,
    OPENCODE_CONFIG_CONTENT: JSON.stringify(config),
    OPENCODE_DISABLE_MODELS_FETCH: '1',
    OPENCODE_DISABLE_AUTOUPDATE: '1',
  };
}
