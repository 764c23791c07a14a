import { type ReactNode, useRef, useState } from 'react';
import { applicableItems, splitDone } from '../../src/application/bulk/bulk-selection.ts';
import { useT } from '../app/use-t.ts';
import type { IconName } from '../kit/icon-paths.ts';
import { BulkBar } from './bulk-bar.tsx';
import { type BulkToast, BulkUndoToast } from './bulk-undo-toast.tsx';
import type { Selection } from './use-selection.ts';
import { useSelectionKeys } from './use-selection-keys.ts';
import './bulk-feedback.css';

export interface BulkAction<Item> {
  readonly id: string;
  readonly label: string;
  readonly icon: IconName;
  readonly danger?: boolean;
  readonly disabled?: boolean;
  /** Every row when absent. */
  readonly can?: (item: Item) => boolean;
  /** Null runs the action at once; otherwise the question is drawn until it is answered. */
  readonly ask?: (items: readonly Item[]) => BulkQuestion<Item> | null;
  /** Answers the rows that it could do. */
  readonly run: (items: readonly Item[]) => Promise<readonly Item[]>;
  readonly doneText: (count: number) => string;
  readonly undo?: (items: readonly Item[]) => void;
}

type BulkQuestion<Item> = (confirm: BulkConfirm<Item>) => ReactNode;

export interface BulkConfirm<Item> {
  /** The same rows can be given to another action instead. */
  go(other?: BulkAction<Item>): void;
  cancel(): void;
}

interface BulkActionsOptions<Item> {
  readonly selection: Selection;
  /** The selected rows as the list shows them. */
  readonly picked: readonly Item[];
  readonly idOf: (item: Item) => string;
  readonly actions: readonly BulkAction<Item>[];
}

interface Pending<Item> {
  readonly items: readonly Item[];
  readonly question: BulkQuestion<Item>;
  readonly action: BulkAction<Item>;
}

/** Runs actions over the selected rows; those that weren't done stay selected. */
export function useBulkActions<Item>({
  selection,
  picked,
  idOf,
  actions,
}: BulkActionsOptions<Item>): { readonly element: ReactNode } {
  const t = useT();
  const [busy, setBusy] = useState(false);
  const [toast, setToast] = useState<BulkToast | null>(null);
  const [pending, setPending] = useState<Pending<Item> | null>(null);
  // Known at once, before the next drawing.
  const running = useRef(false);

  const run = async (action: BulkAction<Item>, items: readonly Item[]) => {
    if (running.current) return;
    running.current = true;
    setBusy(true);
    selection.clear();
    const result = await resultOf(action, items);
    running.current = false;
    setBusy(false);
    const { done, failed } = splitDone(items, result, idOf);
    const left = splitDone(picked, done, idOf).failed;
    if (left.length > 0) selection.set(left.map(idOf), true);
    const skipped = left.length - failed.length;
    const sentences = [
      action.doneText(done.length),
      failed.length > 0 && t('bulk.leftSelected', { count: failed.length }),
      skipped > 0 && t('bulk.skippedSelected', { count: skipped }),
    ];
    const { undo } = action;
    setToast({
      id: Date.now(),
      text: sentences.filter(Boolean).join(' '),
      undo: undo && done.length > 0 ? () => undo(done) : undefined,
    });
  };

  const start = (action: BulkAction<Item>) => {
    const items = applicableItems(action, picked);
    if (items.length === 0 || running.current) return;
    const question = action.ask?.(items);
    if (question) setPending({ items, question, action });
    else run(action, items);
  };

  const removal = actions.find(({ id, disabled }) => id === 'delete' && !disabled);
  useSelectionKeys(selection, removal && (() => start(removal)));

  const element = (
    <>
      {(selection.selecting || toast) && (
        <div className="bulk-feedback">
          <BulkUndoToast toast={toast} onClose={() => setToast(null)} />
          {selection.selecting && (
            <BulkBar
              count={selection.ids.length}
              total={selection.total}
              busy={busy}
              onSelectAll={selection.selectAll}
              onClose={selection.clear}
              actions={actions.map(action => ({
                ...action,
                disabled: action.disabled || applicableItems(action, picked).length === 0,
                onClick: () => start(action),
              }))}
            />
          )}
        </div>
      )}
      {pending?.question({
        go(other = pending.action) {
          setPending(null);
          run(other, pending.items);
        },
        cancel: () => setPending(null),
      })}
    </>
  );
  return { element };
}

/** An action that failed has done nothing, however it says so. */
async function resultOf<Item>(
  action: BulkAction<Item>,
  items: readonly Item[],
): Promise<readonly Item[]> {
  try {
    return await action.run(items);
  } catch (error) {
    console.warn(`bulk action ${action.id} failed:`, error);
    return [];
  }
}
