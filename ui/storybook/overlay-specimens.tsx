import { type ReactNode, useRef, useState } from 'react';
import { Button } from '../kit/button.tsx';
import { Kbd } from '../kit/kbd.tsx';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';
import { Menu } from '../kit/overlays/menu.tsx';
import { Popover } from '../kit/overlays/popover.tsx';
import { RenameDialog } from '../kit/rename-dialog.tsx';
import { Switch } from '../kit/switch.tsx';
import { NestedOverlays } from './nested-overlays.tsx';
import type { SampleTexts } from './sample-texts.ts';
import { Section, Specimen } from './specimen.tsx';

type Overlay = 'menu' | 'popover' | 'confirm' | 'rename';

export function OverlaySpecimens({ texts }: { readonly texts: SampleTexts }) {
  const [shown, show] = useState<Overlay | null>(null);
  const menuAnchor = useRef<HTMLButtonElement>(null);
  const popoverAnchor = useRef<HTMLButtonElement>(null);
  const close = () => show(null);
  return (
    <Section title={texts.overlays}>
      <Specimen name="Menu, Popover">
        <Button ref={menuAnchor} iconRight="chevronDown" onClick={() => show('menu')}>
          {texts.actions}
        </Button>
        <Button ref={popoverAnchor} icon="settings" onClick={() => show('popover')}>
          {texts.settings}
        </Button>
      </Specimen>
      <Specimen name="Dialog">
        <Button icon="trash" onClick={() => show('confirm')}>
          {texts.remove}
        </Button>
        <Button icon="pencil" onClick={() => show('rename')}>
          {texts.rename}
        </Button>
      </Specimen>
      <Specimen name="useOverlay">
        <NestedOverlays texts={texts} />
      </Specimen>
      <Menu
        open={shown === 'menu'}
        onClose={close}
        anchor={menuAnchor}
        label={texts.actions}
        onSelect={() => {}}
        items={menuItems(texts)}
      />
      <Popover
        open={shown === 'popover'}
        onClose={close}
        anchor={popoverAnchor}
        label={texts.settings}
        width={320}
      >
        <Switch label={texts.notify} description={texts.notifyHint} checked onChange={close} />
      </Popover>
      <ConfirmDialog
        open={shown === 'confirm'}
        title={texts.remove}
        confirmLabel={texts.remove}
        confirmIcon="trash"
        onConfirm={close}
        onCancel={close}
      >
        {texts.removeQuestion}
      </ConfirmDialog>
      {shown === 'rename' && (
        <RenameDialog
          label={texts.name}
          initialName={texts.nameValue}
          requireName
          onRename={() => true}
          onClose={close}
        />
      )}
    </Section>
  );
}

function menuItems(texts: SampleTexts) {
  const key = (name: string): ReactNode => <Kbd>{name}</Kbd>;
  return [
    { id: 'rename', label: texts.rename, icon: 'pencil', hint: key('F2') },
    { id: 'duplicate', label: texts.duplicate, icon: 'copy' },
    { id: 'share', label: texts.share, icon: 'folderOpen', disabled: true },
    { id: 'remove', label: texts.remove, icon: 'trash', danger: true, separatorBefore: true },
  ] as const;
}
