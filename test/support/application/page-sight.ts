/** Finds things in a page as its user does: by what they say, or what a screen reader calls them. */

type Words = string | RegExp;

export type Target =
  | Words
  /** Only inside of something else: `{ name: 'Delete', within: { css: '[role=dialog]' } }`. */
  | { readonly name: Words; readonly within: Target }
  /** For what has no words. */
  | { readonly css: string };

export interface Place {
  readonly x: number;
  readonly y: number;
}

/** Runs in the page from its own text, and so can use nothing outside of itself. */
export function pageSight() {
  const CONTROLS = 'button, a, input, textarea, select, summary, label, [role], [contenteditable]';
  const tidy = (text: string | null | undefined) => (text ?? '').replace(/\s+/g, ' ').trim();

  function namesOf(element: Element): string[] {
    const labels = tidy(element.getAttribute('aria-labelledby')).split(' ');
    return [
      element.getAttribute('aria-label'),
      labels.map(id => document.getElementById(id)?.textContent ?? '').join(' '),
      // biome-ignore lint/performance/useDomNodeTextContent: only what is drawn counts
      element instanceof HTMLElement ? element.innerText : '',
      ...['placeholder', 'alt', 'title'].map(name => element.getAttribute(name)),
    ]
      .map(tidy)
      .filter(Boolean);
  }

  function isShown(element: Element): boolean {
    return element.checkVisibility({ visibilityProperty: true }) && !element.closest('.sr-only');
  }

  /** In the order of the page. */
  function findAll(target: Target, whole: boolean, root: ParentNode = document): Element[] {
    if (typeof target === 'object' && 'css' in target) {
      return [...root.querySelectorAll(target.css)].filter(isShown);
    }
    if (typeof target === 'object' && 'within' in target) {
      const places = findAll(target.within, true, root);
      return [...new Set(places.flatMap(around => findAll(target.name, whole, around)))];
    }
    const fits = (name: string) => {
      if (typeof target !== 'string') return target.test(name);
      return whole ? name === tidy(target) : name.includes(tidy(target));
    };
    return [...root.querySelectorAll('body *')].filter(
      element => isShown(element) && namesOf(element).some(fits),
    );
  }

  /** What only holds something that fits is not meant. */
  function find(target: Target, whole: boolean): Element[] {
    const fitting = findAll(target, whole);
    return fitting.filter((element, index) => !element.contains(fitting[index + 1] ?? null));
  }

  function reachablePlace(element: Element): Place | undefined {
    if (element.closest(':disabled, [aria-disabled="true"], [inert]')) return undefined;
    element.scrollIntoView({ block: 'nearest', inline: 'nearest', behavior: 'instant' });
    const box = element.getBoundingClientRect();
    const [x, y] = [box.x + box.width / 2, box.y + box.height / 2];
    const control = element.closest(CONTROLS) ?? element;
    return control.contains(document.elementFromPoint(x, y)) ? { x, y } : undefined;
  }

  return {
    shows: (target: Target) => find(target, false).length > 0,
    focused() {
      const element = document.activeElement;
      return element && element !== document.body ? (namesOf(element)[0] ?? '') : '';
    },
    /** Of several that say the same, a control goes before a mere text. */
    placeOf(target: Target): Place | undefined {
      const found = find(target, true);
      const controls = found.filter(element => element.closest(CONTROLS));
      const candidates = controls.length > 0 ? controls : found;
      return candidates.values().map(reachablePlace).find(Boolean);
    },
  };
}
