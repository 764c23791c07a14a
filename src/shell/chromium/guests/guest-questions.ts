/** What a page stops for until somebody answers: its boxes, and its wish for files. */
import type { MessageBoxOptions, OpenDialogOptions, TextQuestion } from '../../shell.ts';
import type { ChromiumWindow } from '../chromium-window.ts';
import type { ProtocolEvents } from '../protocol.ts';
import type { ProtocolSession } from '../protocol-connection.ts';

export interface GuestDialogs {
  readonly accept: string;
  readonly cancel: string;
  messageBox(options: MessageBoxOptions, owner: ChromiumWindow): Promise<number>;
  askText(question: TextQuestion, owner: ChromiumWindow): Promise<string | null>;
  openDialog(options: OpenDialogOptions, owner: ChromiumWindow): Promise<readonly string[]>;
}

type PageDialog = ProtocolEvents['Page.javascriptDialogOpening'];

export class GuestQuestions {
  readonly #session: ProtocolSession;
  readonly #dialogs: GuestDialogs;
  readonly #window: () => ChromiumWindow | undefined;
  readonly #note: (text: string) => void;
  readonly #ownAddress: (url: string) => string;
  /** Ends the question that the user has before them. */
  #dismiss = () => {};

  /** `window` shows the page; without one nobody can be asked, and `note` keeps what it was. */
  constructor(
    session: ProtocolSession,
    dialogs: GuestDialogs,
    window: () => ChromiumWindow | undefined,
    note: (text: string) => void,
    ownAddress: (url: string) => string,
  ) {
    this.#session = session;
    this.#dialogs = dialogs;
    this.#window = window;
    this.#note = note;
    this.#ownAddress = ownAddress;
    session.on('Page.javascriptDialogOpening', dialog => void this.#answer(dialog));
  }

  /** Also for frames with a process of their own. */
  offerFiles(session: ProtocolSession): void {
    session.tell('Page.setInterceptFileChooserDialog', { enabled: true });
    session.on('Page.fileChooserOpened', async ({ mode, backendNodeId }) => {
      const window = this.#window();
      if (!window || backendNodeId === undefined) return;
      const wanted = { select: 'files', several: mode === 'selectMultiple' } as const;
      const files = await this.#dialogs.openDialog(wanted, window).catch(() => []);
      if (files.length > 0) session.tell('DOM.setFileInputFiles', { files, backendNodeId });
    });
  }

  /** The page has left its window. */
  dismiss(): void {
    this.#dismiss();
  }

  async #answer(dialog: PageDialog): Promise<void> {
    // A page that is to go may go.
    if (dialog.type === 'beforeunload') {
      this.#session.tell('Page.handleJavaScriptDialog', { accept: true });
      return;
    }
    const window = this.#window();
    const dismissed = new Promise<null>(resolve => {
      this.#dismiss = () => resolve(null);
    });
    const answer = window
      ? await Promise.race([this.#ask(dialog, window).catch(() => null), dismissed])
      : null;
    if (answer === null && !this.#window()) {
      this.#note(
        `The page showed a dialog (${dialog.type}), which was dismissed: ${dialog.message}`,
      );
    }
    this.#session.tell('Page.handleJavaScriptDialog', {
      accept: answer !== null,
      ...(answer !== null && { promptText: answer }),
    });
  }

  /** Null when the user refused. */
  async #ask(
    { type, message, url, defaultPrompt: text = '' }: PageDialog,
    window: ChromiumWindow,
  ): Promise<string | null> {
    const { accept, cancel } = this.#dialogs;
    const title = URL.parse(this.#ownAddress(url))?.host ?? '';
    if (type === 'prompt') {
      return this.#dialogs.askText({ title, message, text, accept, cancel }, window);
    }
    const buttons = type === 'confirm' ? [accept, cancel] : [accept];
    const kind = type === 'confirm' ? 'question' : 'info';
    const box = { kind, title, message, buttons, cancelButton: buttons.length - 1 } as const;
    return (await this.#dialogs.messageBox(box, window)) === 0 ? '' : null;
  }
}
