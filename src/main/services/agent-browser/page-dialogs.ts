/**
 * The questions that a page asks in boxes, and for which it stands still. Whoever has the page before
 * them answers; in a page that nobody sees, the answer is no.
 */
import { messageOf } from '../../../shared/unknown-values.ts';
import type { GuestPage } from '../../../shell/guest-pages.ts';
import type { ShellWindow } from '../../../shell/shell.ts';
import { log } from '../log/log.ts';
import { textOf } from './protocol-calls.ts';

export interface PageDialog {
  readonly kind: 'alert' | 'confirm' | 'prompt' | 'beforeunload';
  readonly url: string;
  readonly message: string;
  /** What stands in the field of a prompt. */
  readonly text: string;
  /** Not the first that this document shows: the user may have had enough. */
  readonly again: boolean;
}

/** "silence" declines this one and all others of the document. */
export type DialogAnswer = { readonly text?: string } | 'decline' | 'silence';

export type AskInWindow = (window: ShellWindow, dialog: PageDialog) => Promise<DialogAnswer>;

export interface PageDialogsOptions {
  /** Where the user sees the page. */
  readonly window: () => ShellWindow | undefined;
  readonly ask: AskInWindow;
  readonly onUnseen?: (dialog: PageDialog) => void;
}

export class PageDialogs {
  readonly #guest: GuestPage;
  readonly #options: PageDialogsOptions;
  #isOpen = false;
  #shown = 0;
  #silenced = false;

  constructor(guest: GuestPage, options: PageDialogsOptions) {
    this.#guest = guest;
    this.#options = options;
    guest.events.subscribe(({ type }) => {
      if (type !== 'navigating') return;
      this.#shown = 0;
      this.#silenced = false;
    });
    guest.devtools.on((method, params) => {
      if (method === 'Page.javascriptDialogClosed') this.#isOpen = false;
      if (method !== 'Page.javascriptDialogOpening') return;
      this.#answer({
        kind: kindOf(params.type),
        url: textOf(params.url),
        message: textOf(params.message),
        text: textOf(params.defaultPrompt),
        again: this.#shown > 0,
      }).catch(error => log(`page dialog: ${messageOf(error)}`));
    });
  }

  /** The page stands still, and is not to blame for it. */
  get isOpen(): boolean {
    return this.#isOpen;
  }

  async #answer(dialog: PageDialog): Promise<void> {
    this.#isOpen = true;
    const answer = await this.#answerOf(dialog);
    this.#silenced ||= answer === 'silence';
    const accepted = typeof answer === 'object';
    await this.#guest.devtools.send('Page.handleJavaScriptDialog', {
      accept: accepted,
      ...(accepted && answer.text !== undefined && { promptText: answer.text }),
    });
  }

  async #answerOf(dialog: PageDialog): Promise<DialogAnswer> {
    const window = this.#options.window();
    if (!window?.state.visible) {
      this.#options.onUnseen?.(dialog);
      // A page that nobody sees holds up no navigation.
      return dialog.kind === 'beforeunload' ? {} : 'decline';
    }
    if (this.#silenced) return dialog.kind === 'beforeunload' ? {} : 'decline';
    this.#shown += 1;
    try {
      return await this.#options.ask(window, dialog);
    } catch (error) {
      log(`page dialog: ${messageOf(error)}`);
      return 'decline';
    }
  }
}

function kindOf(type: unknown): PageDialog['kind'] {
  return type === 'confirm' || type === 'prompt' || type === 'beforeunload' ? type : 'alert';
}
