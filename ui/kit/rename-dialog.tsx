import { type FormEvent, type KeyboardEvent, useId, useState } from 'react';
import { useOnceGuard } from '../app/once-guard.ts';
import { useT } from '../app/use-t.ts';
import { Button } from './button.tsx';
import { Dialog } from './overlays/dialog.tsx';
import { TextField } from './text-field.tsx';

interface RenameDialogProps {
  readonly initialName: string;
  readonly label?: string;
  readonly maxLength?: number;
  readonly requireName?: boolean;
  /** True accepts the name and closes; after false the user can try another. */
  readonly onRename: (name: string) => boolean;
  readonly onClose: () => void;
}

export function RenameDialog({
  initialName,
  label,
  maxLength,
  requireName = false,
  onRename,
  onClose,
}: RenameDialogProps) {
  const t = useT();
  const formId = useId();
  const once = useOnceGuard();
  const [name, setName] = useState(initialName);
  const canSave = !requireName || name.trim() !== '';

  const close = () => once(onClose);
  const save = (event: FormEvent) => {
    event.preventDefault();
    if (!canSave) return;
    once(() => {
      if (onRename(name)) onClose();
      else once.reset();
    });
  };

  return (
    <Dialog
      open
      size="sm"
      title={t('common.rename')}
      onClose={close}
      footer={
        <>
          <Button onClick={close}>{t('common.cancel')}</Button>
          <Button variant="primary" type="submit" form={formId} disabled={!canSave}>
            {t('common.save')}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={save}>
        <TextField
          label={label}
          aria-label={label ? undefined : t('common.rename')}
          value={name}
          maxLength={maxLength}
          data-autofocus=""
          onChange={event => setName(event.currentTarget.value)}
          onKeyDown={keepComposing}
        />
      </form>
    </Dialog>
  );
}

/** Enter ends a composition first, and saves only when it is pressed again. */
function keepComposing(event: KeyboardEvent): void {
  if (event.key === 'Enter' && event.nativeEvent.isComposing) event.preventDefault();
}
