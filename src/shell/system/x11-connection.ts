import { createClient, type XAnswer, type XClient, type XDisplay, type XEvent } from 'x11';
import { Emitter } from '../../shared/emitter.ts';

const ATOM_NAMES = [
  'CARDINAL',
  'ATOM',
  'STRING',
  'WINDOW',
  'WM_CLASS',
  'WM_NAME',
  'WM_NORMAL_HINTS',
  'WM_SIZE_HINTS',
  'WM_STATE',
  'WM_TRANSIENT_FOR',
  '_GTK_FRAME_EXTENTS',
  '_MOTIF_WM_HINTS',
  '_NET_ACTIVE_WINDOW',
  '_NET_CLIENT_LIST',
  '_NET_CURRENT_DESKTOP',
  '_NET_SUPPORTING_WM_CHECK',
  '_NET_WM_CM_S0',
  '_NET_WM_NAME',
  '_NET_WM_PID',
  '_NET_WM_STATE',
  '_NET_WM_STATE_FULLSCREEN',
  '_NET_WM_STATE_MAXIMIZED_HORZ',
  '_NET_WM_STATE_MAXIMIZED_VERT',
  '_NET_WM_STRUT_PARTIAL',
  '_NET_WM_WINDOW_TYPE',
  '_NET_WORKAREA',
] as const;

export type AtomName = (typeof ATOM_NAMES)[number];

/** In units of four bytes: more than any property holds. */
const WHOLE_PROPERTY = 0x1fffffff;
const SERVER_INTERPRETED = 5;
const ALL_LOCAL_USERS = 252;
const WINDOW_IS_GONE: ReadonlySet<number | undefined> = new Set([3, 9]);

/**
 * A connection to the X server whose questions are promises. Once it is lost, questions fail and
 * requests do nothing.
 */
export class X11Connection {
  readonly events = new Emitter<XEvent>();
  readonly lost = new Emitter<Error>();
  readonly root: number;
  readonly #client: XClient;
  readonly #atoms = new Map<AtomName, number>();
  readonly #unanswered = new Set<(error: Error) => void>();
  #end: Error | null = null;

  private constructor(display: XDisplay) {
    const [screen] = display.screen;
    if (screen === undefined) throw new Error('the X server has no screen');
    this.root = screen.root;
    this.#client = display.client;
    // The package lets all connections share one table, but each server has numbers of its own.
    this.#client.atoms = {};
    this.#client.on('event', event => this.events.emit(event));
    this.#client.on('end', () => this.#lose(new Error('the X server ended the connection')));
    this.#client.on('error', error => {
      if (error.error === undefined) this.#lose(error);
      else this.report(error);
    });
  }

  static async open(display: string): Promise<X11Connection> {
    const connection = await new Promise<X11Connection>((resolve, reject) => {
      const client = createClient(
        { display, disableBigRequests: true, shm: false },
        (error, ready) => {
          if (error) reject(error);
          else resolve(new X11Connection(ready));
        },
      );
      client.on('error', reject);
    });
    await Promise.all(ATOM_NAMES.map(name => connection.#learnAtom(name)));
    return connection;
  }

  atom(name: AtomName): number {
    const atom = this.#atoms.get(name);
    if (atom === undefined) throw new Error(`unknown X11 atom ${name}`);
    return atom;
  }

  ask<T>(question: (client: XClient, answer: XAnswer<T>) => void): Promise<T> {
    return new Promise((resolve, reject) => {
      if (this.#end !== null) {
        reject(this.#end);
        return;
      }
      this.#unanswered.add(reject);
      question(this.#client, (error, result) => {
        this.#unanswered.delete(reject);
        if (error) reject(error);
        else resolve(result);
        return true;
      });
    });
  }

  send(requests: (client: XClient) => void): void {
    if (this.#end === null) requests(this.#client);
  }

  listen(window: number, events: number): void {
    this.send(client => client.ChangeWindowAttributes(window, { eventMask: events }));
  }

  /** It stands in the corner of the screen and is never mapped. */
  createUnseenWindow(): number {
    const window = this.#client.AllocID();
    this.send(client =>
      client.CreateWindow(window, this.root, 0, 0, 1, 1, 0, 0, 0, 0, { overrideRedirect: true }),
    );
    return window;
  }

  /** Without this every user of the machine could see and control what the display shows. */
  admitOnlyThisUser(): void {
    this.admit(process.getuid?.());
    this.send(client => client.ChangeHosts(1, ALL_LOCAL_USERS, Buffer.alloc(0)));
  }

  admit(userId: number | undefined): void {
    const user = Buffer.from(`localuser\0#${userId}`);
    this.send(client => client.ChangeHosts(0, SERVER_INTERPRETED, user));
  }

  /** Empty when the window has no such property. */
  async readProperty(window: number, name: AtomName): Promise<Buffer> {
    const property = await this.ask<{ readonly data: Buffer }>((client, answer) =>
      client.GetProperty(0, window, this.atom(name), 0, 0, WHOLE_PROPERTY, answer),
    );
    return property.data;
  }

  async readNumbers(window: number, name: AtomName): Promise<readonly number[]> {
    return numbersOf(await this.readProperty(window, name));
  }

  /** For failures that no caller waits for. A window may close at any moment: that is none. */
  report(error: unknown): void {
    if (this.#end !== null) return;
    if (error instanceof Error && 'error' in error && WINDOW_IS_GONE.has(Number(error.error))) {
      return;
    }
    console.error('X11 request failed', error);
  }

  close(): void {
    if (this.#end !== null) return;
    this.#lose(new Error('the X11 connection is closed'));
    this.#client.terminate();
  }

  async #learnAtom(name: AtomName): Promise<void> {
    const atom = await this.ask<number>((client, answer) => client.InternAtom(false, name, answer));
    this.#atoms.set(name, atom);
  }

  #lose(error: Error): void {
    if (this.#end !== null) return;
    this.#end = error;
    for (const reject of this.#unanswered) reject(error);
    this.#unanswered.clear();
    this.lost.emit(error);
    this.events.clear();
  }
}

/** Properties of 32-bit numbers travel in the byte order that the client chose: little-endian. */
function numbersOf(data: Buffer): readonly number[] {
  return Array.from({ length: data.length >> 2 }, (_, index) => data.readUInt32LE(index * 4));
}

export function bytesOf(numbers: Iterable<number>): Buffer {
  return Buffer.from(Uint32Array.from(numbers).buffer);
}
