import { useRef, useState } from 'react';
import { Button } from '../kit/button.tsx';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';
import { Dialog } from '../kit/overlays/dialog.tsx';
import { Menu } from '../kit/overlays/menu.tsx';
import { TextField } from '../kit/text-field.tsx';
import type { SampleTexts } from './sample-texts.ts';

type Level = 'none' | 'dialog' | 'menu' | 'question';

/** A dialog with a menu with a question: each gives way to the one below it. */
export function NestedOverlays({ texts }: { readonly texts: SampleTexts }) {
  const [level, setLevel] = useState<Level>('none');
  const [busy, setBusy] = useState(false);
  const more = useRef<HTMLButtonElement>(null);
  const backToDialog = () => setLevel(last => (last === 'menu' ? 'dialog' : last));
  const answered = () => {
    setBusy(false);
    setLevel('dialog');
  };
  return (
    <>
      <Button icon="layers" onClick={() => setLevel('dialog')}>
        {texts.open}
      </Button>
      <Dialog
        open={level !== 'none'}
        onClose={() => setLevel('none')}
        size="lg"
        title={texts.longLine}
        description={texts.carefulHint}
        footer={
          <>
            <Button ref={more} iconRight="chevronDown" onClick={() => setLevel('menu')}>
              {texts.actions}
            </Button>
            <Button variant="primary" onClick={() => setLevel('none')}>
              {texts.save}
            </Button>
          </>
        }
      >
        <TextField label={texts.name} hint={texts.nameHint} defaultValue={texts.nameValue} />
      </Dialog>
      <Menu
        open={level === 'menu'}
        onClose={backToDialog}
        anchor={more}
        label={texts.actions}
        align="end"
        items={[
          { id: 'careful', label: texts.careful, icon: 'shield', description: texts.carefulHint },
          { id: 'free', label: texts.free, icon: 'zap', description: texts.freeHint },
          { id: 'remove', label: texts.remove, danger: true, separatorBefore: true },
        ]}
        onSelect={id => setLevel(id === 'remove' ? 'question' : 'dialog')}
      />
      <ConfirmDialog
        open={level === 'question'}
        busy={busy}
        title={texts.remove}
        confirmLabel={texts.remove}
        onConfirm={() => {
          setBusy(true);
          setTimeout(answered, 1500);
        }}
        onCancel={answered}
      >
        {texts.removeQuestion}
      </ConfirmDialog>
    </>
  );
}
