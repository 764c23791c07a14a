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

/** Answers whether the element has the focus now. Hidden and disabled ones don't take it. */
export function takesFocus(element: HTMLElement | null | undefined): boolean {
  element?.focus({ preventScroll: true });
  return element !== null && element !== undefined && document.activeElement === element;
}
