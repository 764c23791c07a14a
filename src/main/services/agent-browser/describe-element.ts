/**
 * Describes an element from inside of its page: where it stands, how it looks, and which component
 * of the page's own code draws it. The function stands alone: the page has nothing else of ours.
 */
export function describeElement(this: Node, own: boolean, light: boolean) {
  const element = this instanceof Element ? this : this.parentElement;
  if (!element) return null;
  const cut = (text: string, maximum: number) =>
    text.length > maximum ? `${text.slice(0, maximum)}…` : text;

  const { x, y, width, height } = element.getBoundingClientRect();
  return {
    tag: element.localName.toLowerCase(),
    selector: selectorOf(element),
    text: light ? '' : textOf(element),
    html: light ? '' : cut(element.outerHTML, 4000),
    styles: light ? {} : stylesOf(element),
    rect: { x, y, width, height },
    react: own ? componentOf(element) : null,
  };

  function selectorOf(target: Element): string {
    const steps: string[] = [];
    for (
      let current: Element | null = target;
      current && steps.length < 6;
      current = current.parentElement
    ) {
      if (/^[A-Za-z][\w-]*$/.test(current.id)) {
        steps.unshift(`#${current.id}`);
        break;
      }
      steps.unshift(stepOf(current));
    }
    return steps.join(' > ');
  }

  function stepOf(target: Element): string {
    const { localName, parentElement } = target;
    const names = [...target.classList].filter(name => /^[A-Za-z_-][\w-]*$/.test(name));
    const alike = [...(parentElement?.children ?? [])].filter(
      sibling => sibling.localName === localName,
    );
    const place = alike.length > 1 ? `:nth-of-type(${alike.indexOf(target) + 1})` : '';
    return [localName.toLowerCase(), ...names.slice(0, 2)].join('.') + place;
  }

  function textOf(target: Element): string {
    // biome-ignore lint/performance/useDomNodeTextContent: the user points at what is drawn.
    const drawn = target instanceof HTMLElement ? target.innerText : '';
    const text = drawn || target.textContent || '';
    return cut(text.replace(/\s+/g, ' ').trim(), 200);
  }

  function stylesOf(target: Element): Record<string, string> {
    const computed = getComputedStyle(target);
    const names = [
      'display',
      'position',
      'width',
      'height',
      'margin',
      'padding',
      'color',
      'background-color',
      'font-family',
      'font-size',
      'font-weight',
      'line-height',
      'border',
      'border-radius',
      'gap',
      'flex-direction',
      'justify-content',
      'align-items',
      'opacity',
      'z-index',
    ];
    const styles = names.map(name => [name, cut(computed.getPropertyValue(name), 120)] as const);
    return Object.fromEntries(styles.filter(([, value]) => value !== ''));
  }

  /** React keeps its tree of components in a property of each element that it has drawn. */
  function componentOf(target: Element) {
    interface Fiber {
      readonly type?: unknown;
      readonly return?: Fiber | null;
      readonly memoizedProps?: object | null;
    }
    const key = Object.keys(target).find(name => /^__react(?:Fiber|InternalInstance)\$/.test(name));
    let fiber = key && (target as unknown as Record<string, Fiber | null>)[key];
    const chain: string[] = [];
    let props: object | null | undefined;
    for (let step = 0; fiber && step < 80 && chain.length < 6; step += 1) {
      const name = componentName(fiber.type);
      if (name) {
        if (chain.length === 0) props = fiber.memoizedProps;
        chain.push(name);
      }
      fiber = fiber.return;
    }
    return chain.length > 0 ? { component: chain[0], chain, props: shownProps(props ?? {}) } : null;
  }

  function componentName(type: unknown): string | undefined {
    if (!type || (typeof type !== 'function' && typeof type !== 'object')) return undefined;
    const named = type as { displayName?: unknown; name?: unknown; render?: typeof named };
    const names = [named.displayName, named.name, named.render?.displayName, named.render?.name];
    return names.find((name): name is string => typeof name === 'string' && name !== '');
  }

  function shownProps(props: object): Record<string, string> {
    const shown = Object.entries(props).slice(0, 16);
    return Object.fromEntries(
      shown
        .filter(([name]) => name !== 'children')
        .map(([name, value]) => [name, shownProp(value)]),
    );
  }

  function shownProp(value: unknown): string {
    if (typeof value === 'string') return cut(value, 160);
    if (typeof value === 'function') return 'ƒ';
    if (Array.isArray(value)) return '[…]';
    return typeof value === 'object' && value !== null ? '{…}' : String(value);
  }
}
