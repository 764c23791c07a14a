import { eventMask, type XEvent, type XTranslation } from 'x11';
import { Emitter } from '../../shared/emitter.ts';
import { type AtomName, bytesOf, type X11Connection } from './x11-connection.ts';
import { KeptProperties } from './x11-kept-properties.ts';

/** What the task bar and the window switcher show of a window. */
export interface WindowIdentity {
  readonly name: string;
  readonly className: string;
}

const WINDOW_EVENTS = eventMask.StructureNotify | eventMask.PropertyChange | eventMask.FocusChange;
const WINDOW_MANAGER_EVENTS = eventMask.SubstructureRedirect | eventMask.SubstructureNotify;
const CHANGES: ReadonlySet<string | undefined> = new Set([
  'ConfigureNotify',
  'MapNotify',
  'UnmapNotify',
  'FocusIn',
  'FocusOut',
]);
/** Its place and size are the user's choice, and its minimum counts. */
const SIZE_HINTS = 1 | 2 | 16;
const SIZE_HINTS_WORDS = 18;
const MAXIMIZED_STATES = ['_NET_WM_STATE_MAXIMIZED_VERT', '_NET_WM_STATE_MAXIMIZED_HORZ'] as const;
const SIZE_STATES = [...MAXIMIZED_STATES, '_NET_WM_STATE_FULLSCREEN'] as const;
/** Five words: the first says that the third, the decorations, counts. */
const NO_FRAME = [2, 0, 0, 0, 0];
/** Window managers may refuse a program that takes the focus, but never a pager. */
const FROM_A_PAGER = 2;
const WINDOW_MANAGER_LIMIT_MS = 1000;
/** One that is there may only be slow: this many times the limit. */
const WINDOW_MANAGER_PATIENCE = 20;

/**
 * A window of another program that we dress, hide and show. Calls take effect in their order, and
 * their promises never reject: a window may be gone at any moment.
 *
 * A window that its program has yet to show cannot be kept from that. It is hidden inside the
 * `shelter`, a window of ours that never reaches the screen, where its program maps it and draws.
 */
export class X11Window {
  /** Moved, resized, mapped, unmapped, focused, blurred, or in another state. */
  readonly changed = new Emitter<void>();
  readonly id: number;
  readonly #connection: X11Connection;
  readonly #shelter: number;
  readonly #properties: KeptProperties;
  readonly #managed = new Emitter<boolean>();
  readonly #stopListening: () => void;
  #lastStep: Promise<void> = Promise.resolve();
  #hidden: 'no' | 'withdrawn' | 'sheltered' = 'no';

