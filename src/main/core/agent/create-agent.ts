/** Gives the agents of this computer what they need of the application. */

import { join } from 'node:path';
import type { AgentEvent } from '../../../domain/agent/agent-events.ts';
import { NO_AGENTS } from '../../../domain/agent/agents.ts';
import { NO_LANGUAGE_CONSENT } from '../../../domain/language-tools/language-tools.ts';
import { messageOf } from '../../../shared/unknown-values.ts';
import { developmentSwitches } from '../../development-switches.ts';
import type { AgentOptions, DocumentsKit } from '../../services/agent/agent-options.ts';
import { AgentService } from '../../services/agent/agent-service.ts';
import { log } from '../../services/log/log.ts';
import type { ServiceEmitter } from '../../services/log/service-emitter.ts';
import type { MemoryService } from '../../services/memory/memory-service.ts';
import type { CatalogService } from '../../services/models/catalog-service.ts';
import { signedBySameSigner } from '../../services/opencode/same-signer.ts';
import type { BalanceService } from '../../services/router/balance-service.ts';
import type { SandboxManager } from '../../services/sandbox/sandbox-manager.ts';
import type { SkillsService } from '../../services/skills/skills-service.ts';
import { Snapshots } from '../../services/snapshots/snapshots.ts';
import type { Store } from '../../services/store/store.ts';
import type { Account } from '../account/account.ts';
import type { ConnectorServices } from '../connectors/connector-services.ts';
import type { HostServices } from '../host-services/host-services.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import type { ShellPlatform } from '../shell-platform.ts';

export interface AgentServices {
  readonly platform: Pick<ShellPlatform, 'packaged' | 'web'>;
  readonly store: Store;
  readonly settings: Pick<SettingsService, 'doc'>;
  readonly account: Pick<Account, 'key'>;
  readonly catalog: Pick<CatalogService, 'list'>;
  readonly balance: Pick<BalanceService, 'current' | 'refresh'>;
  readonly sandbox: Pick<SandboxManager, 'ensure' | 'assertAvailable'>;
  readonly hostServices: HostServices;
  readonly connectors: Pick<ConnectorServices, 'grants'>;
  readonly machineData: string;
  /** The folder of the opened profile. */
  readonly userData: string;
  readonly memory: MemoryService;
  readonly skills: SkillsService;
  readonly documents: DocumentsKit;
  readonly hasTranscribedCalls: () => Promise<boolean>;
  /** The environment is going, and all that ran in it beside the agents. */
  readonly onTeardown: () => void;
}

const LANGUAGE_SERVER_UNUSED_MS = 30 * 24 * 60 * 60_000;

export function createAgent(
  services: AgentServices,
  events: ServiceEmitter<AgentEvent>,
): AgentService {
  const agent = new AgentService({ ...agentOptions(services), events });
  void clearUnusedLanguageServers(agent);
  return agent;
}

async function clearUnusedLanguageServers(agent: AgentService): Promise<void> {
  try {
    const removed = await agent.clearLanguageServerCache(LANGUAGE_SERVER_UNUSED_MS);
    if (removed > 0) log(`language servers: removed ${removed} unused`);
  } catch (error) {
    log(`language servers: cleanup failed: ${messageOf(error)}`);
  }
}

export function agentOptions(services: AgentServices): AgentOptions {
  const { store, settings, sandbox, hostServices, catalog, balance, platform } = services;
  return {
    store,
    sandbox,
    workRoot: join(services.userData, 'work'),
    log,
    snapshots: new Snapshots({
      root: join(services.userData, 'snapshots'),
      ownFolders: [services.machineData, services.userData],
      log,
    }),
    models: () => catalog.list(),
    freeQuota: () => balance.current().balance?.freeQuota ?? null,
    routerKey: () => services.account.key() ?? '',
    agents: () => settings.doc.agents ?? NO_AGENTS,
    connectors: () => settings.doc.connectors ?? [],
    languageConsent: () => settings.doc.languageServers ?? NO_LANGUAGE_CONSENT,
    ensureServices: task => hostServices.ensureServices(task),
    relay: () => hostServices.relay(),
    egress: () => hostServices.egress(),
    hostBridge: () => hostServices.hostBridge(),
    hostBinary: () => hostServices.hostBinary(),
    sameSigner: program => signedBySameSigner(program, process.execPath),
    hasBrowser: platform.web !== undefined,
    memory: services.memory,
    skills: services.skills,
    documents: services.documents,
    calls: services.hasTranscribedCalls,
    schedules: true,
    connectorGrants: services.connectors.grants,
    onTeardown: services.onTeardown,
    afterGeneration() {
      balance.refresh().catch(error => {
        log(`balance generation refresh failed: ${messageOf(error)}`);
      });
    },
    traceEvents: developmentSwitches(process.env, platform.packaged).traceEvents,
  };
}
