/** Runs in each document of a guest page, apart from its scripts, and tells what a window has to show. */
import type { GuestNews, PickedField } from './guest-messages.ts';

declare const guestNews: (news: string) => void;
declare global {
  /** Called by the shell with the user's choice for the field that was told of last. */
  var guestPicked: (value: string) => void;
}

/**
 * Goes to the guest as a text, so it holds all that it needs. Events that a page has made up itself
 * copy and open nothing.
 */
export function watchGuest(): void {
  const PICKED = /^(date|time|datetime-local|month|week|color)$/;
  const TEXT_ROOM = 32;
  let look = '';
  let picked: HTMLSelectElement | HTMLInputElement | undefined;
  const tell = (news: GuestNews) => guestNews(JSON.stringify(news));
  const targetOf = (event: Event) => {
    const [target] = event.composedPath();
    return target instanceof Element ? target : undefined;
  };

  if (parent === window) followTitle();

  addEventListener('mousemove', event => {
    const target = targetOf(event);
    if (!target) return;
    const titled = target.closest('[title]');
    const tip = titled instanceof HTMLElement ? titled.title : '';
    const news: GuestNews = { type: 'look', cursor: cursorOver(target, event), tip };
    if (JSON.stringify(news) === look) return;
    look = JSON.stringify(news);
    tell(news);
  });

  for (const type of ['copy', 'cut'] as const) {
    addEventListener(type, event => {
      if (!event.isTrusted) return;
      const data = event.clipboardData;
      const content = event.defaultPrevented
        ? { text: data?.getData('text/plain') ?? '', html: data?.getData('text/html') ?? '' }
        : selectedContent();
      if (content.text || content.html) tell({ type: 'copied', content });
    });
  }

  addEventListener('contextmenu', event => {
    if (event.defaultPrevented || !event.isTrusted) return;
    const target = targetOf(event);
    const field = textFieldOf(target);
    const editable = field
      ? !field.readOnly && !field.disabled
      : target instanceof HTMLElement && target.isContentEditable;
    const isSecret = field instanceof HTMLInputElement && field.type === 'password';
    const selection = isSecret ? '' : selectedContent().text;
    const can = {
      undo: document.queryCommandEnabled('undo'),
      redo: document.queryCommandEnabled('redo'),
      cut: editable && selection !== '',
      copy: selection !== '',
      paste: editable,
      'select-all': field ? field.value !== '' : true,
    };
    tell({ type: 'menu', place: { selection, editable, word: undefined, can } });
  });

  // The browser would open its own list at the press already.
  addEventListener(
    'mousedown',
    event => {
      const target = targetOf(event);
      const select = target?.closest('select');
      if (event.button !== 0 || !select || isList(select) || select.disabled) return;
      event.preventDefault();
      select.focus();
    },
    { capture: true },
  );
  addEventListener('click', event => {
    const target = targetOf(event);
    const select = target?.closest('select');
    if (event.defaultPrevented || !event.isTrusted) return;
    if (select && !isList(select) && !select.disabled) offer(select, event);
    if (!(target instanceof HTMLInputElement) || !PICKED.test(target.type)) return;
    const { right } = target.getBoundingClientRect();
    // Left of its sign people write into the field.
    if (target.type !== 'color' && event.clientX < right - TEXT_ROOM) return;
    event.preventDefault();
    if (!target.disabled && !target.readOnly) offer(target, event);
  });
  addEventListener('keydown', event => {
    const target = targetOf(event);
    const opens =
      event.key === ' ' || event.key === 'Enter' || (event.altKey && /^Arrow/.test(event.key));
    if (!opens || event.defaultPrevented || !event.isTrusted) return;
    if (!(target instanceof HTMLSelectElement) || isList(target)) return;
    event.preventDefault();
    offer(target);
  });

  globalThis.guestPicked = value => {
    if (picked instanceof HTMLSelectElement) picked.selectedIndex = Number(value);
    else if (picked) picked.value = value;
    for (const type of ['input', 'change']) {
      picked?.dispatchEvent(new Event(type, { bubbles: true, composed: type === 'input' }));
    }
  };

  /** The browser tells of it only when a document begins. */
  function followTitle(): void {
    let title = '';
    const observer = new MutationObserver(follow);
    follow();

    function follow(): void {
      const { documentElement: root, head } = document;
      observer.observe(document, { childList: true });
      if (root) observer.observe(root, { childList: true });
      if (head) observer.observe(head, { childList: true, subtree: true, characterData: true });
      if (document.title === title) return;
      title = document.title;
      tell({ type: 'title', title });
    }
  }

  function offer(field: HTMLSelectElement | HTMLInputElement, at?: MouseEvent): void {
    picked = field;
    const { left, top, width, height } = field.getBoundingClientRect();
    const bounds = {
      x: (left - (at?.clientX ?? left)) / innerWidth,
      y: (top - (at?.clientY ?? top)) / innerHeight,
      width: width / innerWidth,
      height: height / innerHeight,
    };
    const isSelect = field instanceof HTMLSelectElement;
    const limits = ['min', 'max', 'step'].flatMap(name => {
      const value = field.getAttribute(name);
      return value === null ? [] : [[name, value]];
    });
    const told: PickedField = {
      kind: isSelect ? 'select' : field.type,
      value: isSelect ? String(field.selectedIndex) : field.value,
      limits: Object.fromEntries(limits),
      options: isSelect ? Array.from(field.options, optionOf) : [],
      bounds,
    };
    tell({ type: 'pick', field: told });
  }

  function optionOf(option: HTMLOptionElement) {
    const group = option.parentElement;
    const grouped = group instanceof HTMLOptGroupElement;
    return {
      label: option.label,
      group: grouped ? group.label : '',
      enabled: !option.disabled && !(grouped && group.disabled),
    };
  }

  function isList(select: HTMLSelectElement): boolean {
    return select.multiple || select.size > 1;
  }

  function textFieldOf(target: Element | undefined | null) {
    if (target instanceof HTMLTextAreaElement) return target;
    return target instanceof HTMLInputElement && target.selectionStart !== null
      ? target
      : undefined;
  }

  function selectedContent() {
    let active = document.activeElement;
    while (active?.shadowRoot?.activeElement) active = active.shadowRoot.activeElement;
    const field = textFieldOf(active);
    if (field) {
      const { value, selectionStart, selectionEnd } = field;
      return { text: value.slice(selectionStart ?? 0, selectionEnd ?? 0), html: '' };
    }
    const selection = getSelection();
    if (!selection?.rangeCount || selection.isCollapsed) return { text: '', html: '' };
    const holder = document.createElement('div');
    holder.append(selection.getRangeAt(0).cloneContents());
    return { text: String(selection), html: holder.innerHTML };
  }

  function cursorOver(target: Element, { clientX, clientY }: MouseEvent): string {
    const { cursor } = getComputedStyle(target);
    // A picture of the page's own has a usual shape behind it.
    if (cursor !== 'auto') return cursor.split(',').at(-1)?.trim() ?? 'default';
    if (target.closest('a[href]')) return 'pointer';
    if (textFieldOf(target) || (target instanceof HTMLElement && target.isContentEditable)) {
      return 'text';
    }
    const place = document.caretPositionFromPoint(clientX, clientY);
    if (place?.offsetNode.nodeType !== Node.TEXT_NODE || !target.contains(place.offsetNode)) {
      return 'default';
    }
    const range = document.createRange();
    range.selectNodeContents(place.offsetNode);
    const isOver = Array.from(range.getClientRects()).some(
      ({ left, right, top, bottom }) =>
        clientX >= left && clientX <= right && clientY >= top && clientY <= bottom,
    );
    return isOver ? 'text' : 'default';
  }
}
