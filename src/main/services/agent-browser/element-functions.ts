/** What runs on one element inside of a page. Each function stands alone: the page has no other. */

/** Brings the element into view; its middle and its size there. Null when it has left the page. */
export function elementBox(this: Element): readonly number[] | null {
  if (!this.isConnected) return null;
  this.scrollIntoView({ block: 'center', inline: 'center', behavior: 'instant' });
  const { left, top, width, height } = this.getBoundingClientRect();
  return [left + width / 2, top + height / 2, width, height];
}

/** As if the user had chosen it from the open list. */
export function pickOption(this: Element): 'ok' | 'disabled' | 'not-listed' {
  const list = this instanceof HTMLOptionElement ? this.closest('select') : null;
  if (!(this instanceof HTMLOptionElement) || !list || list.getClientRects().length === 0) {
    return 'not-listed';
  }
  if (list.matches(':disabled') || this.matches(':disabled')) return 'disabled';
  list.focus();
  if (this.selected && !list.multiple) return 'ok';
  this.selected = !list.multiple || !this.selected;
  list.dispatchEvent(new Event('input', { bubbles: true, composed: true }));
  list.dispatchEvent(new Event('change', { bubbles: true }));
  return 'ok';
}

/** Selects all that the field holds, so that what is typed takes its place. */
export function focusField(this: Element): 'ok' | 'sensitive' | 'not-editable' {
  const isInput = this instanceof HTMLInputElement;
  if (isInput && (this.type === 'password' || this.type === 'file')) return 'sensitive';
  const isField = isInput || this instanceof HTMLTextAreaElement;
  if (!isField && !(this instanceof HTMLElement && this.isContentEditable)) return 'not-editable';
  this.focus();
  if (isField) this.select();
  else getSelection()?.selectAllChildren(this);
  return 'ok';
}
