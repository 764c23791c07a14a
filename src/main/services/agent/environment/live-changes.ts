/** Lets a running environment follow the settings of its chats: network, folders and tool servers. */

import type { ChatRecord } from '../../../../domain/chats/chat-records.ts';
import { isListed } from '../../../../domain/chats/chat-rules.ts';
import { executionTargetOf, type TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import { SerialQueue } from '../../../../shared/serial-queue.ts';
import { connectorServer, sanitizeIds } from '../../opencode/config/connector-names.ts';
import type { EngineMcpEntry } from '../../opencode/config/engine-config.ts';
import { localMcpConfig, toolServers } from '../../opencode/config/tool-servers.ts';
import { DEFAULT_SANDBOX_LIMITS } from '../../sandbox/sandbox-driver.ts';
import type { AgentContext } from '../agent-context.ts';
import { grantedProjectFolder, memoryScopes } from '../chats/chat-folders.ts';
import type { AgentPrompt } from '../prompt/agent-prompt.ts';
import { DEFAULT_DIRECTORY, EngineToolServers } from './engine-tool-servers.ts';
import { mountedFolders, prepareMemory, toolFolders } from './environment-folders.ts';
import { environmentKey } from './environment-key.ts';
import { gatewayTokens } from './environment-tokens.ts';
import type { RunningEnvironment } from './running-environment.ts';
import { DOCUMENTS_SERVER, hostDocumentsServer, localToolServers } from './task-tool-servers.ts';

export interface LiveChange {
  readonly settings: TaskSettings;
  /** Whose folder gets the tool servers; the engine's own without a chat. */
  readonly chatId: string | null;
  /** The task can also begin without its documents server, and without a connector that is down. */
  readonly optionalTools: boolean;
}

export class LiveChanges {
  readonly #context: AgentContext;
  readonly #folders: Pick<AgentPrompt, 'directoryOf'>;
  readonly #stopCurrent: () => Promise<void>;
  readonly #queue = new SerialQueue<RunningEnvironment>();
  readonly #servers = new WeakMap<RunningEnvironment, EngineToolServers>();

  constructor(
    context: AgentContext,
    folders: Pick<AgentPrompt, 'directoryOf'>,
    stopCurrent: () => Promise<void>,
  ) {
    this.#context = context;
    this.#folders = folders;
    this.#stopCurrent = stopCurrent;
  }

  apply(env: RunningEnvironment, change: LiveChange): Promise<void> {
    return this.#queue.run(env, async () => {
      const { settings, chatId } = change;
      this.#context.assertCurrent(env);
      this.#applyNetwork(env, settings);
      await this.#applyFolders(env, change);
      const directory = await this.#directoryOf(env, chatId);
      this.#context.assertCurrent(env);
      await this.#applyToolServers(env, directory, change);
      this.#context.assertCurrent(env);
      env.settings = settings;
    });
  }

  /** The kit may have become ready only while the environment ran. */
  registerDocuments(env: RunningEnvironment, chatId: string | null): Promise<void> {
    return this.#queue.run(env, async () => {
      const desired = this.#lateDocuments(env, chatId);
      if (!desired) return;
      const servers = this.#serversOf(env);
      const directory = await this.#directoryOf(env, chatId);
      await servers.addDocuments(directory, desired);
      if (!this.#context.isCurrent(env)) return;
      const latest = this.#lateDocuments(env, chatId);
      if (JSON.stringify(latest) === JSON.stringify(desired)) return;
      // The chat's settings changed meanwhile: its next change adds what is right then.
      await this.#assertKnownDocuments(env, directory, latest);
      if (servers.of(directory).has(DOCUMENTS_SERVER)) {
        await servers.remove(directory, DOCUMENTS_SERVER);
      }
    });
  }

  /** Chats that have not worked here yet get the server when they do. */
  async registerDocumentsForAll(env: RunningEnvironment): Promise<void> {
    await this.registerDocuments(env, null);
    for (const chatId of [...env.dirs.keys()]) await this.registerDocuments(env, chatId);
  }

  async disconnectConnector(connectorId: string, stillRequested: () => boolean): Promise<void> {
    const { env, chatToSession } = this.#context;
    if (!env || !Object.hasOwn(env.connectorIds, connectorId)) return;
    const name = connectorServer(connectorId, env.connectorIds);
    const servers = this.#serversOf(env);
    const isWanted = () => this.#context.isCurrent(env) && stillRequested();
    await servers.inTurn(name, async () => {
      if (!isWanted()) return;
      await servers.remove(DEFAULT_DIRECTORY, name);
      const used = [...env.dirs].filter(([id]) => chatToSession.has(id)).map(([, path]) => path);
      for (const directory of new Set([...used, ...env.mcpByDirectory.keys()])) {
        if (!isWanted()) return;
        if (servers.of(directory).has(name)) await servers.remove(directory, name);
      }
      if (!isWanted()) return;
      const { [connectorId]: _, ...tokens } = env.connectorTokens;
      env.connectorTokens = tokens;
    });
  }

  #applyNetwork(env: RunningEnvironment, settings: TaskSettings): void {
    const { network } = settings;
    const isKnown = JSON.stringify(network) === JSON.stringify(env.settings.network);
    if (env.egressToken !== null && !isKnown) {
      this.#context.options.egress()?.register(env.egressToken, settings);
    }
    // A copy: the environment's settings may be those of a chat.
    env.settings = { ...env.settings, network };
    env.network = { ...env.network, policy: network };
  }

  /** Without a sandbox the folders can change under a running engine. */
  async #applyFolders(env: RunningEnvironment, { settings, chatId }: LiveChange): Promise<void> {
    if (settings.isolation !== 'none') return;
    const { options } = this.#context;
    const { driver } = env;
    const scopes = this.#scopesOf(chatId);
    const mounts = mountedFolders(options, settings, scopes).map(({ path, mode }) => ({
      hostPath: path,
      guestPath: '',
      mode,
    }));
    if (JSON.stringify(mounts) === JSON.stringify(driver.mounts)) return;
    await prepareMemory(options, scopes);
    this.#context.assertCurrent(env);
    await driver.start(mounts, env.network, DEFAULT_SANDBOX_LIMITS);
    env.settings = { ...env.settings, folders: settings.folders };
  }

  async #applyToolServers(
    env: RunningEnvironment,
    directory: string,
    { settings, chatId, optionalTools }: LiveChange,
  ): Promise<void> {
    const servers = this.#serversOf(env);
    const desired = this.#desiredServers(env, settings, chatId);
    await this.#assertKnownDocuments(env, directory, desired[DOCUMENTS_SERVER]);
    const present = servers.of(directory);
    for (const name of [...present.keys()].filter(known => !Object.hasOwn(desired, known))) {
      await servers.inTurn(name, async () => {
        if (present.has(name)) await servers.remove(directory, name);
      });
    }
    for (const [name, config] of Object.entries(desired)) {
      await servers.inTurn(name, async () => {
        if (this.#isSwitchedOff(env, name)) return;
        if (optionalTools && name === DOCUMENTS_SERVER) {
          await servers.addDocuments(directory, config);
        } else if (optionalTools && connectorOf(env, name) !== undefined) {
          await this.#context.quiet(`agent: ${name}`, servers.add(directory, name, config));
        } else {
          await servers.add(directory, name, config);
        }
      });
    }
  }

  /** Issues the tokens that the servers need and that the environment does not have yet. */
  #desiredServers(
    env: RunningEnvironment,
    settings: TaskSettings,
    chatId: string | null,
  ): Readonly<Record<string, EngineMcpEntry>> {
    const { options } = this.#context;
    const { driver, configInput } = env;
    const { hostBridge } = configInput;
    const connectors = options.connectors();
    env.connectorIds = sanitizeIds(
      connectors.map(({ id }) => id),
      env.connectorIds,
    );
    const revision = options.connectorGrants?.revision() ?? 0;
    if (revision !== env.connectorRevision) {
      env.connectorTokens = {};
      env.connectorRevision = revision;
    }
    if (hostBridge) {
      env.connectorTokens = gatewayTokens(options, connectors, settings, env.connectorTokens);
    }
    const { connectorIds, connectorTokens: tokens } = env;
    const folders = toolFolders(options, driver, settings, this.#scopesOf(chatId));
    const place = { driver, settings, folders, connectors, connectorIds };
    return toolServers(
      {
        ...configInput,
        settings,
        connectors,
        connectorGateway: hostBridge && { url: hostBridge.url, tokens },
        localMcp: localToolServers(options, place),
      },
      connectorIds,
    );
  }

  /** A connector may be switched off while its server waits for its turn. */
  #isSwitchedOff(env: RunningEnvironment, server: string): boolean {
    const owner = connectorOf(env, server);
    if (owner === undefined) return false;
    return !this.#context.options.connectors().some(({ id, enabled }) => id === owner && enabled);
  }

  /**
   * A documents server with other folders than the task's may still work for the agent: nothing but
   * the end of its engine makes sure that it does not.
   */
  async #assertKnownDocuments(
    env: RunningEnvironment,
    directory: string,
    desired: EngineMcpEntry | undefined,
  ): Promise<void> {
    if (await this.#serversOf(env).settleDocuments(directory, desired)) return;
    this.#context.assertCurrent(env);
    await this.#stopCurrent();
    throw new Error(`agent-tool-disconnect-failed: ${DOCUMENTS_SERVER}`);
  }

  /** The documents server that the chat should have now; that of the environment without a chat. */
  #lateDocuments(env: RunningEnvironment, chatId: string | null): EngineMcpEntry | undefined {
    const { options } = this.#context;
    if (!this.#context.isCurrent(env)) return undefined;
    const chat = chatId === null ? null : this.#context.chat(chatId);
    if (chatId !== null && !(chat && this.#worksIn(env, chat))) return undefined;
    const { settings } = chat ?? env;
    const folders = toolFolders(options, env.driver, settings, memoryScopes(chat));
    const server = hostDocumentsServer(options, { driver: env.driver, settings, folders });
    return server ? localMcpConfig(server) : undefined;
  }

  #worksIn({ key }: RunningEnvironment, chat: ChatRecord): boolean {
    const { settings } = chat;
    return (
      isListed(chat) &&
      executionTargetOf(settings).kind === 'local' &&
      environmentKey(this.#context.options, settings, grantedProjectFolder(chat)) === key
    );
  }

  async #directoryOf(env: RunningEnvironment, chatId: string | null): Promise<string> {
    return chatId === null ? DEFAULT_DIRECTORY : this.#folders.directoryOf(env, chatId);
  }

  #scopesOf(chatId: string | null) {
    return memoryScopes(chatId === null ? null : this.#context.chat(chatId));
  }

  #serversOf(env: RunningEnvironment): EngineToolServers {
    const known = this.#servers.get(env) ?? new EngineToolServers(this.#context, env);
    this.#servers.set(env, known);
    return known;
  }
}

function connectorOf({ connectorIds }: RunningEnvironment, server: string): string | undefined {
  return Object.keys(connectorIds).find(id => connectorServer(id, connectorIds) === server);
}
