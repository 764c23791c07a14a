import { CONNECTORS_MAX } from '../../../src/domain/settings/settings-document.ts';
import { useApp, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { ImportSourceCard } from '../import/import-source-card.tsx';
import { ConnectorsPage, type ConnectorsPageProps } from './connectors-page.tsx';
import { useConnectorImport } from './use-connector-import.ts';

type LocalConnectorsProps = Pick<ConnectorsPageProps, 'actions' | 'search'>;

export function LocalConnectors({ actions, search }: LocalConnectorsProps) {
  const t = useT();
  const { connectors: controller } = useApp();
  const connectors = useStore(state => state.settings.connectors);
  const imports = useConnectorImport(actions.setError);
  const isFull = connectors.length >= CONNECTORS_MAX;
  return (
    <ConnectorsPage
      actions={actions}
      search={search}
      place={{
        connectors,
        isServer: false,
        isReady: true,
        limitText: isFull ? t('common.listLimitReached', { count: CONNECTORS_MAX }) : undefined,
        add: ({ id }, apiKey) => controller.addConnector(id, apiKey),
        addCustom: ({ url, name }) => controller.addCustomConnector(url, name),
        toggle: ({ id }, on) => controller.toggleConnector(id, on),
        remove: ({ id }) => controller.removeConnector(id),
        cancel: ({ id }) => controller.removeConnector(id),
      }}
      imports={
        <ImportSourceCard
          title={appName => t('settings.connectors.importTitle', { app: appName })}
          description={source => t(`settings.connectors.importHint.${source}`)}
          hints={source => t(`settings.connectors.importFrom.${source}`)}
          load={imports.load}
          onImport={imports.run}
          selectionError={imports.capacityError}
        />
      }
    />
  );
}
