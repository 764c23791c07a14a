import type { ReactNode } from 'react';
import type { ConnectorEntry } from '../../../src/domain/settings/settings-document.ts';
import { useT } from '../../app/use-t.ts';
import { Badge } from '../../kit/status-marks.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { SettingsListRow } from '../parts/settings-list-row.tsx';
import { ConnectorError } from './connector-error.tsx';

interface InstalledConnectorsProps {
  readonly connectors: readonly ConnectorEntry[];
  readonly errorOf: (id: string) => string | undefined;
  readonly controlsOf: (connector: ConnectorEntry) => ReactNode;
}

/** The user's own servers, which the catalogue doesn't know. */
export function InstalledConnectors({ connectors, errorOf, controlsOf }: InstalledConnectorsProps) {
  const t = useT();
  return (
    <SettingsGroup title={t('settings.connectors.custom')}>
      <ul className="settings-list" aria-label={t('settings.connectors.custom')}>
        {connectors.map(connector => {
          const error = errorOf(connector.id);
          return (
            <SettingsListRow
              key={connector.id}
              name={connector.name}
              mark={
                connector.status === 'error' && (
                  <Badge tone="err">{t('settings.connectors.status.error')}</Badge>
                )
              }
              description={
                connector.hosted === 'command'
                  ? t('settings.connectors.hostedCommand')
                  : connector.url
              }
              notice={error && <ConnectorError>{error}</ConnectorError>}
              actions={controlsOf(connector)}
            />
          );
        })}
      </ul>
    </SettingsGroup>
  );
}
