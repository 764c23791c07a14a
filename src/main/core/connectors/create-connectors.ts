/** Gives the connectors of this computer what they need of the application. */
import { connectorOf } from '../../../domain/connectors/catalog-entry.ts';
import { catalogConnector } from '../../../domain/connectors/connector-catalog.ts';
import type { HostedServer } from '../../../domain/connectors/connector-imports.ts';
import { VerdalError } from '../../../domain/ports/port-errors.ts';
import type { ConnectorEntry } from '../../../domain/settings/settings-document.ts';
import { fail } from '../../ports/validators/ipc-validate.ts';
import type { AgentService } from '../../services/agent/agent-service.ts';
import type { ConnectorServiceOptions } from '../../services/connectors/connector-options.ts';
import type { ConnectorService } from '../../services/connectors/connector-service.ts';
import {
  CONNECTORS_PATH,
  ConnectorGrants,
} from '../../services/connectors/gateway/connector-grants.ts';
import type { FolderGrants } from '../../services/files/folder-grants.ts';
import type { Store } from '../../services/store/store.ts';
import type { Account } from '../account/account.ts';
import { systemBrowser } from '../account/system-browser.ts';
import { OnDemand } from '../on-demand.ts';
import type { SettingsService } from '../settings/settings-service.ts';
import type { ShellPlatform } from '../shell-platform.ts';
import { ConnectorList } from './connector-list.ts';
import type { ConnectorServices } from './connector-services.ts';
import { sealedRows } from './sealed-rows.ts';

/** Without agents at work nobody may use a connector. */
const DENIED = { decision: 'deny' } as const;

export interface ConnectorWiring {
  readonly platform: Pick<ShellPlatform, 'packaged' | 'openExternal' | 'version'>;
  readonly store: Store;
  readonly settings: Pick<SettingsService, 'doc' | 'queued' | 'change'>;
  readonly account: Pick<Account, 'vault'>;
  readonly grants: Pick<FolderGrants, 'filter'>;
  /** Built later than the connectors. */
  readonly agent: () => Pick<OnDemand<AgentService>, 'running' | 'load'>;
}

export function createConnectors(wiring: ConnectorWiring): ConnectorServices {
  const { settings, agent } = wiring;
  // The protocol's package takes longer to load than the start of the application may.
  const grants = new ConnectorGrants();
  const service = new OnDemand<ConnectorService>(
    async () => {
      const code = await import('../../services/connectors/connector-service.ts');
      return new code.ConnectorService(
        serviceOptions(wiring, () => list.entries),
        grants,
      );
    },
    running => running.close(),
  );
  const list: ConnectorList = new ConnectorList(settings, {
    disconnect: async (id, forget) => (await service.load()).disconnect(id, forget),
    dropTools: async (id, stillWanted) => agent().running?.disconnectConnector(id, stillWanted),
  });

  return {
    async connectCatalog(catalogId, apiKey) {
      const entry = catalogConnector(catalogId) ?? fail('unknown catalog connector');
      const failed = entry.auth === 'oauth' ? 'auth-required' : 'error';
      return list.connect(connectorOf(entry), failed, async () => {
        if (entry.transport === 'local') await checkLocal(entry.id);
        else await (await service.load()).connect(entry.id, { apiKey });
      });
    },

    connectHosted: (id, name, server) =>
      list.connect(importedEntry(id, name, server), 'error', async () =>
        (await service.load()).connect(id, { server }),
      ),

    stdioDefinition: async id => (await service.load()).stdioDefinition(id),
    async disconnect(id) {
      const isImported = list.entries.some(entry => entry.id === id && entry.hosted);
      if (!isImported && !catalogConnector(id)) fail('unknown catalog connector');
      await list.remove(id);
    },

    fromSave: list.fromSave,
    grants: {
      issue: id => grants.issue(id),
      revokeAll: () => grants.revoke(),
      revision: () => list.revision,
    },
    handleRequest: async (request, response) =>
      request.url?.startsWith(CONNECTORS_PATH) === true &&
      (await service.load()).handleRequest(request, response),
    signOut: async () => service.running?.disconnectAll(),
    close: () => service.close(),
  };

  /** The engine runs its server: it has to try. */
  async function checkLocal(id: string): Promise<void> {
    const { defaultTask } = settings.doc;
    if (!defaultTask) throw new VerdalError('connector-model-sign-in-required');
    const task = await wiring.grants.filter(defaultTask);
    const connectors = [...new Set([...task.tools.connectors, id])];
    const running = await agent().load();
    await running.checkLocalConnector({ ...task, tools: { ...task.tools, connectors } }, id);
  }
}

function serviceOptions(
  { platform, store, account: { vault }, agent }: ConnectorWiring,
  entries: () => readonly ConnectorEntry[],
): ConnectorServiceOptions {
  return {
    ...sealedRows(store, vault, 'connector-auth', 'connector-secure-storage-required'),
    openExternal: systemBrowser(platform),
    enabled: id =>
      entries().some(
        entry => entry.id === id && entry.enabled && (entry.catalogId === id || entry.hosted),
      ),
    approve: async (...call) =>
      (await agent().running?.approvals.approveConnectorAction(...call)) ?? DENIED,
    approveSpawn: async (...start) =>
      (await agent().running?.approvals.approveConnectorSpawn(...start)) ?? DENIED,
    clientVersion: platform.version,
  };
}

function importedEntry(id: string, name: string, server: HostedServer): ConnectorEntry {
  const isCommand = server.transport === 'stdio';
  return {
    id,
    name,
    url: isCommand ? '' : shownAddress(server.url),
    auth: 'none',
    hosted: isCommand ? 'command' : 'http',
    enabled: true,
    status: 'unknown',
  };
}

/** Its query may hold a key. */
function shownAddress(url: string): string {
  const { origin, pathname } = new URL(url);
  return origin + pathname;
}
