/** Draws guest pages over the window's own, and passes on what the user does there. */
import { isBrowserKey } from './browser-functions.ts';
import { copyContent } from './copy-content.ts';
import type {
  GuestChange,
  GuestInput,
  GuestKey,
  GuestPicture,
  GuestPointer,
  PickedField,
} from './guest-messages.ts';
import type { ShellLine } from './shell-line.ts';
import { pressedShortcut } from './shortcut-name.ts';
import { openMenu } from './text-menu.ts';

const BUTTONS = ['left', 'middle', 'right', 'back', 'forward'] as const;
const DOUBLE_CLICK_MS = 500;
const DOUBLE_CLICK_ROOM = 4;
/** A line of text, where the wheel counts in lines. */
const LINE_HEIGHT = 16;
const FILLING = { width: '100%', height: '100%' };

export function showGuests(line: ShellLine, menuStyle: string): void {
  const views = new Map<number, GuestView>();
  line.guests.subscribe(({ guest, change }) => {
    if (change.type === 'gone') {
      views.get(guest)?.remove();
      views.delete(guest);
      return;
    }
    const tell = (input: GuestInput) => {
      line.post({ kind: 'guest', guest, input }).catch(reportError);
    };
    const onMenuKeys = (keys: string) => {
      line.post({ kind: 'keys', keys }).catch(reportError);
    };
    const view = views.get(guest) ?? new GuestView(tell, onMenuKeys, menuStyle);
    views.set(guest, view);
    view.change(change);
  });
}

class GuestView {
  readonly #tell: (input: GuestInput) => void;
  readonly #onMenuKeys: (keys: string) => void;
  readonly #menuStyle: string;
  readonly #host = document.createElement('div');
  readonly #canvas = document.createElement('canvas');
  /** Has the focus for the guest: only a field gets texts from input methods and the clipboard. */
  readonly #field = document.createElement('textarea');
  readonly #root = this.#host.attachShadow({ mode: 'closed' });
  /** The size that the page has in the picture which the user sees. */
  #shown: { readonly width: number; readonly height: number } | undefined;
  #pointer = { x: 0, y: 0 };
  #lastPress = { time: 0, x: 0, y: 0, button: -1, count: 0 };
  #closeMenu = () => {};

  constructor(
    tell: (input: GuestInput) => void,
    onMenuKeys: (keys: string) => void,
    menuStyle: string,
  ) {
    this.#tell = tell;
    this.#onMenuKeys = onMenuKeys;
    this.#menuStyle = menuStyle;
    Object.assign(this.#host.style, { position: 'fixed', zIndex: '1', overflow: 'hidden' });
    Object.assign(this.#canvas.style, {
      display: 'block',
      ...FILLING,
      objectFit: 'contain',
      objectPosition: 'left top',
    });
    Object.assign(this.#field.style, {
      position: 'absolute',
      width: '1px',
      height: '1em',
      padding: '0',
      border: '0',
      opacity: '0',
      resize: 'none',
      pointerEvents: 'none',
    });
    this.#root.append(this.#canvas, this.#field);
    this.#followPointer();
    this.#followKeys();
    document.body.append(this.#host);
  }

  change(change: Exclude<GuestChange, { type: 'gone' }>): void {
    switch (change.type) {
      case 'place': {
        this.#keepPicture();
        const { x, y, width, height } = change.bounds;
        const place = { left: x, top: y, width, height };
        for (const [side, size] of Object.entries(place)) {
          this.#host.style.setProperty(side, `${size}px`);
        }
        break;
      }
      case 'frame':
        this.#draw(change).catch(reportError);
        break;
      case 'look':
        this.#host.style.cursor = change.cursor;
        this.#host.title = change.tip;
        break;
      case 'copied': {
        // Meanwhile the user may write elsewhere.
        const hadFocus = document.activeElement === this.#host;
        copyContent(change.content);
        if (hadFocus) this.#field.focus({ preventScroll: true });
        break;
      }
      case 'menu':
        this.#openMenu(change.items);
        break;
      case 'pick':
        this.#pick(change.field);
    }
  }

  remove(): void {
    this.#closeMenu();
    this.#host.remove();
  }

