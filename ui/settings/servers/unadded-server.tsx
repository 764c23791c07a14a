import { serverDisplayName, serverKind } from '../../../src/application/servers/server-names.ts';
import type { AccountServer } from '../../../src/domain/servers/account-servers.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Icon } from '../../kit/icon.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Badge } from '../../kit/status-marks.tsx';

interface UnaddedServerProps {
  readonly server: AccountServer;
  readonly disabled: boolean;
  readonly onAdd: () => void;
  readonly onDelete: () => void;
}

/** A server of the account that isn't on this computer. */
export function UnaddedServer({ server, disabled, onAdd, onDelete }: UnaddedServerProps) {
  const t = useT();
  return (
    <li className="server-card">
      <div className="server-row">
        <Icon name={serverKind(server)} />
        <div className="server-text">
          <p className="server-name">
            <strong>{serverDisplayName(t, server)}</strong>
            <Badge>{t('remote.unified.fromAccount')}</Badge>
          </p>
          <p className="server-hint">{t('remote.unified.found')}</p>
        </div>
        <Button size="sm" disabled={disabled} onClick={onAdd}>
          {t('remote.unified.import')}
        </Button>
        <IconButton
          icon="trash"
          size="sm"
          label={t('remote.account.remove')}
          disabled={disabled}
          onClick={onDelete}
        />
      </div>
    </li>
  );
}
