/** Ties a terminal emulator to one shell. */
import { FitAddon } from '@xterm/addon-fit';
import { Terminal } from '@xterm/xterm';
import type { TerminalTab } from '../../../src/domain/terminals/terminal-tab.ts';
import { copyText } from '../../kit/copy-text.ts';
import { terminalColours } from './terminal-colours.ts';
import type { TerminalNews } from './terminal-output.ts';
import '@xterm/xterm/css/xterm.css';

const SMALLEST_SIZE = 2;
/** What is sent at once, a whole number of characters: more of a long paste would be refused. */
const PIECES = /.{1,30000}/gsu;

export interface TerminalShell {
  readonly write: (data: string) => Promise<unknown>;
  readonly resize: (cols: number, rows: number) => Promise<unknown>;
  /** What was typed didn't arrive, after all that came before had. */
  readonly onWriteFailed: () => void;
}

export class TerminalEmulator {
  readonly #place: HTMLElement;
  readonly #shell: TerminalShell;
  readonly #terminal: Terminal;
  readonly #fit = new FitAddon();
  #hasEnded: boolean;
  /** What it answers to questions of the past would reach the shell as if it had been typed. */
  #takesInput = false;
  #writeFails = false;
  #size = '';
  #resizing = false;
  #isDisposed = false;

  constructor(place: HTMLElement, { backlog, exited }: TerminalTab, shell: TerminalShell) {
    this.#place = place;
    this.#shell = shell;
    this.#hasEnded = exited;
    const font = getComputedStyle(document.documentElement).getPropertyValue('--font-code').trim();
    this.#terminal = new Terminal({
      fontFamily: font || 'Consolas, monospace',
      fontSize: 13,
      cursorBlink: true,
      scrollback: 5000,
      // Programs choose their colours for a dark background.
      minimumContrastRatio: 4.5,
      theme: terminalColours(),
    });
    this.#terminal.loadAddon(this.#fit);
    this.#terminal.open(place);
    this.#terminal.attachCustomKeyEventHandler(event => !this.#copies(event));
    this.#terminal.onData(data => this.#type(data));
    this.#terminal.write(backlog, () => {
      this.#takesInput = true;
    });
  }

  tell(news: TerminalNews): void {
    if (news.type === 'data') this.#terminal.write(news.data);
    else {
      this.#hasEnded = true;
      this.#terminal.write(`\r\n\u001b[2m[${news.code ?? '?'}]\u001b[0m\r\n`);
    }
  }

  /** Its place may have another size. */
  fit(): void {
    if (this.#place.offsetParent === null) return;
    this.#fit.fit();
    void this.#tellSize();
  }

  /** The theme may have changed since it was last seen. */
  recolour(): void {
    this.#terminal.options.theme = terminalColours();
  }

  focus(): void {
    this.#terminal.focus();
  }

  /** What a screen reader calls the place where one types. */
  name(label: string): void {
    if (this.#terminal.textarea) this.#terminal.textarea.ariaLabel = label;
  }

  dispose(): void {
    this.#isDisposed = true;
    this.#terminal.dispose();
  }

  /** Ctrl+C is the shell's. */
  #copies({ type, ctrlKey, shiftKey, code }: KeyboardEvent): boolean {
    if (!ctrlKey || !shiftKey || code !== 'KeyC') return false;
    if (type === 'keydown' && this.#terminal.hasSelection()) {
      void copyText(this.#terminal.getSelection());
    }
    return true;
  }

  async #type(data: string): Promise<void> {
    if (this.#hasEnded || !this.#takesInput) return;
    try {
      await Promise.all((data.match(PIECES) ?? []).map(piece => this.#shell.write(piece)));
      this.#writeFails = false;
    } catch {
      if (!this.#writeFails && !this.#isDisposed) this.#shell.onWriteFailed();
      this.#writeFails = true;
    }
  }

  /** One size is on its way at a time; the last one that was wanted always arrives. */
  async #tellSize(): Promise<void> {
    if (this.#resizing) return;
    this.#resizing = true;
    for (let wanted = this.#wantedSize(); wanted; wanted = this.#wantedSize()) {
      try {
        this.#size = wanted.join();
        await this.#shell.resize(...wanted);
      } catch {
        // The next change tells it again.
        this.#size = '';
        break;
      }
    }
    this.#resizing = false;
  }

  #wantedSize(): readonly [cols: number, rows: number] | null {
    if (this.#hasEnded || this.#isDisposed) return null;
    const { cols, rows } = this.#terminal;
    const size = [Math.max(cols, SMALLEST_SIZE), Math.max(rows, SMALLEST_SIZE)] as const;
    return size.join() === this.#size ? null : size;
  }
}
