import type { XPointer } from 'x11';
import type { Screens } from '../shell.ts';
import { X11Connection } from './x11-connection.ts';
import { readScreens } from './x11-monitors.ts';
import { X11Window } from './x11-window.ts';
import { classMark, searchWindow } from './x11-window-search.ts';

const SEARCH_LIMIT_MS = 30_000;

/** The windows and monitors of an X11 desktop, seen from outside the programs that own them. */
export class X11Desktop {
  readonly #display: string;
  readonly #connection: X11Connection;
  readonly #shelter: number;

  private constructor(display: string, connection: X11Connection) {
    this.#display = display;
    this.#connection = connection;
    this.#shelter = connection.createUnseenWindow();
  }

  static async connect(display: string): Promise<X11Desktop> {
    return new X11Desktop(display, await X11Connection.open(display));
  }

  /**
   * Waits for the window whose WM_CLASS instance holds the token. Asked before its program starts,
   * it gives the window some 50 ms before anything of it can be seen.
   */
  async findWindow(classToken: string, limitMs = SEARCH_LIMIT_MS): Promise<X11Window> {
    const search = await X11Connection.open(this.#display);
    try {
      const id = await searchWindow(search, classMark(classToken), limitMs);
      return new X11Window(this.#connection, this.#shelter, id);
    } finally {
      search.close();
    }
  }

  /** In pixels of the X server, whatever scale programs draw at. */
  screens(): Promise<Screens> {
    return readScreens(this.#connection);
  }

  /** Where the pointer is now, in the same pixels. */
  async pointer(): Promise<{ readonly x: number; readonly y: number }> {
    const { rootX, rootY } = await this.#connection.ask<XPointer>((client, answer) =>
      client.QueryPointer(this.#connection.root, answer),
    );
    return { x: rootX, y: rootY };
  }

  /** Closes the hidden windows too, so that none appears without its keeper. */
  close(): void {
    this.#connection.close();
  }
}
