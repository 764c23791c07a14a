/** What can be done with the selected tasks together. */
import { scheduleCanFire } from '../../src/application/schedules/schedule-texts.ts';
import { pluralForm } from '../../src/application/texts/language-forms.ts';
import type { ScheduledTask } from '../../src/domain/schedules/scheduled-tasks.ts';
import { useApp } from '../app/app-context.tsx';
import { useT } from '../app/use-t.ts';
import { BulkNames } from '../bulk/bulk-confirmation.tsx';
import { type BulkAction, useBulkActions } from '../bulk/use-bulk-actions.tsx';
import type { Selection } from '../bulk/use-selection.ts';
import { ConfirmDialog } from '../kit/overlays/confirm-dialog.tsx';

type Action = BulkAction<ScheduledTask>;

export function useScheduledBulkActions(
  selection: Selection,
  tasks: readonly ScheduledTask[],
  now: number,
) {
  const t = useT();
  const { scheduled } = useApp();
  const tasksText = (count: number) =>
    t(`scheduled.bulk.count.${pluralForm(t.language, count)}`, { count });

  /** Those that are as they should be afterwards: what failed has told why already. */
  const changeAll = async (
    items: readonly ScheduledTask[],
    change: (id: string) => Promise<void>,
    isDone: (now: ScheduledTask | undefined) => boolean,
  ) => {
    await Promise.all(items.map(({ id }) => change(id)));
    return items.filter(({ id }) => isDone(scheduled.byId(id)));
  };

  const switching = (enabled: boolean): Pick<Action, 'can' | 'run' | 'undo'> => ({
    can: task => task.enabled !== enabled && scheduleCanFire(task, now),
    run: items =>
      changeAll(
        items,
        id => scheduled.toggleScheduledTask(id, enabled),
        task => task?.enabled === enabled,
      ),
    undo(items) {
      const left = items.filter(({ id }) => scheduled.byId(id));
      for (const { id } of left) void scheduled.toggleScheduledTask(id, !enabled);
    },
  });

  const actions: readonly Action[] = [
    {
      ...switching(true),
      id: 'enable',
      label: t('scheduled.bulk.enable'),
      icon: 'play',
      doneText: count => t('scheduled.bulk.enabled', { tasks: tasksText(count) }),
    },
    {
      ...switching(false),
      id: 'disable',
      label: t('scheduled.bulk.disable'),
      icon: 'pause',
      doneText: count => t('scheduled.bulk.disabled', { tasks: tasksText(count) }),
    },
    {
      id: 'delete',
      label: t('bulk.delete'),
      icon: 'trash',
      danger: true,
      ask: items => confirm => (
        <ConfirmDialog
          open
          title={t('scheduled.bulk.deleteTitle', { tasks: tasksText(items.length) })}
          confirmLabel={t('scheduled.bulk.deleteConfirm', { tasks: tasksText(items.length) })}
          confirmIcon="trash"
          onConfirm={() => confirm.go()}
          onCancel={confirm.cancel}
        >
          <p>{t('scheduled.bulk.deleteText')}</p>
          <BulkNames names={items.map(({ name }) => name)} />
        </ConfirmDialog>
      ),
      run: items =>
        changeAll(
          items,
          id => scheduled.removeScheduledTask(id),
          task => !task,
        ),
      doneText: count => t('scheduled.bulk.deleted', { tasks: tasksText(count) }),
    },
  ];

  return useBulkActions({
    selection,
    picked: tasks.filter(({ id }) => selection.has(id)),
    idOf: ({ id }) => id,
    actions,
  });
}
