/** Tells of links that would open a window, in place of opening it. */
export function catchNewWindows(report: (url: string) => void): void {
  const follow = (event: MouseEvent) => {
    const link = event.composedPath().find(target => target instanceof HTMLAnchorElement);
    if (!link?.href || event.defaultPrevented || !opensWindow(link, event)) return;
    event.preventDefault();
    report(link.href);
  };
  // After the page's own listeners, which may have better plans for the link.
  addEventListener('click', follow);
  addEventListener('auxclick', follow);
}

function opensWindow(link: HTMLAnchorElement, event: MouseEvent): boolean {
  if (link.hasAttribute('download') || event.button > 1) return false;
  const { button, ctrlKey, metaKey, shiftKey } = event;
  return (
    button === 1 || ctrlKey || metaKey || shiftKey || !/^(_self|_parent|_top)?$/i.test(link.target)
  );
}
