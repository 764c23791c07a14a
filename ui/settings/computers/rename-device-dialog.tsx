import { type FormEvent, useId, useState } from 'react';
import { COMPUTER_NAME_MAX, isValidComputerName } from '../../../src/domain/computers/devices.ts';
import type { RemoteDevice } from '../../../src/domain/computers/remote-control.ts';
import { useApp } from '../../app/app-context.tsx';
import { useAction } from '../../app/use-action.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { Dialog } from '../../kit/overlays/dialog.tsx';
import { TextField } from '../../kit/text-field.tsx';

interface RenameDeviceDialogProps {
  readonly device: Pick<RemoteDevice, 'id' | 'name'>;
  readonly onClose: () => void;
}

/** The account keeps the name: a refused one stays in the field. */
export function RenameDeviceDialog({ device, onClose }: RenameDeviceDialogProps) {
  const t = useT();
  const { peers } = useApp();
  const formId = useId();
  const [name, setName] = useState(device.name);
  const { busy, run } = useAction({ exclusive: true });
  const canSave = isValidComputerName(name) && !busy;
  const save = (event: FormEvent) => {
    event.preventDefault();
    if (!canSave) return;
    void run(
      () => peers.rename(device.id, name.trim()),
      isRenamed => isRenamed && onClose(),
    );
  };
  return (
    <Dialog
      open
      size="sm"
      title={t('peers.rename')}
      description={t('peers.renameHint')}
      onClose={onClose}
      footer={
        <>
          <Button onClick={onClose}>{t('common.cancel')}</Button>
          <Button variant="primary" type="submit" form={formId} busy={busy} disabled={!canSave}>
            {t('common.save')}
          </Button>
        </>
      }
    >
      <form id={formId} onSubmit={save}>
        <TextField
          label={t('peers.computerName')}
          maxLength={COMPUTER_NAME_MAX}
          value={name}
          data-autofocus=""
          onChange={event => setName(event.currentTarget.value)}
        />
      </form>
    </Dialog>
  );
}
