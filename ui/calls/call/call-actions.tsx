import { useRef, useState } from 'react';
import { CALL_EXPORT_FORMATS } from '../../../src/domain/calls/call-exports.ts';
import type { CallRecord } from '../../../src/domain/calls/call-record.ts';
import { useT } from '../../app/use-t.ts';
import { Button } from '../../kit/button.tsx';
import { IconButton } from '../../kit/icon-button.tsx';
import { Menu } from '../../kit/overlays/menu.tsx';
import { useRemoveCallDialog } from '../list/use-remove-call-dialog.tsx';
import type { CallAction } from './use-call-action.ts';

interface CallActionsProps {
  readonly call: CallRecord;
  readonly action: CallAction;
}

/** What can be done with the open call. */
export function CallActions({ call, action }: CallActionsProps) {
  const t = useT();
  const anchor = useRef<HTMLButtonElement>(null);
  const [open, setOpen] = useState<'more' | 'export' | null>(null);
  const removal = useRemoveCallDialog();
  const isReady = call.status === 'ready';
  const more = {
    export: () => setOpen('export'),
    download: action.download,
    remove: () => removal.ask(call),
  };
  return (
    <>
      <Button
        icon="messageSquare"
        busy={action.discussing}
        disabled={!isReady || action.busy}
        onClick={action.discuss}
      >
        {t('transcription.discuss')}
      </Button>
      <IconButton
        ref={anchor}
        icon="more"
        label={t('transcription.more')}
        aria-haspopup="menu"
        aria-expanded={open !== null}
        onClick={() => setOpen(open ? null : 'more')}
      />
      <Menu
        open={open === 'more'}
        label={t('transcription.more')}
        anchor={anchor}
        align="end"
        items={[
          {
            id: 'export',
            label: t('transcription.export'),
            icon: 'file',
            disabled: !isReady || action.busy,
          },
          {
            id: 'download',
            label: t('transcription.download'),
            icon: 'download',
            disabled: !isReady || call.audio === 'expired',
          },
          {
            id: 'remove',
            label: t('transcription.remove'),
            icon: 'trash',
            danger: true,
            separatorBefore: true,
            disabled: action.busy,
          },
        ]}
        onSelect={id => more[id as keyof typeof more]()}
        onClose={() => setOpen(shown => (shown === 'more' ? null : shown))}
      />
      <Menu
        open={open === 'export'}
        label={t('transcription.export.menu')}
        anchor={anchor}
        align="end"
        items={CALL_EXPORT_FORMATS.map(format => ({
          id: format,
          label: t(`transcription.export.${format}`),
          icon: format === 'srt' || format === 'vtt' ? 'type' : 'file',
          hint: `.${format}`,
        }))}
        onSelect={id => {
          const format = CALL_EXPORT_FORMATS.find(known => known === id);
          if (format) action.exportAs(format);
        }}
        onClose={() => setOpen(null)}
      />
      {removal.dialog}
    </>
  );
}
