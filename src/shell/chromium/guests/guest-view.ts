/** A guest page while a window shows it: its pictures go there, and come back as what the user does. */
import type {
  GuestChange,
  GuestInput,
  GuestPicture,
  GuestPointer,
  ShownNews,
} from '../../page/guest-messages.ts';
import type { Rectangle } from '../../shell.ts';
import type { ChromiumWindow } from '../chromium-window.ts';
import type { ProtocolSession } from '../protocol-connection.ts';
import { editText, type TextMenu } from '../text-menu.ts';
import type { GuestClipboard } from './guest-clipboard.ts';
import type { GuestNewsLine } from './guest-news.ts';

export interface ViewedPage {
  readonly id: number;
  readonly session: ProtocolSession;
  readonly news: GuestNewsLine;
  readonly clipboard: GuestClipboard;
}

/** Letters keep their edges, and a picture takes a few milliseconds. */
const PICTURES = { format: 'jpeg', quality: 92 } as const;
/** What a page copies or opens later, nobody has asked for. */
const ANSWER_LIMIT_MS = 5000;
const PASTE = 'paste';

export class GuestView {
  readonly window: ChromiumWindow;
  readonly #page: ViewedPage;
  readonly #change: (change: GuestChange) => void;
  readonly #textMenu: TextMenu;
  readonly #stops: (() => void)[];
  #newest: (Omit<GuestPicture, 'type' | 'image'> & { readonly data: string }) | undefined;
  #drawing = false;
  #moving = false;
  #nextMove: GuestPointer | undefined;
  #lastInput = 0;

  /** `onLost` hears that the window's page has gone, and what it showed with it. */
  constructor(window: ChromiumWindow, page: ViewedPage, onLost: () => void) {
    this.window = window;
    this.#page = page;
    const { session } = page;
    this.#change = window.showGuest(page.id, input => this.#hear(input));
    this.#textMenu = window.textMenuFor(
      command => this.#edit(command),
      word => session.tell('Input.insertText', { text: word }),
    );
    this.#stops = [
      window.events.subscribe(({ type }) => {
        if (type === 'closed' || type === 'page-gone') onLost();
      }),
      window.devtools.on('Page.frameNavigated', ({ frame }) => {
        if (frame.parentId === undefined) onLost();
      }),
      session.on('Page.screencastFrame', ({ data, sessionId, metadata }) => {
        // It would keep back what comes after a few that nobody took.
        session.tell('Page.screencastFrameAck', { sessionId });
        this.#newest = { data, width: metadata.deviceWidth, height: metadata.deviceHeight };
        this.#draw();
      }),
    ];
  }

  place(bounds: Rectangle): void {
    this.#change({ type: 'place', bounds });
  }

  /** Once the page has the size of its place: a click in an older picture would go astray. */
  film(): void {
    this.#page.session.tell('Page.startScreencast', PICTURES);
  }

  hearNews(news: ShownNews): void {
    const isWanted = Date.now() - this.#lastInput < ANSWER_LIMIT_MS;
    if (news.type !== 'look' && !isWanted) return;
    if (news.type === 'menu') {
      void this.#textMenu.open(news.place).then(items => {
        if (items.length > 0) this.#change({ type: 'menu', items });
      });
    } else this.#change(news);
  }

  close(): void {
    for (const stop of this.#stops) stop();
    this.#page.session.tell('Page.stopScreencast');
    this.#change({ type: 'gone' });
  }

  /** One at a time: what came meanwhile is old by the time that the window can draw it. */
  #draw(): void {
    if (this.#drawing || this.#newest === undefined) return;
    const { data, ...size } = this.#newest;
    this.#newest = undefined;
    this.#drawing = true;
    this.#change({ type: 'frame', image: new Uint8Array(Buffer.from(data, 'base64')), ...size });
  }

  #hear(input: GuestInput): void {
    const { session, news, clipboard } = this.#page;
    if (input.type === 'drawn') {
      this.#drawing = false;
      this.#draw();
      return;
    }
    if (input.type !== 'mouseMoved') this.#lastInput = Date.now();
    switch (input.type) {
      case 'mouseMoved':
        this.#move(input);
        break;
      case 'mousePressed':
      case 'mouseReleased':
      case 'mouseWheel':
        this.#nextMove = undefined;
        session.tell('Input.dispatchMouseEvent', input);
        break;
      case 'keyDown':
      case 'rawKeyDown':
      case 'keyUp':
        session.tell('Input.dispatchKeyEvent', input);
        break;
      case 'compose': {
        const { text } = input;
        const end = { selectionStart: text.length, selectionEnd: text.length };
        session.tell('Input.imeSetComposition', { text, ...end });
        break;
      }
      case 'text':
        session.tell('Input.insertText', { text: input.text });
        break;
      case 'paste':
        clipboard.put(input.content).then(
          () => editText(session, PASTE),
          error => console.error('nothing could be pasted', error),
        );
        break;
      case 'choose':
        this.#textMenu.choose(input.entry);
        break;
      case 'picked':
        news.pick(input.value);
    }
  }

  /** What the window has to paste comes back as input. */
  #edit(command: string): void {
    this.#lastInput = Date.now();
    editText(command.startsWith(PASTE) ? this.window.devtools : this.#page.session, command);
  }

  /** A slow page is told where the pointer is, and not of all the ways there. */
  async #move(pointer: GuestPointer): Promise<void> {
    this.#nextMove = pointer;
    if (this.#moving) return;
    this.#moving = true;
    while (this.#nextMove) {
      const next = withButton(this.#nextMove);
      this.#nextMove = undefined;
      await this.#page.session.send('Input.dispatchMouseEvent', next).catch(() => {});
    }
    this.#moving = false;
  }
}

/** A move with the button held down is a drag. */
function withButton(pointer: GuestPointer): GuestPointer {
  return pointer.buttons % 2 === 1 ? { ...pointer, button: 'left' } : pointer;
}
