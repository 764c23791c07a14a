/** What servers have for their own agents, and the sign-ins that are made for them alone. */
import {
  type ConnectorCatalogEntry,
  catalogConnector,
} from '../../../domain/connectors/connector-catalog.ts';
import type { ConnectorService } from '../../services/connectors/connector-service.ts';
import { CONNECTOR_OAUTH_CLIENT } from '../../services/connectors/sign-in/client-metadata.ts';
import type { RemoteConnections } from '../../services/servers/connections/remote-connections.ts';
import {
  type RemoteFeaturesOptions,
  RemoteFeaturesService,
} from '../../services/servers/connectors/remote-features-service.ts';
import { RemoteMemory } from '../../services/servers/memory/remote-memory.ts';
import { RemoteSkillsService } from '../../services/servers/skills/remote-skills-service.ts';
import type { SkillsService } from '../../services/skills/skills-service.ts';
import type { Account } from '../account/account.ts';
import { systemBrowser } from '../account/system-browser.ts';
import { sealedRows } from '../connectors/sealed-rows.ts';
import { OnDemand } from '../on-demand.ts';
import type { Profile } from '../open-profile.ts';

/** In the profile, before the server and its connector. */
const SIGN_IN_ROWS = 'server-connector-auth';
/** Beside that of this computer's own connectors. */
const SERVER_CALLBACK_PORT = 19878;

export interface ServerFeaturesOptions extends Pick<Profile, 'platform' | 'store'> {
  readonly account: Pick<Account, 'vault'>;
  /** The skills of this computer. */
  readonly skills: Pick<OnDemand<SkillsService>, 'load'>;
}

export type ServerFeatures = ReturnType<typeof createServerFeatures>;

export function createServerFeatures(
  options: ServerFeaturesOptions,
  connections: RemoteConnections,
) {
  const { close: closeSignIns, forgetServer, ...signIns } = serverSignIns(options);
  const features = new RemoteFeaturesService({
    connections,
    catalogEntry: catalogConnector,
    ...signIns,
  });
  return {
    features,
    skills: new RemoteSkillsService({ connections, store: () => options.skills.load() }),
    memory: new RemoteMemory(connections),
    /** Nobody could take back what was kept of the server once it is gone from the list. */
    forgetServerSignIns: forgetServer,
    async close(): Promise<void> {
      features.close();
      await closeSignIns();
    },
  };
}

/** A server never gets what this computer signed in with: both would renew the same tokens. */
function serverSignIns({ platform, store, account: { vault } }: ServerFeaturesOptions): Pick<
  RemoteFeaturesOptions,
  'authorize' | 'cancelAuthorization'
> & {
  forgetServer(connectionId: string): Promise<void>;
  close(): Promise<void>;
} {
  /** Of the sign-ins that run now. */
  const entries = new Map<string, ConnectorCatalogEntry>();
  const service = new OnDemand<ConnectorService>(
    async () => {
      const code = await import('../../services/connectors/connector-service.ts');
      return new code.ConnectorService({
        ...sealedRows(store, vault, SIGN_IN_ROWS, 'remote-secure-storage-required'),
        enabled: scope => entries.has(scope),
        catalogEntry: scope => entries.get(scope),
        oauthClientMetadata: { ...CONNECTOR_OAUTH_CLIENT, client_name: 'Tarn Verdal Server' },
        callbackPort: SERVER_CALLBACK_PORT,
        openExternal: systemBrowser(platform),
        approve: async () => ({ decision: 'deny' }),
        clientVersion: platform.version,
      });
    },
    running => running.close(),
  );
  return {
    async authorize(scope, entry, apiKey) {
      entries.set(scope, entry);
      try {
        const running = await service.load();
        await running.connect(scope, { apiKey });
        try {
          return await running.authorizationForServer(scope);
        } finally {
          await running.disconnect(scope, false);
        }
      } finally {
        entries.delete(scope);
      }
    },
    async cancelAuthorization(scope) {
      await (await service.load()).disconnect(scope);
      entries.delete(scope);
    },
    async forgetServer(connectionId) {
      const own = `${connectionId}:`;
      const underWay = [...entries.keys()].filter(scope => scope.startsWith(own));
      await Promise.allSettled(underWay.map(scope => service.running?.disconnect(scope)));
      for (const row of store.settingKeys(`${SIGN_IN_ROWS}:${own}`)) store.deleteSetting(row);
    },
    close: () => service.close(),
  };
}
