const FIELDS = 'input, textarea, select';

/** True where a key press writes text, so that a shortcut has to stand aside. */
export function isEditableTarget(target: EventTarget | null): boolean {
  if (typeof HTMLElement === 'undefined' || !(target instanceof HTMLElement)) return false;
  return target.matches(FIELDS) || target.isContentEditable;
}
