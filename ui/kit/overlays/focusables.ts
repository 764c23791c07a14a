const CANDIDATES = 'a[href], button, input, textarea, select, [tabindex]';

/** What Tab can reach inside an element, in the order of the document. */
export function focusablesOf(root: Element): readonly HTMLElement[] {
  return [...root.querySelectorAll<HTMLElement>(CANDIDATES)].filter(
    element =>
      element.tabIndex >= 0 &&
      !element.matches(':disabled') &&
      !element.closest('[inert]') &&
      element.checkVisibility({ visibilityProperty: true }),
  );
}

/** Which of them has the focus; -1 when none has. */
export function focusedIndex(elements: readonly (Element | null)[]): number {
  return elements.indexOf(document.activeElement);
}

/** A key of the user's moved the focus: it has to be seen, so what holds it scrolls there. */
export const BY_USER: FocusOptions = {};

/** Answers whether the element has the focus now. Hidden and disabled ones don't take it. */
export function takesFocus(
  element: HTMLElement | null | undefined,
  options: FocusOptions = { preventScroll: true },
): boolean {
  element?.focus(options);
  return element !== null && element !== undefined && document.activeElement === element;
}