  constructor(connection: X11Connection, shelter: number, id: number) {
    this.id = id;
    this.#connection = connection;
    this.#shelter = shelter;
    this.#properties = new KeptProperties(connection, id);
    this.#stopListening = connection.events.subscribe(event => {
      if (event.wid === id) this.#onEvent(event).catch(error => connection.report(error));
    });
    connection.listen(id, WINDOW_EVENTS);
  }

  /** For good, also when its program asks for a frame again. */
  removeFrame(): Promise<void> {
    return this.#inOrder(() => {
      const data = bytesOf(NO_FRAME);
      this.#properties.keep({
        name: '_MOTIF_WM_HINTS',
        type: '_MOTIF_WM_HINTS',
        format: 32,
        data,
      });
    });
  }

  setIdentity({ name, className }: WindowIdentity): Promise<void> {
    return this.#inOrder(() => {
      const names = Buffer.from(`${name}\0${className}\0`, 'latin1');
      this.#properties.keep({ name: 'WM_CLASS', type: 'STRING', format: 8, data: names });
    });
  }

  /** For window managers, which also let the user resize windows. */
  setMinimumSize(width: number, height: number): Promise<void> {
    return this.#inOrder(() => {
      const hints = new Array<number>(SIZE_HINTS_WORDS).fill(0);
      hints.splice(0, 7, SIZE_HINTS, 0, 0, 0, 0, width, height);
      const data = bytesOf(hints);
      this.#properties.keep({ name: 'WM_NORMAL_HINTS', type: 'WM_SIZE_HINTS', format: 32, data });
    });
  }

  /** Off the screen and the task bar, whatever its program does, until `show`. */
  hide(): Promise<void> {
    return this.#inOrder(async () => {
      if (this.#hidden !== 'no') return;
      if (await this.#isManaged()) {
        this.#hidden = 'withdrawn';
        await this.#keepSizeStates();
        // Shown before it is let go, it would stay off the screen: the manager takes both for one.
        const released = this.#untilManaged(
          false,
          WINDOW_MANAGER_LIMIT_MS * WINDOW_MANAGER_PATIENCE,
        );
        this.#withdraw();
        await released;
      } else {
        this.#hidden = 'sheltered';
        await this.#moveTo(this.#shelter);
      }
    });
  }

  /** Where and as large as it was, maximised if it was or if that is asked now. */
  show(maximized = false): Promise<void> {
    return this.#inOrder(async () => {
      if (this.#hidden === 'no') return;
      if (maximized) this.#keepStates(MAXIMIZED_STATES);
      if (this.#hidden === 'sheltered') {
        this.#connection.send(client => client.UnmapWindow(this.id));
        await this.#moveTo(this.#connection.root);
      }
      this.#hidden = 'no';
      this.#properties.release('_NET_WM_STATE');
      for (let tries = 0; tries < WINDOW_MANAGER_PATIENCE; tries += 1) {
        const taken = this.#untilManaged(true);
        this.#connection.send(client => client.MapWindow(this.id));
        await taken;
        if ((await this.#isManaged()) || !(await this.#hasManager())) break;
      }
    });
  }

  /** Raises and focuses the window, also from minimised. */
  activate(): Promise<void> {
    return this.#inOrder(() => {
      const { root } = this.#connection;
      const message = this.#connection.atom('_NET_ACTIVE_WINDOW');
      this.#connection.send(client =>
        client.SendClientMessage(root, this.id, message, 32, [FROM_A_PAGER, 0, 0]),
      );
    });
  }

  #inOrder(step: () => void | Promise<void>): Promise<void> {
    this.#lastStep = this.#lastStep.then(step).catch(error => this.#connection.report(error));
    return this.#lastStep;
  }

  async #onEvent({ name, atom }: XEvent): Promise<void> {
    if (name === 'DestroyNotify') this.#stopListening();
    else if (CHANGES.has(name)) this.changed.emit();
    else if (name === 'PropertyNotify' && atom !== undefined) await this.#onProperty(atom);
  }

  async #onProperty(atom: number): Promise<void> {
    if (atom === this.#connection.atom('WM_STATE')) {
      const managed = await this.#isManaged();
      // Its program showed it again, or the window manager was at it when it was hidden.
      if (managed && this.#hidden !== 'no') this.#withdraw();
      this.#managed.emit(managed);
    } else if (atom === this.#connection.atom('_NET_WM_STATE')) {
      this.changed.emit();
    }
    await this.#properties.onChange(atom);
  }

  /** The window manager marks the windows that it shows or holds minimised. */
  async #isManaged(): Promise<boolean> {
    const [state = 0] = await this.#connection.readNumbers(this.id, 'WM_STATE');
    return state !== 0;
  }

  async #hasManager(): Promise<boolean> {
    const { root } = this.#connection;
    return (await this.#connection.readNumbers(root, '_NET_SUPPORTING_WM_CHECK')).length > 0;
  }

  /** Without a window manager it waits in vain, but not for long. */
  #untilManaged(wanted: boolean, limitMs = WINDOW_MANAGER_LIMIT_MS): Promise<void> {
    return new Promise(resolve => {
      const end = () => {
        clearTimeout(limit);
        stopListening();
        resolve();
      };
      const limit = setTimeout(end, limitMs);
      const stopListening = this.#managed.subscribe(managed => {
        if (managed === wanted) end();
      });
    });
  }

  /** A minimised window is unmapped already, so the window manager needs this event to let go. */
  #withdraw(): void {
    const { root } = this.#connection;
    this.#connection.send(client => {
      client.UnmapWindow(this.id);
      client.SendEvent(root, 0, WINDOW_MANAGER_EVENTS, {
        name: 'UnmapNotify',
        event: root,
        wid: this.id,
      });
    });
  }

  /** To the same place on the screen: the shelter stands in its corner. */
  async #moveTo(parent: number): Promise<void> {
    const { root } = this.#connection;
    const { destX, destY } = await this.#connection.ask<XTranslation>((client, answer) =>
      client.TranslateCoordinates(this.id, root, 0, 0, answer),
    );
    this.#connection.send(client => client.ReparentWindow(this.id, parent, destX, destY));
  }

  /** Window managers forget the state of a window that they let go, and its program would follow. */
  async #keepSizeStates(): Promise<void> {
    const states = await this.#connection.readNumbers(this.id, '_NET_WM_STATE');
    const kept = SIZE_STATES.filter(name => states.includes(this.#connection.atom(name)));
    if (kept.length > 0) this.#keepStates(kept);
  }

  #keepStates(names: readonly AtomName[]): void {
    const data = bytesOf(names.map(name => this.#connection.atom(name)));
    this.#properties.keep({ name: '_NET_WM_STATE', type: 'ATOM', format: 32, data });
  }
}
