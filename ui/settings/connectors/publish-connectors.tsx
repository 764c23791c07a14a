import { useState } from 'react';
import type { ConnectorEntry } from '../../../src/domain/settings/settings-document.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { ConfirmCheckbox } from '../../kit/confirm-checkbox.tsx';
import { SettingsGroup } from '../parts/settings-group.tsx';
import { SettingsListRow } from '../parts/settings-list-row.tsx';
import { ConnectorError } from './connector-error.tsx';
import type { KeyedActions } from './use-keyed-actions.ts';

interface PublishConnectorsProps {
  /** The commands of this computer. */
  readonly connectors: readonly ConnectorEntry[];
  readonly actions: KeyedActions;
  readonly onPublish: (connector: ConnectorEntry) => Promise<void>;
}

/** Gives a server what this computer runs as commands, with their keys. */
export function PublishConnectors({ connectors, actions, onPublish }: PublishConnectorsProps) {
  const t = useT();
  const [isAgreed, setAgreed] = useState(false);
  if (connectors.length === 0) return null;
  return (
    <SettingsGroup title={t('settings.connectors.publishTitle')}>
      <ConfirmCheckbox checked={isAgreed} disabled={actions.anyPending} onChange={setAgreed}>
        {t('settings.connectors.publishConsent')}
      </ConfirmCheckbox>
      <ul className="settings-list" aria-label={t('settings.connectors.publishTitle')}>
        {connectors.map(connector => {
          const { id, name } = connector;
          const error = actions.errorOf(id);
          return (
            <SettingsListRow
              key={id}
              name={name}
              description={t('settings.connectors.hostedCommand')}
              notice={error && <ConnectorError>{error}</ConnectorError>}
              actions={
                <Button
                  size="sm"
                  icon="arrowUp"
                  aria-label={`${t('settings.connectors.publish')}: ${name}`}
                  disabled={!isAgreed}
                  busy={actions.isPending(id)}
                  onClick={() => void actions.run(id, () => onPublish(connector))}
                >
                  {t('settings.connectors.publish')}
                </Button>
              }
            />
          );
        })}
      </ul>
    </SettingsGroup>
  );
}