  async #draw({ image, ...size }: GuestPicture): Promise<void> {
    try {
      const picture = await createImageBitmap(new Blob([image]));
      const { width, height } = picture;
      if (this.#canvas.width !== width || this.#canvas.height !== height) {
        Object.assign(this.#canvas, { width, height });
        Object.assign(this.#canvas.style, FILLING);
      }
      this.#canvas
        .getContext('2d', { alpha: false, desynchronized: true })
        ?.drawImage(picture, 0, 0);
      picture.close();
      this.#shown = size;
    } finally {
      this.#tell({ type: 'drawn' });
    }
  }

  /** What filled its place stays as it is until the page has its new size, and isn't stretched. */
  #keepPicture(): void {
    if (!this.#shown) return;
    const { width, height, clientWidth, clientHeight, style } = this.#canvas;
    const spare = [
      width / devicePixelRatio - clientWidth,
      height / devicePixelRatio - clientHeight,
    ];
    if (spare.some(pixels => Math.abs(pixels) > 1)) return;
    Object.assign(style, { width: `${clientWidth}px`, height: `${clientHeight}px` });
  }

  /** The page may be smaller than its place, and keeps its form there. */
  get #scale(): { readonly width: number; readonly height: number } {
    const { clientWidth, clientHeight } = this.#canvas;
    if (!this.#shown) return { width: clientWidth, height: clientHeight };
    // Not of the picture: a page that was just given its size still sends one of the size before.
    const { width, height } = this.#shown;
    const scale = Math.min(clientWidth / width, clientHeight / height);
    return { width: width * scale, height: height * scale };
  }

  #followPointer(): void {
    const host = this.#host;
    host.addEventListener('pointerdown', event => {
      event.preventDefault();
      host.setPointerCapture(event.pointerId);
      this.#closeMenu();
      this.#send('mousePressed', event, { clickCount: this.#countPress(event) });
      // Where input methods open their windows.
      const { left, top } = host.getBoundingClientRect();
      this.#field.style.left = `${event.clientX - left}px`;
      this.#field.style.top = `${event.clientY - top}px`;
      this.#field.focus({ preventScroll: true });
    });
    // The press would move the focus to what lies behind.
    host.addEventListener('mousedown', event => event.preventDefault());
    host.addEventListener('pointermove', event => this.#send('mouseMoved', event));
    host.addEventListener('pointerup', event => {
      this.#send('mouseReleased', event, { clickCount: this.#lastPress.count });
    });
    host.addEventListener('contextmenu', event => {
      event.preventDefault();
      event.stopPropagation();
    });
    host.addEventListener(
      'wheel',
      event => {
        // With Ctrl it changes the size of the window's page.
        if (event.ctrlKey) return;
        event.preventDefault();
        const unit = event.deltaMode === WheelEvent.DOM_DELTA_PIXEL ? 1 : LINE_HEIGHT;
        const { deltaX, deltaY } = event;
        this.#send('mouseWheel', event, { deltaX: deltaX * unit, deltaY: deltaY * unit });
      },
      { passive: false },
    );
  }

  #countPress({ timeStamp: time, clientX: x, clientY: y, button }: PointerEvent): number {
    const last = this.#lastPress;
    const isNear = Math.max(Math.abs(x - last.x), Math.abs(y - last.y)) <= DOUBLE_CLICK_ROOM;
    const follows = button === last.button && isNear && time - last.time < DOUBLE_CLICK_MS;
    this.#lastPress = { time, x, y, button, count: follows ? last.count + 1 : 1 };
    return this.#lastPress.count;
  }

