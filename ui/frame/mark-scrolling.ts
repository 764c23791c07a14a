const SHOWN_MS = 2000;

/** Gives whatever scrolls the attribute by which its scroll bar is drawn, for a moment. */
export function markScrolling(page = document, delay = SHOWN_MS): () => void {
  const timers = new WeakMap<Element, ReturnType<typeof setTimeout>>();
  const mark = ({ target }: Event) => {
    const element = target === page ? page.documentElement : target;
    if (!(element instanceof Element)) return;
    element.toggleAttribute('data-scrolling', true);
    clearTimeout(timers.get(element));
    const unmark = () => element.removeAttribute('data-scrolling');
    timers.set(element, setTimeout(unmark, delay));
  };
  // Scrolling doesn't bubble.
  page.addEventListener('scroll', mark, { capture: true, passive: true });
  return () => page.removeEventListener('scroll', mark, { capture: true });
}
