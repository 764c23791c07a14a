/** The catalogue and the user's own connectors, for whatever place the agents work in. */
import { type ReactNode, useState } from 'react';
import {
  type ConnectorFilter,
  catalogMatches,
  customConnectorMatches,
  installedConnectorFor,
} from '../../../src/application/connectors/connector-filters.ts';
import type { ConnectorCatalogEntry } from '../../../src/domain/connectors/connector-catalog.ts';
import type { ConnectorEntry } from '../../../src/domain/settings/settings-document.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { useDeleteConfirm } from '../parts/use-delete-confirm.tsx';
import { ConnectorCatalogRow } from './connector-catalog-row.tsx';
import { ConnectorControls } from './connector-controls.tsx';
import { ConnectorSearch } from './connector-search.tsx';
import { CustomConnectorForm, type NewConnector } from './custom-connector-form.tsx';
import { InstalledConnectors } from './installed-connectors.tsx';
import type { KeyedActions } from './use-keyed-actions.ts';

/** Stands for the form, as the ids of connectors stand for their rows. */
const CUSTOM = 'custom';

/** What the user looks for, wherever they look. */
interface ConnectorSearchState {
  readonly search: string;
  readonly filter: ConnectorFilter;
  readonly setSearch: (search: string) => void;
  readonly setFilter: (filter: ConnectorFilter) => void;
}

interface ConnectorsOfPlace {
  readonly connectors: readonly ConnectorEntry[];
  readonly isServer: boolean;
  /** Its connectors are known, and can be changed. */
  readonly isReady: boolean;
  /** Why no more can be added. */
  readonly limitText?: string | undefined;
  add(entry: ConnectorCatalogEntry, apiKey: string | undefined): Promise<void>;
  addCustom(connector: NewConnector): Promise<void>;
  toggle?(connector: ConnectorEntry, on: boolean): Promise<void>;
  remove(connector: ConnectorEntry): Promise<void>;
  /** Gives up adding it. */
  cancel(entry: ConnectorCatalogEntry): Promise<void>;
}

export interface ConnectorsPageProps {
  readonly actions: KeyedActions;
  readonly search: ConnectorSearchState;
  readonly place: ConnectorsOfPlace;
  /** Why the connectors aren't known. */
  readonly failure?: ReactNode;
  /** Beside the button for a new one. */
  readonly imports?: ReactNode;
  readonly children?: ReactNode;
}

export function ConnectorsPage(props: ConnectorsPageProps) {
  const { actions, search, place, failure, imports, children } = props;
  const t = useT();
  const app = useApp();
  const { connectors, isServer, isReady, limitText } = place;
  const [isAdding, setAdding] = useState(false);
  const [keyEntry, setKeyEntry] = useState<string | null>(null);
  const deletion = useDeleteConfirm();
  const words = [search.filter, connectors, search.search, t.language] as const;
  const found = catalogMatches(...words);
  const custom = customConnectorMatches(...words);

  const add = (entry: ConnectorCatalogEntry, apiKey?: string) => {
    setKeyEntry(null);
    void actions.run(entry.id, () => place.add(entry, apiKey));
  };
  const addCustom = async (connector: NewConnector) => {
    if (!(await actions.run(CUSTOM, () => place.addCustom(connector)))) return;
    setAdding(false);
    // Below the whole catalogue nobody would find it.
    search.setFilter('installed');
    search.setSearch('');
  };
  const controlsOf = (connector: ConnectorEntry) => (
    <ConnectorControls
      connector={connector}
      busy={!isReady || actions.isPending(connector.id)}
      onToggle={
        place.toggle &&
        (on => void actions.run(connector.id, async () => place.toggle?.(connector, on)))
      }
      onRemove={() =>
        deletion.ask(
          connector.name,
          () => void actions.run(connector.id, () => place.remove(connector)),
        )
      }
    />
  );

  return (
    <>
      {failure}
      <p className="item-page-hint">{t('settings.connectors.intro')}</p>
      <div className="connectors-actions">
        <Button
          variant="primary"
          icon="plus"
          disabled={!isReady || limitText !== undefined || isAdding || actions.anyPending}
          onClick={() => setAdding(true)}
        >
          {t('settings.connectors.new')}
        </Button>
        {imports}
      </div>
      {limitText && <p role="status">{limitText}</p>}
      {isAdding && (
        <CustomConnectorForm
          isServer={isServer}
          ready={isReady && limitText === undefined}
          pending={actions.isPending(CUSTOM)}
          error={actions.errorOf(CUSTOM)}
          onAdd={connector => void addCustom(connector)}
          onCancel={() => {
            setAdding(false);
            actions.setError(CUSTOM, undefined);
          }}
        />
      )}
      <ConnectorSearch
        connectors={connectors}
        search={search.search}
        filter={search.filter}
        found={found.length + custom.length}
        onSearch={search.setSearch}
        onFilter={search.setFilter}
      />
      {found.length > 0 && (
        <ul className="settings-list" aria-label={t('settings.connectors')}>
          {found.map(entry => {
            const { id, auth, transport } = entry;
            const connector = installedConnectorFor(connectors, entry);
            const isUnavailable = !isReady || (isServer && transport === 'local');
            return (
              <ConnectorCatalogRow
                key={id}
                entry={entry}
                connector={connector}
                isServer={isServer}
                isUnavailable={isUnavailable}
                busy={actions.isPending(id)}
                keyEntry={keyEntry === id}
                error={actions.errorOf(id) ?? (connector && actions.errorOf(connector.id))}
                limitHint={connector ? undefined : limitText}
                controls={connector && controlsOf(connector)}
                onAdd={() => {
                  if (isServer || auth === 'api-key') setKeyEntry(id);
                  else add(entry);
                }}
                onCancelConnect={() => void actions.run(id, () => place.cancel(entry))}
                onSubmitKey={apiKey => add(entry, apiKey)}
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
      {children}
      {deletion.dialog}
    </>
  );
}
