/** Knows which rows of a long list are near the screen, and keeps a list that is read at its end there. */

const BAND_PX = 1000;
const PINNED_PX = 48;

type SetVisible = (visible: boolean) => void;

/** An element that scrolls, or null for the page itself. */
export type ScrollRoot = Element | null;

interface RootState {
  readonly scroller: Element;
  pinned: boolean;
  top: number;
  readonly update: () => void;
}

interface ProtectedRow {
  readonly isHeld: () => boolean;
  readonly change: () => void;
}

interface Registration {
  /** Absent: the nearest element around the list that scrolls. */
  readonly root?: ScrollRoot | undefined;
  /** The row shows text even while it is a placeholder: it doesn't change under a selection. */
  readonly selectable?: boolean;
  /** Nothing of the row was ever drawn: there is nothing to keep for whoever selects across it. */
  readonly blank?: boolean;
}

export class WindowedViewport {
  #autoRoot: ScrollRoot | undefined;
  readonly #observers = new Map<ScrollRoot, IntersectionObserver>();
  readonly #roots = new Map<ScrollRoot, RootState>();
  readonly #owners = new Map<Element, ScrollRoot>();
  readonly #listeners = new Map<Element, SetVisible>();
  readonly #protectedRows = new Map<Element, ProtectedRow>();
  #unseen: Element[] = [];
  #frame = 0;
  readonly #band: number;

  constructor(band = BAND_PX) {
    this.#band = band;
  }