  #send(type: GuestPointer['type'], event: MouseEvent, more: Partial<GuestPointer> = {}): void {
    const { left, top } = this.#canvas.getBoundingClientRect();
    const drawn = this.#scale;
    const page = this.#shown ?? drawn;
    this.#pointer = { x: event.clientX, y: event.clientY };
    this.#tell({
      type,
      x: ((event.clientX - left) / drawn.width) * page.width,
      y: ((event.clientY - top) / drawn.height) * page.height,
      button: BUTTONS[event.button] ?? 'none',
      buttons: event.buttons,
      clickCount: 0,
      modifiers: modifiersOf(event),
      deltaX: 0,
      deltaY: 0,
      ...more,
    });
  }

  #followKeys(): void {
    const field = this.#field;
    const onKey = (event: KeyboardEvent) => {
      // What an input method does with its keys arrives as text.
      if (event.isComposing || event.key === 'Process' || event.key === 'Dead') return;
      event.stopPropagation();
      const isPaste = event.type === 'keydown' && isPasteKey(event);
      // The field gets the content, and the guest after it the key.
      if (isPaste) return;
      if (event.type === 'keydown') {
        event.preventDefault();
        const isMac = navigator.platform.startsWith('Mac');
        if (isBrowserKey(event)) this.#onMenuKeys(pressedShortcut(event, isMac));
      }
      this.#tell(keyOf(event));
    };
    field.addEventListener('keydown', onKey);
    field.addEventListener('keyup', onKey);
    field.addEventListener('compositionupdate', ({ data }) => {
      this.#tell({ type: 'compose', text: data });
    });
    field.addEventListener('compositionend', ({ data }) => {
      this.#tell({ type: 'text', text: data });
      field.value = '';
    });
    field.addEventListener('input', event => {
      const { isComposing, data, inputType } = event as InputEvent;
      if (isComposing || inputType !== 'insertText') return;
      if (data) this.#tell({ type: 'text', text: data });
      field.value = '';
    });
    field.addEventListener('paste', event => {
      event.preventDefault();
      event.stopPropagation();
      const text = event.clipboardData?.getData('text/plain') ?? '';
      const html = event.clipboardData?.getData('text/html') ?? '';
      this.#tell({ type: 'paste', content: { text, html } });
    });
  }

  #openMenu(items: Parameters<typeof openMenu>[0]): void {
    this.#closeMenu();
    const { x: clientX, y: clientY } = this.#pointer;
    this.#closeMenu = openMenu(items, { clientX, clientY }, this.#menuStyle, entry =>
      this.#tell({ type: 'choose', entry }),
    );
  }

  /** A field of the same kind here shows the browser's own choices. */
  #pick({ kind, value, limits, options, bounds }: PickedField): void {
    const field =
      kind === 'select'
        ? selectOf(options)
        : Object.assign(document.createElement('input'), { type: kind });
    for (const [name, limit] of Object.entries(limits)) field.setAttribute(name, limit);
    if (field instanceof HTMLSelectElement) field.selectedIndex = Number(value);
    else field.value = value;
    const { width, height } = this.#scale;
    const { left, top } = this.#host.getBoundingClientRect();
    Object.assign(field.style, {
      position: 'absolute',
      left: `${this.#pointer.x - left + bounds.x * width}px`,
      top: `${this.#pointer.y - top + bounds.y * height}px`,
      width: `${bounds.width * width}px`,
      height: `${bounds.height * height}px`,
      opacity: '0',
      pointerEvents: 'none',
    });
    field.addEventListener('change', () => {
      const isSelect = field instanceof HTMLSelectElement;
      this.#tell({ type: 'picked', value: isSelect ? String(field.selectedIndex) : field.value });
      if (isSelect) this.#field.focus({ preventScroll: true });
    });
    field.addEventListener('blur', () => field.remove());
    this.#root.append(field);
    field.focus({ preventScroll: true });
    field.showPicker();
  }
}

function selectOf(options: PickedField['options']): HTMLSelectElement {
  const select = document.createElement('select');
  let group: HTMLOptGroupElement | undefined;
  for (const { label, group: name, enabled } of options) {
    const option = Object.assign(document.createElement('option'), { label, disabled: !enabled });
    if (name !== (group?.label ?? '')) {
      group = name ? Object.assign(document.createElement('optgroup'), { label: name }) : undefined;
      if (group) select.append(group);
    }
    (group ?? select).append(option);
  }
  return select;
}

function isPasteKey({ ctrlKey, metaKey, shiftKey, altKey, code, key }: KeyboardEvent): boolean {
  if (altKey) return false;
  return ((ctrlKey || metaKey) && code === 'KeyV') || (shiftKey && !ctrlKey && key === 'Insert');
}

function keyOf(event: KeyboardEvent): GuestKey {
  const { key, code, keyCode, location, repeat, ctrlKey, altKey, metaKey } = event;
  const isTyped = event.getModifierState('AltGraph') || !(ctrlKey || altKey || metaKey);
  const sign = key === 'Enter' ? '\r' : key;
  const text = isTyped && [...sign].length === 1 ? { text: sign } : {};
  const down = 'text' in text ? 'keyDown' : 'rawKeyDown';
  return {
    type: event.type === 'keyup' ? 'keyUp' : down,
    key,
    code,
    windowsVirtualKeyCode: keyCode,
    location,
    autoRepeat: repeat,
    modifiers: modifiersOf(event),
    ...(event.type === 'keydown' && text),
  };
}

/** As the browser's protocol counts them. */
function modifiersOf({ altKey, ctrlKey, metaKey, shiftKey }: MouseEvent | KeyboardEvent): number {
  return Number(altKey) + 2 * Number(ctrlKey) + 4 * Number(metaKey) + 8 * Number(shiftKey);
}
