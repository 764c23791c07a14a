/** The whole local agent with a real engine, on a profile that a test brings. */
import { join, resolve } from 'node:path';
import type { AgentEvent } from '../../../src/domain/agent/agent-events.ts';
import type {
  ChatRecord,
  ChatStatus,
  MessageRecord,
} from '../../../src/domain/chats/chat-records.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskSettings,
} from '../../../src/domain/tasks/task-settings.ts';
import { agentOptions } from '../../../src/main/core/agent/create-agent.ts';
import type { ConnectorServices } from '../../../src/main/core/connectors/connector-services.ts';
import { createConnectors } from '../../../src/main/core/connectors/create-connectors.ts';
import { createDocuments } from '../../../src/main/core/documents/create-documents.ts';
import { createHostServices } from '../../../src/main/core/host-services/create-host-services.ts';
import { createSandbox } from '../../../src/main/core/sandbox/create-sandbox.ts';
import type {
  LiveSettings,
  SettingsService,
} from '../../../src/main/core/settings/settings-service.ts';
import { runCloseSteps } from '../../../src/main/core/shutdown.ts';
import type { AgentOptions } from '../../../src/main/services/agent/agent-options.ts';
import { AgentService } from '../../../src/main/services/agent/agent-service.ts';
import { logFlushed, setLogConsole, setLogFile } from '../../../src/main/services/log/log.ts';
import { MemoryService } from '../../../src/main/services/memory/memory-service.ts';
import { RouterClient } from '../../../src/main/services/router/router-client.ts';
import { SkillsService } from '../../../src/main/services/skills/skills-service.ts';
import { Store } from '../../../src/main/services/store/store.ts';
import { SerialQueue } from '../../../src/shared/serial-queue.ts';
import { testVault } from '../sign-in-device.ts';
import { noNotification } from '../test-platform.ts';

const APP_ROOT = resolve(import.meta.dirname, '../../..');

export interface TestAgentOptions {
  /** The stand-in router, which plays the models. */
  readonly router: { readonly url: string; issueKey(): { readonly key: string } };
  /** A folder. What an earlier agent left in it is found again. */
  readonly profile: string;
  /** The user's settings: own agents, connectors and the like. Tests may change them. */
  readonly doc?: LiveSettings;
  /** In place of what the application gives the agents. */
  readonly changes?: Partial<AgentOptions>;
  /** With the tools for office documents, which start a program for each chat. */
  readonly hasDocuments?: boolean;
}

export interface TestAgent extends AsyncDisposable {
  readonly service: AgentService;
  readonly store: Store;
  readonly connectors: ConnectorServices;
  /** All that the service has told, the latest last. */
  readonly events: readonly AgentEvent[];
  /** Lies in the profile. */
  readonly logFile: string;
  newChat(settings?: Partial<TaskSettings>): ChatRecord;
  /** Waits until the chat has one of the statuses; gives its feed. */
  reached(chatId: string, ...statuses: readonly ChatStatus[]): Promise<readonly MessageRecord[]>;
}

export async function startTestAgent(options: TestAgentOptions): Promise<TestAgent> {
  const { router, profile, doc = {}, changes } = options;
  setLogConsole(false);
  const logFile = join(profile, 'verdal.log');
  setLogFile(logFile);
  const { key } = router.issueKey();
  const models = await new RouterClient({ baseUrl: router.url }).models(key);
  const platform = {
    os: 'linux',
    packaged: false,
    localExecution: true,
    appPath: APP_ROOT,
    resourcesPath: APP_ROOT,
    version: '1.2.3',
    messageBox: async () => 0,
    async openExternal() {},
    ownProcesses: async () => [],
    notifications: { isSupported: () => false, create: noNotification },
  } as const;
  const queue = new SerialQueue<'settings'>();
  const settings: Pick<SettingsService, 'doc' | 'language' | 'queued' | 'change'> = {
    doc,
    language: () => 'en',
    queued: action => queue.run('settings', action),
    change: fields => Object.assign(doc, fields),
  };
  const auth = { routerUrl: () => router.url };
  const store = new Store(profile);
  const folders = { machineData: profile, userData: profile };
  const { sandbox } = createSandbox({ platform, settings, auth, ...folders });
  const connectors = createConnectors({
    platform,
    store,
    settings,
    account: { vault: testVault() },
    grants: { filter: async task => task },
    agent: () => ({ running: service, load: async () => service }),
  });
  const hostServices = createHostServices({
    platform,
    settings,
    auth,
    key: () => key,
    agent: () => service,
    connectors,
  });
  const balance = { balance: null, router: { kind: 'online' }, fetchedAt: null } as const;
  const services = {
    platform,
    store,
    settings,
    account: { key: () => key },
    catalog: { list: () => models },
    balance: { current: () => balance, refresh: async () => balance },
    sandbox,
    hostServices,
    connectors,
    onTeardown() {},
    memory: new MemoryService(profile),
    skills: new SkillsService(profile, { homes: () => ({ home: profile, env: {} }) }),
    documents: await createDocuments({ platform, machineData: profile }).load(),
    hasTranscribedCalls: async () => false,
    ...folders,
  };
  const { documents, ...given } = agentOptions(services);
  const service = new AgentService({
    ...given,
    ...(options.hasDocuments && documents && { documents }),
    // Nothing of the user's own engine takes part.
    engineHostHome: profile,
    ...changes,
  });
  const events: AgentEvent[] = [];
  service.context.events.subscribe(event => events.push(event));
  return {
    service,
    store,
    connectors,
    events,
    logFile,
    newChat: changes => service.createChat({ ...DEFAULT_TASK_SETTINGS, ...changes }),
    async reached(chatId, ...statuses) {
      const isReached = () => statuses.some(status => store.getChat(chatId)?.status === status);
      if (!isReached()) {
        await new Promise<void>(reach => {
          const unsubscribe = service.context.events.subscribe(() => {
            if (!isReached()) return;
            unsubscribe();
            reach();
          });
        });
      }
      return service.messages(chatId);
    },
    async [Symbol.asyncDispose]() {
      await runCloseSteps([
        { name: 'agent', close: () => service.shutdown() },
        { name: 'connectors', close: () => connectors.close() },
        { name: 'sandbox', close: () => sandbox.stop() },
        ...hostServices.closers(),
        { name: 'store', close: () => store.close() },
        // Its last lines would otherwise come into a folder that is being removed.
        { name: 'log', close: () => logFlushed() },
      ]);
    },
  };
}
