import type { ConnectorEntry } from '../../../src/domain/settings/settings-document.ts';
import { useT } from '../../app/use-t.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { OnOffSwitch } from '../parts/on-off-switch.tsx';

interface ConnectorControlsProps {
  readonly connector: ConnectorEntry;
  readonly busy: boolean;
  /** Absent where it is always on. */
  readonly onToggle?: ((on: boolean) => void) | undefined;
  readonly onRemove: () => void;
}

/** What can be done with a connector that the user has. */
export function ConnectorControls(props: ConnectorControlsProps) {
  const { connector, busy, onToggle, onRemove } = props;
  const t = useT();
  const { name, enabled } = connector;
  return (
    <>
      {onToggle && <OnOffSwitch name={name} on={enabled} disabled={busy} onChange={onToggle} />}
      <IconButton
        icon="trash"
        size="sm"
        label={`${t('common.delete')}: ${name}`}
        disabled={busy}
        onClick={onRemove}
      />
    </>
  );
}
