/** The services whose tools agents may use: the catalogue, the user's own, and how they are added. */
import { useState } from 'react';
import {
  type ConnectorFilter,
  catalogMatches,
  customConnectorMatches,
  installedConnectorFor,
} from '../../../src/application/connectors/connector-filters.ts';
import type { ConnectorCatalogEntry } from '../../../src/domain/connectors/connector-catalog.ts';
import {
  CONNECTORS_MAX,
  type ConnectorEntry,
} from '../../../src/domain/settings/settings-document.ts';
import { useApp, useCapabilities, useStore } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { ImportSourceCard } from '../import/import-source-card.tsx';
import { useDeleteConfirm } from '../parts/use-delete-confirm.tsx';
import { ConnectorCatalogRow } from './connector-catalog-row.tsx';
import { ConnectorControls } from './connector-controls.tsx';
import { ConnectorSearch } from './connector-search.tsx';
import { CustomConnectorForm } from './custom-connector-form.tsx';
import { InstalledConnectors } from './installed-connectors.tsx';
import { useConnectorImport } from './use-connector-import.ts';
import { useKeyedActions } from './use-keyed-actions.ts';
import './connectors-section.css';

/** Stands for the form, as the ids of connectors stand for their rows. */
const CUSTOM = 'custom';

export function ConnectorsSection() {
  const t = useT();
  const { localPlace } = useCapabilities();
  return localPlace ? <LocalConnectors /> : <p>{t('web.noServer')}</p>;
}

function LocalConnectors() {
  const t = useT();
  const app = useApp();
  const connectors = useStore(state => state.settings.connectors);
  const [search, setSearch] = useState('');
  const [filter, setFilter] = useState<ConnectorFilter>('all');
  const [isAdding, setAdding] = useState(false);
  const [keyEntry, setKeyEntry] = useState<string | null>(null);
  const actions = useKeyedActions();
  const imports = useConnectorImport(actions.setError);
  const deletion = useDeleteConfirm();

  const isFull = connectors.length >= CONNECTORS_MAX;
  const limitText = t('common.listLimitReached', { count: CONNECTORS_MAX });
  const found = catalogMatches(filter, connectors, search, t.language);
  const custom = customConnectorMatches(filter, connectors, search, t.language);

  const connect = (id: string, apiKey?: string) => {
    setKeyEntry(null);
    void actions.run(id, () => app.connectors.addConnector(id, apiKey));
  };
  const add = ({ id, auth }: ConnectorCatalogEntry) => {
    if (auth === 'api-key') setKeyEntry(id);
    else connect(id);
  };
  const addCustom = async (address: string, name: string) => {
    const isAdded = await actions.run(CUSTOM, () =>
      app.connectors.addCustomConnector(address, name),
    );
    if (isAdded) setAdding(false);
  };
  const remove = (id: string) => void actions.run(id, () => app.connectors.removeConnector(id));
  const controlsOf = (connector: ConnectorEntry) => (
    <ConnectorControls
      connector={connector}
      busy={actions.isPending(connector.id)}
      onToggle={on =>
        void actions.run(connector.id, () => app.connectors.toggleConnector(connector.id, on))
      }
      onRemove={() => deletion.ask(connector.name, () => remove(connector.id))}
    />
  );

  return (
    <div className="connectors-section">
      <p className="item-page-hint">{t('settings.connectors.intro')}</p>
      <div className="connectors-actions">
        <Button
          variant="primary"
          icon="plus"
          disabled={isFull || isAdding || actions.anyPending}
          onClick={() => setAdding(true)}
        >
          {t('settings.connectors.new')}
        </Button>
        <ImportSourceCard
          title={appName => t('settings.connectors.importTitle', { app: appName })}
          description={source => t(`settings.connectors.importHint.${source}`)}
          hints={source => t(`settings.connectors.importFrom.${source}`)}
          load={imports.load}
          onImport={imports.run}
          selectionError={imports.capacityError}
        />
      </div>
      {isFull && <p role="status">{limitText}</p>}
      {isAdding && (
        <CustomConnectorForm
          ready={!isFull}
          pending={actions.isPending(CUSTOM)}
          error={actions.errorOf(CUSTOM)}
          onAdd={(address, name) => void addCustom(address, name)}
          onCancel={() => {
            setAdding(false);
            actions.setError(CUSTOM, undefined);
          }}
        />
      )}
      <ConnectorSearch
        connectors={connectors}
        search={search}
        filter={filter}
        found={found.length + custom.length}
        onSearch={setSearch}
        onFilter={setFilter}
      />
      {found.length > 0 && (
        <ul className="settings-list" aria-label={t('settings.connectors')}>
          {found.map(entry => {
            const { id } = entry;
            const connector = installedConnectorFor(connectors, entry);
            return (
              <ConnectorCatalogRow
                key={id}
                entry={entry}
                connector={connector}
                busy={actions.isPending(id)}
                keyEntry={keyEntry === id}
                error={actions.errorOf(id)}
                limitHint={isFull && !connector ? limitText : undefined}
                controls={connector && controlsOf(connector)}
                onAdd={() => add(entry)}
                onCancelConnect={() => remove(id)}
                onSubmitKey={apiKey => connect(id, apiKey)}
                onCloseKey={() => setKeyEntry(null)}
                onOpenDocumentation={() => void app.openExternal(entry.evidence[0] ?? entry.url)}
              />
            );
          })}
        </ul>
      )}
      {custom.length > 0 && (
        <InstalledConnectors
          connectors={custom}
          errorOf={actions.errorOf}
          controlsOf={controlsOf}
        />
      )}
      {deletion.dialog}
    </div>
  );
}
