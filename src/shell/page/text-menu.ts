/**
 * The menu of a text, in place of the browser's. The text keeps the focus and its selection meanwhile, as
 * with menus of the system: keys reach the menu before the page.
 */
import { type ClickedWord, clickedText } from './clicked-text.ts';
import type { DrawnItem } from './drawn-menu.ts';
import type { ShellLine } from './shell-line.ts';

const MARGIN = 8;

export function offerTextMenu(line: ShellLine, style: string): void {
  let word: ClickedWord | undefined;
  let close = () => {};
  let latest: MouseEvent | undefined;
  line.replacements.subscribe(replacement => word?.replace(replacement));
  addEventListener('contextmenu', async event => {
    latest = event;
    close();
    // The page has a menu of its own there.
    if (event.defaultPrevented) return;
    event.preventDefault();
    const { clicked, ...place } = clickedText(event);
    word = clicked;
    const items = await line.menuFor(place);
    if (latest !== event || items.length === 0) return;
    close = openMenu(items, event, style, entry => {
      line.post({ kind: 'choose', entry }).catch(reportError);
    });
  });
}

/** Gives the function that closes it. */
export function openMenu(
  items: readonly DrawnItem[],
  { clientX, clientY }: Pick<MouseEvent, 'clientX' | 'clientY'>,
  style: string,
  choose: (entry: number) => void,
): () => void {
  const host = document.createElement('div');
  const menu = document.createElement('div');
  menu.className = 'menu';
  menu.role = 'menu';
  const buttons = items.map((item, entry) => drawItem(item, () => finish(entry)));
  menu.append(...buttons);
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(style);
  const root = host.attachShadow({ mode: 'closed' });
  root.adoptedStyleSheets = [sheet];
  root.append(menu);
  Object.assign(host.style, { position: 'fixed', inset: '0', zIndex: '2147483647' });
  document.documentElement.append(host);
  const fit = (at: number, size: number, room: number) =>
    `${Math.max(MARGIN, Math.min(at, room - size - MARGIN))}px`;
  menu.style.left = fit(clientX, menu.offsetWidth, innerWidth);
  menu.style.top = fit(clientY, menu.offsetHeight, innerHeight);

  const choices = buttons.filter(button => button.role !== 'separator' && !isOff(button));
  let current = -1;
  const mark = (next: number) => {
    choices[current]?.classList.remove('is-current');
    current = next;
    choices[current]?.classList.add('is-current');
  };
  menu.addEventListener('pointermove', ({ target }) =>
    mark(choices.indexOf(target as HTMLElement)),
  );
  // Whoever presses beside the menu only closes it, and the text keeps the focus.
  host.addEventListener('mousedown', event => event.preventDefault());
  host.addEventListener('pointerdown', close);
  menu.addEventListener('pointerdown', event => event.stopPropagation());
  const onKey = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopImmediatePropagation();
    const last = choices.length - 1;
    if (event.key === 'ArrowDown') mark(current >= last ? 0 : current + 1);
    else if (event.key === 'ArrowUp') mark(current <= 0 ? last : current - 1);
    else if (event.key === 'Home') mark(0);
    else if (event.key === 'End') mark(last);
    else if (event.key === 'Enter' || event.key === ' ') choices[current]?.click();
    else if (event.key === 'Escape' || event.key === 'Tab') close();
  };
  addEventListener('keydown', onKey, { capture: true });
  addEventListener('blur', close);
  addEventListener('resize', close);
  return close;

  function finish(entry: number): void {
    close();
    choose(entry);
  }

  function close(): void {
    host.remove();
    removeEventListener('keydown', onKey, { capture: true });
    removeEventListener('blur', close);
    removeEventListener('resize', close);
  }
}

function drawItem(item: DrawnItem, choose: () => void): HTMLElement {
  const element = document.createElement('div');
  if (item === null) {
    element.role = 'separator';
    return element;
  }
  element.role = item.checked === undefined ? 'menuitem' : 'menuitemcheckbox';
  element.textContent = item.label;
  if (item.checked !== undefined) element.ariaChecked = String(item.checked);
  if (item.enabled) element.addEventListener('click', choose);
  else element.ariaDisabled = 'true';
  return element;
}

function isOff(element: HTMLElement): boolean {
  return element.ariaDisabled === 'true';
}
