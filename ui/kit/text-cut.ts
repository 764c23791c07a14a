/** Finds out which lines are cut, for many at once: only those on screen, and all reads before all writes. */

interface Observers {
  readonly visibility: IntersectionObserver;
  readonly size: ResizeObserver;
}

let shared: Observers | undefined;

export function isCut(line: Element): boolean {
  return line.scrollWidth > line.clientWidth + 1;
}

export function canWatchTextCut(): boolean {
  return typeof ResizeObserver !== 'undefined' && typeof IntersectionObserver !== 'undefined';
}

/** Keeps the class "is-cut" of the line right until the returned function is called. */
export function watchTextCut(line: Element): () => void {
  shared ??= createObservers();
  const { visibility, size } = shared;
  visibility.observe(line);
  return () => {
    visibility.unobserve(line);
    size.unobserve(line);
  };
}

function createObservers(): Observers {
  const size = new ResizeObserver(changes => {
    const lines = changes.map(({ target }) => ({ target, cut: isCut(target) }));
    for (const { target, cut } of lines) target.classList.toggle('is-cut', cut);
  });
  const visibility = new IntersectionObserver(changes => {
    for (const { target, isIntersecting } of changes) {
      if (isIntersecting) size.observe(target);
      else size.unobserve(target);
    }
  });
  return { visibility, size };
}