  register(
    row: Element,
    setVisible: SetVisible,
    { root, selectable = false, blank = false }: Registration = {},
  ): () => void {
    if (this.#listeners.size === 0) this.#listenToDocument();
    const owner = root === undefined ? this.#findRoot(row) : root;
    const isHeld = () => !blank && isRowHeld(row, selectable);
    this.#owners.set(row, owner);
    this.#listeners.set(row, visible => {
      this.#protectedRows.delete(row);
      if ((!visible || selectable) && isHeld()) {
        this.#protectedRows.set(row, { isHeld, change: () => setVisible(visible) });
        if (!visible && !selectable) setVisible(true);
      } else {
        setVisible(visible);
      }
    });
    this.#observerOf(owner).observe(row);
    this.#unseen.push(row);
    return () => this.#unregister(row);
  }

  /**
   * Draws new rows on the screen before they are painted. The observer answers a frame later: until then
   * a text would be blank, and what an agent has just written would flash.
   */
  showNewRows(): void {
    const rows = this.#unseen;
    this.#unseen = [];
    const [first] = rows;
    const root = first && this.#owners.get(first);
    if (!first || root === undefined || first.getClientRects().length === 0) return;
    const { top, bottom } = root?.getBoundingClientRect() ?? { top: 0, bottom: innerHeight };
    const from = firstIndex(rows, row => row.getBoundingClientRect().bottom >= top);
    for (const row of rows.slice(from)) {
      if (row.getBoundingClientRect().top > bottom) return;
      this.#listeners.get(row)?.(true);
    }
  }

  /** Called when the height of a row may have changed. */
  measured(row: Element): void {
    if (this.#autoRoot === null) this.#findLateRoot(row);
    const owner = this.#owners.get(row);
    const state = owner === undefined ? undefined : this.#roots.get(owner);
    if (!state?.pinned || state.scroller.scrollTop < state.top - 1) return;
    state.scroller.scrollTop = state.scroller.scrollHeight;
  }

  stop(): void {
    for (const observer of this.#observers.values()) observer.disconnect();
    for (const [root, { update }] of this.#roots) {
      (root ?? document).removeEventListener('scroll', update);
    }
    this.#observers.clear();
    this.#roots.clear();
    this.#autoRoot = undefined;
    document.removeEventListener('selectionchange', this.#release);
    document.removeEventListener('focusout', this.#release);
    cancelAnimationFrame(this.#frame);
    this.#frame = 0;
  }

  #unregister(row: Element): void {
    const owner = this.#owners.get(row);
    if (owner !== undefined) this.#observers.get(owner)?.unobserve(row);
    this.#listeners.delete(row);
    this.#protectedRows.delete(row);
    this.#owners.delete(row);
    if (this.#listeners.size === 0) this.stop();
  }

  #findRoot(row: Element): ScrollRoot {
    if (this.#autoRoot === undefined) this.#autoRoot = scrollParentOf(row) ?? null;
    return this.#autoRoot;
  }

  /** What is around a short list scrolls only once the list has grown. */
  #findLateRoot(row: Element): void {
    const root = scrollParentOf(row);
    if (!root) return;
    this.#autoRoot = root;
    this.#observers.get(null)?.disconnect();
    for (const registered of this.#owners.keys()) {
      this.#owners.set(registered, root);
      this.#observerOf(root).observe(registered);
    }
  }

  #observerOf(root: ScrollRoot): IntersectionObserver {
    const existing = this.#observers.get(root);
    if (existing) return existing;
    const state = watchScrolling(root);
    let isNew = true;
    const observer = new IntersectionObserver(
      entries => {
        // Before rows have their real heights, a list may seem to end on the screen.
        if (isNew) state.update();
        isNew = false;
        for (const entry of entries) this.#listeners.get(entry.target)?.(entry.isIntersecting);
      },
      { root, rootMargin: `${this.#band}px 0px` },
    );
    this.#roots.set(root, state);
    this.#observers.set(root, observer);
    return observer;
  }

  #listenToDocument(): void {
    document.addEventListener('selectionchange', this.#release);
    document.addEventListener('focusout', this.#release);
  }

  readonly #release = (): void => {
    if (this.#frame !== 0) return;
    this.#frame = requestAnimationFrame(() => {
      this.#frame = 0;
      for (const [row, { isHeld, change }] of [...this.#protectedRows]) {
        if (isHeld()) continue;
        this.#protectedRows.delete(row);
        change();
      }
    });
  };
}

function scrollParentOf(element: Element): Element | undefined {
  for (let parent = element.parentElement; parent; parent = parent.parentElement) {
    const { overflowY, maxHeight } = getComputedStyle(parent);
    if (overflowY !== 'auto' && overflowY !== 'scroll') continue;
    if (parent.scrollHeight > parent.clientHeight + 1 || maxHeight !== 'none') return parent;
  }
  return undefined;
}

/**
 * The user works in the row: it holds the focus, or a part of what is selected. A mere click counts as well,
 * because Shift and another click select from there; only text that is there in any case needs no such care.
 */
function isRowHeld(row: Element, selectable: boolean): boolean {
  if (row.contains(document.activeElement)) return true;
  const selection = getSelection();
  if (!selection || selection.rangeCount === 0 || (selectable && selection.isCollapsed))
    return false;
  return selection.containsNode(row, true);
}

function watchScrolling(root: ScrollRoot): RootState {
  const scroller = root ?? document.scrollingElement ?? document.documentElement;
  const update = () => {
    const { scrollHeight, scrollTop, clientHeight } = scroller;
    const toEnd = scrollHeight - scrollTop - clientHeight;
    // Whoever scrolls up, however slowly, is leaving the end.
    state.pinned = toEnd <= 1 || (toEnd < PINNED_PX && scrollTop >= state.top);
    state.top = scrollTop;
  };
  const state: RootState = { scroller, pinned: false, top: scroller.scrollTop, update };
  (root ?? document).addEventListener('scroll', update, { passive: true });
  return state;
}

/** The rows stand in order, so halving finds the first one that fits. */
function firstIndex(rows: readonly Element[], fits: (row: Element) => boolean): number {
  let from = 0;
  let to = rows.length;
  while (from < to) {
    const middle = (from + to) >> 1;
    const row = rows[middle];
    if (row && fits(row)) to = middle;
    else from = middle + 1;
  }
  return from;
}
