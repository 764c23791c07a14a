import { useRef, useState } from 'react';
import { importHintParams } from '../../../src/application/calls/call-texts.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { IconButton } from '../../kit/icon-button.tsx';
import { Menu } from '../../kit/overlays/menu.tsx';

/** What can be done with calls beside recording them. */
export function CallsSectionMenu({ onImport }: { readonly onImport: () => void }) {
  const t = useT();
  const { calls } = useApp();
  const anchor = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState(false);
  const label = t('transcription.sectionMenu');
  const importing = {
    id: 'import',
    label: t('transcription.import.action'),
    icon: 'upload',
    description: t('transcription.import.hint', importHintParams()),
  } as const;
  return (
    <>
      <IconButton
        ref={anchor}
        icon="more"
        label={label}
        aria-haspopup="menu"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      />
      <Menu
        open={open}
        label={label}
        anchor={anchor}
        align="end"
        width={320}
        items={[
          ...(calls.canImport ? [importing] : []),
          { id: 'ask', label: t('transcription.ask'), icon: 'messageSquare' },
        ]}
        onSelect={id => {
          if (id === 'import') onImport();
          else calls.askAboutCalls(t('transcription.askPrompt'));
        }}
        onClose={() => setOpen(false)}
      />
    </>
  );
}
