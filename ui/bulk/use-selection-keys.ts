import { shortcutKey } from '../../src/shared/shortcut-key.ts';
import { useWindowKeys } from '../app/use-window-keys.ts';
import { isEditableTarget } from '../kit/editable-target.ts';
import type { Selection } from './use-selection.ts';

const OVERLAYS = 'dialog, [role="dialog"], [role="alertdialog"], [role="menu"]';

/** While rows are selected: Escape ends it, Ctrl+A takes them all, Delete starts their removal. */
export function useSelectionKeys(
  selection: Selection,
  startDelete: (() => void) | undefined,
): void {
  useWindowKeys(event => {
    if (!selection.selecting || event.defaultPrevented || belongsElsewhere(event.target)) return;
    const action = actionOf(event, selection, startDelete);
    if (!action) return;
    event.preventDefault();
    action();
  });
}

function actionOf(
  event: KeyboardEvent,
  selection: Selection,
  startDelete: (() => void) | undefined,
): (() => void) | undefined {
  const key = shortcutKey(event);
  if (key === 'Escape') return selection.clear;
  if ((event.ctrlKey || event.metaKey) && key === 'a') return selection.selectAll;
  const removes = key === 'Delete' || key === 'Backspace';
  return removes && selection.ids.length > 0 ? startDelete : undefined;
}

function belongsElsewhere(target: EventTarget | null): boolean {
  return (
    isEditableTarget(target) || (target instanceof Element && target.closest(OVERLAYS) !== null)
  );
}
