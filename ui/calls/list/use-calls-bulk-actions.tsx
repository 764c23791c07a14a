/** What can be done with the selected calls together. */
import { callsText, callTitle } from '../../../src/application/calls/call-texts.ts';
import type { CallSummary } from '../../../src/domain/calls/call-summary.ts';
import { useApp } from '../../app/app-context.tsx';
import { useT } from '../../app/use-t.ts';
import { BulkNames, BulkWarning } from '../../bulk/bulk-confirmation.tsx';
import { type BulkAction, useBulkActions } from '../../bulk/use-bulk-actions.tsx';
import type { Selection } from '../../bulk/use-selection.ts';
import { ConfirmDialog } from '../../kit/overlays/confirm-dialog.tsx';

type Calls = readonly CallSummary[];

export function useCallsBulkActions(selection: Selection, calls: Calls) {
  const t = useT();
  const { transcription } = useApp();
  const changeAll = async (items: Calls, change: (id: string) => Promise<boolean>) => {
    const done = await Promise.all(items.map(({ id }) => change(id)));
    return items.filter((_, index) => done[index]);
  };
  const actions: readonly BulkAction<CallSummary>[] = [
    {
      id: 'archive',
      label: t('bulk.archive'),
      icon: 'box',
      run: items => changeAll(items, id => transcription.archiveCall(id, true)),
      doneText: count => t('transcription.bulk.archived', { calls: callsText(t, count) }),
      undo: items => void changeAll(items, id => transcription.archiveCall(id, false)),
    },
    {
      id: 'delete',
      label: t('bulk.delete'),
      icon: 'trash',
      danger: true,
      ask: items => confirm => (
        <ConfirmDialog
          open
          title={t('transcription.bulk.deleteTitle', { calls: callsText(t, items.length) })}
          confirmLabel={t('transcription.bulk.deleteConfirm', {
            calls: callsText(t, items.length),
          })}
          confirmIcon="trash"
          onConfirm={() => confirm.go()}
          onCancel={confirm.cancel}
        >
          <p>{t('transcription.bulk.deleteText')}</p>
          <BulkNames names={items.map(call => callTitle(t, call))} />
          <BusyWarning calls={items} />
        </ConfirmDialog>
      ),
      run: items => changeAll(items, id => transcription.removeCall(id)),
      doneText: count => t('transcription.bulk.deleted', { calls: callsText(t, count) }),
    },
  ];
  const picked = calls.filter(({ id }) => selection.has(id));
  return useBulkActions({ selection, picked, idOf: ({ id }) => id, actions });
}

function BusyWarning({ calls }: { readonly calls: Calls }) {
  const t = useT();
  const busy = calls.filter(({ status }) => status === 'queued' || status === 'transcribing');
  if (busy.length === 0) return null;
  return (
    <BulkWarning>{t('transcription.bulk.busy', { calls: callsText(t, busy.length) })}</BulkWarning>
  );
}
