/** What the keys mean in the message field, and in a list of suggestions over it. */
export interface KeyFacts {
  readonly key: string;
  readonly shiftKey: boolean;
  readonly ctrlKey: boolean;
  readonly altKey: boolean;
  readonly metaKey: boolean;
  /** An input method is composing a sign: the keys are its own. */
  readonly isComposing: boolean;
}

/** To an older prompt, or to a newer one. */
export type HistoryStep = 1 | -1;

export type ComposerKeyAction =
  | { readonly kind: 'endDictation' }
  | { readonly kind: 'history'; readonly step: HistoryStep }
  | { readonly kind: 'send'; readonly now: boolean }
  | { readonly kind: 'togglePlan' };

export interface PopupList {
  readonly count: number;
  readonly active: number;
  move(index: number): void;
  pick(index: number): void;
  dismiss(): void;
}

export function composerKeyAction(facts: KeyFacts, dictating = false): ComposerKeyAction | null {
  const { key, shiftKey, ctrlKey, altKey, metaKey, isComposing } = facts;
  const modified = ctrlKey || altKey || metaKey;
  if (key === 'Tab') return shiftKey && !modified ? { kind: 'togglePlan' } : null;
  if (shiftKey || isComposing) return null;
  if (key === 'Enter' && dictating) return { kind: 'endDictation' };
  if (key === 'Enter') return { kind: 'send', now: ctrlKey || metaKey };
  if (modified) return null;
  if (key === 'ArrowUp') return { kind: 'history', step: 1 };
  return key === 'ArrowDown' ? { kind: 'history', step: -1 } : null;
}

/** Answers whether the list has taken the key. */
export function popupListKeys(facts: KeyFacts, list: PopupList | null): boolean {
  const { key, shiftKey, isComposing } = facts;
  if (!list || isComposing) return false;
  if (key === 'Escape') {
    list.dismiss();
    return true;
  }
  const { count } = list;
  if (count === 0) return false;
  const active = Math.min(list.active, count - 1);
  if (key === 'ArrowDown') list.move((active + 1) % count);
  else if (key === 'ArrowUp') list.move((active + count - 1) % count);
  else if ((key === 'Enter' || key === 'Tab') && !shiftKey) list.pick(active);
  else return false;
  return true;
}
