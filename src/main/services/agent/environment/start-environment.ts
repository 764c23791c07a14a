/** Brings an environment up: its sandbox, its ways to the services of this computer, and its engine. */
import { randomBytes } from 'node:crypto';
import { languageDownloadPolicy } from '../../../../domain/language-tools/language-tools.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { SANDBOX_KEY_PREFIX } from '../../../../shared/build-settings.ts';
import { messageOf } from '../../../../shared/unknown-values.ts';
import { unlessAborted } from '../../../../shared/unless-aborted.ts';
import { buildConfig } from '../../opencode/config/build-config.ts';
import { guestImageProgram } from '../../sandbox/guest-paths.ts';
import type { SandboxDriver } from '../../sandbox/sandbox-driver.ts';
import type { StartedEnvironment } from '../../sandbox/sandbox-manager.ts';
import type { AgentOptions } from '../agent-options.ts';
import { engineVariables } from './engine-variables.ts';
import {
  type ConfigOrder,
  type EnvironmentEndpoints,
  environmentConfig,
} from './environment-config.ts';
import { failuresOf } from './environment-end.ts';
import { engineWorkFolder, mountedFolders, prepareMemory } from './environment-folders.ts';
import { revocations, type ServiceTokens } from './environment-tokens.ts';
import type { RunningEnvironment } from './running-environment.ts';
import { type EngineAttempts, startEngine } from './start-engine.ts';

const EGRESS_TOKEN_BYTES = 18;

export interface EnvironmentStart extends ConfigOrder, EngineAttempts {
  readonly key: string;
}

/** Takes back every token when it fails. */
export async function startEnvironment(
  options: AgentOptions,
  start: EnvironmentStart,
): Promise<RunningEnvironment> {
  const { settings, signal } = start;
  if (options.routerKey() === '') throw new Error('not signed in');
  await options.ensureServices(settings);
  signal.throwIfAborted();
  const [relay, egress, hostBridge] = [options.relay(), options.egress(), options.hostBridge()];
  if (!relay) throw new Error('router relay is not running');
  const tokens = {
    relayToken: relay.issue(),
    egressToken: egress && randomBytes(EGRESS_TOKEN_BYTES).toString('base64url'),
  };
  try {
    if (tokens.egressToken !== null) egress?.register(tokens.egressToken, settings);
    return await startWith(options, start, { relay, egress, hostBridge }, tokens);
  } catch (error) {
    for (const failure of failuresOf(revocations(options, tokens))) {
      options.log(`agent: a token of a failed start stays: ${messageOf(failure)}`);
    }
    throw error;
  }
}

async function startWith(
  options: AgentOptions,
  start: EnvironmentStart,
  endpoints: EnvironmentEndpoints,
  tokens: ServiceTokens,
): Promise<RunningEnvironment> {
  const { log } = options;
  const { key, settings, signal } = start;
  const { driver, network } = await startSandbox(options, start, endpoints, tokens);
  signal.throwIfAborted();
  const { id, level } = driver.capabilities;
  // The check reads the whole program, which takes a slow disk longer than anybody waits for an end.
  const hostBinary = () => unlessAborted(options.hostBinary(), signal);
  const binary = level === 'vm' ? guestImageProgram('opencode') : await hostBinary();
  if (binary === null) throw new Error('agent-binary-missing');
  await prepareDocuments(options, driver, settings);
  const env = await engineVariables(options, driver, binary, settings);
  signal.throwIfAborted();

  // Read before the tokens are issued: one issued after a change must not count as older than it.
  const connectorRevision = options.connectorGrants?.revision() ?? 0;
  const configInput = environmentConfig(options, start, endpoints, driver);
  const config = buildConfig(configInput);
  const tools = configInput.localMcp.map(server => server.id).join(', ') || 'none';
  log(`agent: ${id} (${level}), relay ${configInput.routerOrigin}, mcp ${tools}`);
  log(`agent: starting the engine on ${id}`);
  const runtime = await startEngine(log, start, {
    driver,
    binary,
    config,
    routerKey: `${SANDBOX_KEY_PREFIX}${tokens.relayToken}`,
    cwd: engineWorkFolder(driver),
    env,
    commandGate: configInput.hostBridge,
    lspDownload: languageDownloadPolicy(settings) !== 'off',
    listenHost: level === 'vm' ? '0.0.0.0' : '127.0.0.1',
    sameSigner: options.sameSigner,
  });
  log(`agent: engine ready at ${runtime.baseUrl}`);
  return {
    ...tokens,
    key,
    driver,
    runtime,
    network,
    settings,
    configInput,
    connectorTokens: configInput.connectorGateway?.tokens ?? {},
    connectorIds: configInput.connectorIds ?? {},
    mcp: config.mcp,
    mcpByDirectory: new Map(),
    connectorRevision,
    eventsAbort: new AbortController(),
    dirs: new Map(),
  };
}

async function startSandbox(
  options: AgentOptions,
  { settings, scopes }: EnvironmentStart,
  { relay, egress, hostBridge }: EnvironmentEndpoints,
  { egressToken }: ServiceTokens,
): Promise<StartedEnvironment> {
  await prepareMemory(options, scopes);
  const folders = mountedFolders(options, settings, scopes);
  return options.sandbox.ensure(settings.isolation, folders, settings.network, {
    proxy: egress && egressToken !== null ? { ...egress, token: egressToken } : null,
    relay,
    hostBridge,
  });
}

/** A kit that is not ready yet joins the running environment later. */
async function prepareDocuments(
  { documents, log }: AgentOptions,
  driver: SandboxDriver,
  { tools }: TaskSettings,
): Promise<void> {
  if (!documents || !tools.documents || driver.capabilities.level === 'vm') return;
  try {
    await documents.prepareRoot();
  } catch (error) {
    log(`documents: ${messageOf(error)}`);
  }
  // Its state tells the user what became of it.
  if (!documents.current()) documents.ensure().catch(() => {});
}
