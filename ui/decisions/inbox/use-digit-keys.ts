import type { RefObject } from 'react';
import { shortcutKey } from '../../../src/shared/shortcut-key.ts';
import { useWindowKeys } from '../../app/use-window-keys.ts';
import { isEditableTarget } from '../../kit/editable-target.ts';
import { isOverlayOpen } from '../../kit/overlays/overlay-stack.ts';
import type { AnswerGuard } from '../cards/use-answer-guard.ts';

/** The keys 1 to 9 answer the question that is shown with the option of that number. */
export function useDigitKeys(
  region: RefObject<HTMLElement | null>,
  swallow: AnswerGuard['swallow'],
): void {
  useWindowKeys(event => {
    const { repeat, ctrlKey, metaKey, altKey, target } = event;
    const key = shortcutKey(event);
    if (!/^[1-9]$/.test(key) || repeat || ctrlKey || metaKey || altKey) return;
    if (isEditableTarget(target) || isOverlayOpen()) return;
    const option = region.current?.querySelector<HTMLButtonElement>(`[data-option="${key}"]`);
    if (!option || option.disabled || swallow(event)) return;
    event.preventDefault();
    option.click();
  });
}
