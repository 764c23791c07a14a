import type { ReactNode } from 'react';
import { connectorAccessKey } from '../../../src/application/connectors/connector-filters.ts';
import type { TextKey } from '../../../src/application/texts/translator.ts';
import type { ConnectorCatalogEntry } from '../../../src/domain/connectors/connector-catalog.ts';
import type { ConnectorEntry } from '../../../src/domain/settings/settings-document.ts';
import { useCapabilities } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Badge, StatusIcon } from '../../kit/status-marks.tsx';
import { SettingsListRow } from '../parts/settings-list-row.tsx';
import { ConnectorError } from './connector-error.tsx';
import { ConnectorKeyForm } from './connector-key-form.tsx';

interface ConnectorCatalogRowProps {
  readonly entry: ConnectorCatalogEntry;
  /** The user's own, if it was added. */
  readonly connector: ConnectorEntry | undefined;
  readonly isServer: boolean;
  /** It can't be added there, or not now. */
  readonly isUnavailable: boolean;
  /** Something is done with it: it is connected, switched or removed. */
  readonly busy: boolean;
  readonly keyEntry: boolean;
  readonly error: string | undefined;
  /** Why no more can be added. */
  readonly limitHint: string | undefined;
  /** Of the user's own. */
  readonly controls: ReactNode;
  readonly onAdd: () => void;
  readonly onCancelConnect: () => void;
  readonly onSubmitKey: (apiKey: string | undefined) => void;
  readonly onCloseKey: () => void;
  readonly onOpenDocumentation: () => void;
}

export function ConnectorCatalogRow(props: ConnectorCatalogRowProps) {
  const { entry, isServer, busy, keyEntry, error, limitHint } = props;
  const t = useT();
  const { name, category, description, checkedAt, auth, transport } = entry;
  const { localPlace } = useCapabilities();
  const waitsForBrowser = isConnecting(props) && auth === 'oauth';
  const showsForm = keyEntry && !busy;
  return (
    <SettingsListRow
      name={name}
      mark={
        <StatusIcon
          icon="shieldCheck"
          tone="neutral"
          size={14}
          label={t('settings.connectors.verified', { date: checkedAt })}
        />
      }
      description={description[t.language]}
      metadata={
        <>
          <span>{t(`settings.connectors.category.${category}`)}</span>
          <span>{t(connectorAccessKey(entry))}</span>
          {isServer && transport === 'local' && <span>{t(onlyLocalKey(localPlace))}</span>}
          <Button
            variant="text"
            size="sm"
            iconRight="externalLink"
            aria-label={`${t('settings.connectors.source')}: ${name}`}
            onClick={props.onOpenDocumentation}
          >
            {t('settings.connectors.source')}
          </Button>
        </>
      }
      notice={
        (waitsForBrowser || error || showsForm) && (
          <>
            {waitsForBrowser && <p role="status">{t('settings.connectors.waitBrowser')}</p>}
            {error && <ConnectorError>{error}</ConnectorError>}
            {showsForm && (
              <ConnectorKeyForm
                entry={entry}
                isServer={isServer}
                disabled={limitHint !== undefined}
                onSubmit={props.onSubmitKey}
                onClose={props.onCloseKey}
              />
            )}
          </>
        )
      }
      actions={<RowActions {...props} />}
    />
  );
}

function RowActions(props: ConnectorCatalogRowProps) {
  const { entry, connector, isUnavailable, busy, keyEntry, limitHint, controls } = props;
  const { onAdd, onCancelConnect } = props;
  const t = useT();
  const { localPlace } = useCapabilities();
  if (isConnecting(props)) {
    return (
      <>
        <Button size="sm" busy>
          {t('settings.connectors.connecting')}
        </Button>
        <Button size="sm" onClick={onCancelConnect}>
          {t('common.cancel')}
        </Button>
      </>
    );
  }
  if (connector) {
    return (
      <>
        {connector.enabled && connector.status === 'connected' ? (
          <Badge tone="ok" icon="check">
            {t('settings.connectors.status.connected')}
          </Badge>
        ) : (
          <Button size="sm" disabled={busy || isUnavailable} onClick={onAdd}>
            {t('settings.connectors.retry')}
          </Button>
        )}
        {controls}
      </>
    );
  }
  if (keyEntry) return null;
  const unavailableKey =
    entry.transport === 'local' ? onlyLocalKey(localPlace) : 'remote.capabilities.offline';
  return (
    <Button
      size="sm"
      icon="plus"
      aria-label={`${t('common.add')}: ${entry.name}`}
      disabled={busy || isUnavailable || limitHint !== undefined}
      title={limitHint ?? (isUnavailable ? t(unavailableKey) : undefined)}
      onClick={onAdd}
    >
      {t('common.add')}
    </Button>
  );
}

/** On this computer it is listed at once, on, and nothing is known of it until it is connected. */
function isConnecting({
  isServer,
  busy,
  connector,
}: Pick<ConnectorCatalogRowProps, 'isServer' | 'busy' | 'connector'>): boolean {
  if (isServer) return busy;
  return busy && connector?.enabled === true && connector.status === 'unknown';
}

function onlyLocalKey(localPlace: boolean): TextKey {
  return localPlace ? 'remote.capabilities.desktopOnly' : 'remote.capabilities.notOnServer';
}
