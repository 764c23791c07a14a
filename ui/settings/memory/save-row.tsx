import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';

interface SaveRowProps {
  readonly saveDisabled: boolean;
  readonly cancelDisabled?: boolean;
  readonly onSave: () => void;
  readonly onCancel: () => void;
}

export function SaveRow({ saveDisabled, cancelDisabled, onSave, onCancel }: SaveRowProps) {
  const t = useT();
  return (
    <div className="memory-actions">
      <Button size="sm" variant="primary" icon="check" disabled={saveDisabled} onClick={onSave}>
        {t('common.save')}
      </Button>
      <Button size="sm" variant="ghost" disabled={cancelDisabled} onClick={onCancel}>
        {t('common.cancel')}
      </Button>
    </div>
  );
}
