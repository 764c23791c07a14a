import type { CopiedContent } from './guest-messages.ts';

/** Puts it on the browser's clipboard. Some pages get this as a text, so it holds all that it needs. */
export function copyContent({ text, html }: CopiedContent): void {
  const focused = document.activeElement;
  const field = document.createElement('textarea');
  // Nothing would be copied without a selection.
  field.value = '-';
  document.body.append(field);
  field.select();
  const copy = (event: ClipboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    event.clipboardData?.setData('text/plain', text);
    if (html) event.clipboardData?.setData('text/html', html);
  };
  addEventListener('copy', copy, { once: true, capture: true });
  document.execCommand('copy');
  field.remove();
  if (focused instanceof HTMLElement) focused.focus({ preventScroll: true });
}
