import { useT } from '../app/use-t.ts';
import { Button } from '../kit/button.tsx';
import { classNames } from '../kit/class-names.ts';
import { IconButton } from '../kit/icon-button.tsx';
import type { IconName } from '../kit/icon-paths.ts';

interface BulkBarAction {
  readonly id: string;
  readonly label: string;
  readonly icon: IconName;
  readonly danger?: boolean | undefined;
  readonly disabled?: boolean | undefined;
  readonly onClick: () => void;
}

interface BulkBarProps {
  readonly count: number;
  readonly total: number;
  readonly actions: readonly BulkBarAction[];
  readonly onSelectAll: () => void;
  readonly onClose: () => void;
  readonly busy: boolean;
}

/** What can be done with the selected rows. */
export function BulkBar({ count, total, actions, onSelectAll, onClose, busy }: BulkBarProps) {
  const t = useT();
  return (
    <div className="bulk-bar" role="toolbar" aria-label={t('bulk.actions')}>
      <span className="bulk-count" aria-live="polite">
        {t('bulk.selected', { count })}
      </span>
      {count < total && (
        <Button variant="text" size="sm" onClick={onSelectAll}>
          {t('bulk.selectAll', { count: total })}
        </Button>
      )}
      <span className="bulk-divider" aria-hidden="true" />
      {actions.map(({ id, label, icon, danger = false, disabled = false, onClick }) => (
        <Button
          key={id}
          variant="ghost"
          size="sm"
          icon={icon}
          aria-label={label}
          title={label}
          className={classNames(danger && 'bulk-danger')}
          disabled={disabled || busy || count === 0}
          onClick={onClick}
        >
          {label}
        </Button>
      ))}
      <span className="bulk-divider" aria-hidden="true" />
      <IconButton icon="x" size="sm" label={t('bulk.clear')} onClick={onClose} />
    </div>
  );
}
