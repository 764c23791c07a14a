/** Boxes outside the stack that stay in reach: lists that belong to an overlay, and notices. */
const BESIDE_OVERLAYS = '[data-overlay-child], [data-over-overlays]';

/**
 * Leaves the top-most overlay alone to screen readers, and makes what lies behind a dialog unreachable
 * altogether. The page behind a menu or popover still takes presses: they close it.
 */
export function coverPageBehind(overlays: readonly { readonly root: HTMLElement }[]): void {
  const roots = overlays.map(({ root }) => root);
  const top = roots.at(-1);
  const dialog = roots.findLastIndex(root => root.ariaModal === 'true');
  for (const part of document.body.children) {
    const holds = (root: HTMLElement) => part.contains(root);
    const isBeside = part.matches(BESIDE_OVERLAYS) && !roots.some(holds);
    // A dialog that fades out has hidden itself.
    if (isBeside || part.matches('.is-closing')) continue;
    part.toggleAttribute('inert', dialog >= 0 && !roots.slice(dialog).some(holds));
    if (top && !holds(top)) part.setAttribute('aria-hidden', 'true');
    else part.removeAttribute('aria-hidden');
  }
}
