/** The connectors of a server. It gets sign-ins of its own, and nothing before the user has agreed. */
import {
  readServerValue,
  storeServerValue,
} from '../../../src/application/servers/server-values.ts';
import type { ConnectorSetup } from '../../../src/application/servers/servers-controller.ts';
import { errorMessageText } from '../../../src/application/texts/error-texts.ts';
import { catalogConnector } from '../../../src/domain/connectors/connector-catalog.ts';
import { portErrorCode, VerdalError } from '../../../src/domain/ports/port-errors.ts';
import type { RemoteConnector } from '../../../src/domain/servers/server-connectors.ts';
import type { ConnectorEntry } from '../../../src/domain/settings/settings-document.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useOptimisticResource } from '../../app/use-optimistic-resource.ts';
import { useT } from '../../app/use-t.ts';
import { RetryCallout } from '../../chats/retry-callout.tsx';
import { type FeaturePlace, useRefreshWhenReady } from '../feature-place/use-feature-place.ts';
import { ConnectorsPage, type ConnectorsPageProps } from './connectors-page.tsx';
import { PublishConnectors } from './publish-connectors.tsx';

/** How adding ends when the user gives it up. */
const GIVEN_UP = ['connector-connect-cancelled', 'remote-connector-operation-cancelled'];

interface ServerConnectorsProps extends Pick<ConnectorsPageProps, 'actions' | 'search'> {
  readonly place: FeaturePlace;
}

type Connectors = readonly RemoteConnector[];

export function ServerConnectors({ place, actions, search }: ServerConnectorsProps) {
  const t = useT();
  const { servers, toasts } = useApp();
  const { localPlace } = useCapabilities();
  const own = useStore(state => state.settings.connectors);
  const { selected, directory, ready, cacheScope } = place;
  const key = `connectors|${JSON.stringify([cacheScope, directory])}`;
  const listed = useOptimisticResource<Connectors>(servers, key, async () => {
    if (!ready) return [];
    const connectors = await servers.serverConnectors(selected, directory);
    storeServerValue(servers, key, connectors);
    return connectors;
  });
  useRefreshWhenReady(ready, key, listed.refresh);

  const cached = readServerValue<Connectors>(servers, key);
  const isKnown = ready && (listed.value !== null || cached !== undefined);
  const connectors = (ready ? listed.value : null) ?? cached ?? [];
  const refresh = () => listed.refresh().catch(error => void toasts.report(error));
  /** The server may have taken a connector that it then fails to start: the user has to see it. */
  const take = async (taken: Promise<unknown>) => {
    try {
      await taken;
    } catch (error) {
      listed.refresh().catch(() => {});
      throw error;
    }
    await refresh();
  };
  const configure = async (connector: Omit<ConnectorSetup, 'enabled' | 'shareCredentials'>) => {
    if (!ready) throw new VerdalError('connector-place-unavailable');
    const setup = { ...connector, enabled: true, shareCredentials: true };
    await take(servers.configureConnector(selected, directory, setup));
  };
  const without = (isGone: (connector: RemoteConnector) => boolean) => (known: Connectors) =>
    known.filter(connector => !isGone(connector));

  return (
    <ConnectorsPage
      failure={
        listed.error !== null && (
          <RetryCallout retry={() => void refresh()}>
            {errorMessageText(t, listed.error)}
          </RetryCallout>
        )
      }
      actions={actions}
      search={search}
      place={{
        connectors: connectors.map(entryOf),
        isServer: true,
        isReady: isKnown,
        async add({ id, name, url }, apiKey) {
          try {
            await configure({ name, url, catalogId: id, ...(apiKey !== undefined && { apiKey }) });
          } catch (error) {
            if (!GIVEN_UP.includes(portErrorCode(error) ?? '')) throw error;
          }
        },
        addCustom: ({ url, name, token }) =>
          configure({ name, url, ...(token !== undefined && { bearerToken: token }) }),
        remove: ({ id }) =>
          listed.mutate(
            without(connector => connector.id === id),
            () => servers.removeConnector(selected, directory, id),
          ),
        cancel: ({ id }) =>
          listed.mutate(
            without(({ catalogId }) => catalogId === id),
            () => servers.removeCatalogConnector(selected, directory, id),
          ),
      }}
    >
      {localPlace && ready && (
        <PublishConnectors
          connectors={own.filter(({ hosted }) => hosted === 'command')}
          actions={actions}
          onPublish={async ({ id }) => {
            await take(servers.publishConnector(selected, directory, id));
            toasts.toastKey('settings.connectors.published');
          }}
        />
      )}
    </ConnectorsPage>
  );
}

function entryOf(connector: RemoteConnector): ConnectorEntry {
  const { toolCount: _, ...entry } = connector;
  const { auth = 'none' } = catalogConnector(entry.catalogId ?? '') ?? {};
  return { ...entry, auth };
}
