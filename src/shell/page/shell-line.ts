/** The bridge's end of the line to the shell. Messages keep their order, both ways. */
import { Emitter } from '../../shared/emitter.ts';
import { SerialQueue } from '../../shared/serial-queue.ts';
import type { Rectangle } from '../shell.ts';
import type { ClickedText, DrawnItem } from './drawn-menu.ts';
import { type ParcelService, seal, unseal } from './envelope.ts';
import type { BridgeMessage, FramePlace, GuestMessage, Point, ShellMessage } from './messages.ts';
import { type Packed, pack, unpack } from './packing.ts';

declare global {
  /** Given by the browser to this world alone. */
  var shellPost: (envelope: string) => void;
  /** Called by the shell. */
  var shellDeliver: (envelope: string, answerTo?: number) => void;
  var shellFile: (id: number) => File | undefined;
}

export class ShellLine {
  /** Whether the window is maximised, whenever that changes. */
  readonly maximized = new Emitter<boolean>(reportError);
  /** Words that take the place of misspelled ones. */
  readonly replacements = new Emitter<string>(reportError);
  /** What becomes of guest pages that this window shows. */
  readonly guests = new Emitter<GuestMessage>(reportError);
  readonly #parcels: ParcelService | undefined;
  readonly #order = new SerialQueue<'out' | 'in'>();
  readonly #listeners = new Map<string, Emitter<unknown>>();
  readonly #asked = new Map<number, PromiseWithResolvers<Packed>>();
  readonly #files = new Map<number, File>();
  #lastId = 0;

  constructor(parcels: ParcelService | undefined) {
    this.#parcels = parcels;
    globalThis.shellDeliver = (envelope, answerTo) => {
      this.#order
        .run('in', async () => {
          const packed = await unseal(envelope, parcels);
          if (answerTo === undefined) this.#receive(unpack(packed) as ShellMessage);
          else this.#asked.get(answerTo)?.resolve(packed);
        })
        .catch(reportError);
    };
    globalThis.shellFile = id => this.#files.get(id);
  }

  /** Packs at once: the caller may change the value afterwards. */
  post(message: BridgeMessage): Promise<void> {
    const packed = pack(message);
    return this.#order.run('out', async () => shellPost(await seal(packed, this.#parcels)));
  }

  /** The answer is left for its reader to unpack. */
  async ask(channel: string, payload: unknown): Promise<Packed> {
    return this.#untilAnswered(id => this.post({ kind: 'ask', id, channel, payload }));
  }

  on(channel: string, listener: (payload: unknown) => void): () => void {
    const listeners = this.#listeners.get(channel) ?? new Emitter(reportError);
    this.#listeners.set(channel, listeners);
    return listeners.subscribe(listener);
  }

  async pathOf(file: File): Promise<string> {
    const path = await this.#untilAnswered(id => {
      this.#files.set(id, file);
      return this.post({ kind: 'locate', id });
    });
    return String(unpack(path));
  }

  /** Where the window stands, after it went to the bounds if there are any. */
  async place(bounds?: Rectangle): Promise<FramePlace> {
    const place = await this.#untilAnswered(id => this.post({ kind: 'place', id, bounds }));
    return unpack(place) as FramePlace;
  }

  /** Where the pointer is on the screen; undefined where only the page can tell. */
  async pointer(): Promise<Point | undefined> {
    return unpack(await this.#untilAnswered(id => this.post({ kind: 'pointer', id }))) as Point;
  }

  async menuFor(place: ClickedText): Promise<readonly DrawnItem[]> {
    const items = await this.#untilAnswered(id => this.post({ kind: 'menu', id, place }));
    return unpack(items) as readonly DrawnItem[];
  }

  async #untilAnswered(ask: (id: number) => Promise<void>): Promise<Packed> {
    this.#lastId += 1;
    const id = this.#lastId;
    const answer = Promise.withResolvers<Packed>();
    this.#asked.set(id, answer);
    try {
      await ask(id);
      return await answer.promise;
    } finally {
      this.#asked.delete(id);
      this.#files.delete(id);
    }
  }

  #receive(message: ShellMessage): void {
    switch (message.kind) {
      case 'send':
        this.#listeners.get(message.channel)?.emit(message.payload);
        break;
      case 'maximized':
        this.maximized.emit(message.maximized);
        break;
      case 'replace-word':
        this.replacements.emit(message.word);
        break;
      case 'guest':
        this.guests.emit(message);
        break;
      case 'failure':
        this.#asked.get(message.id)?.reject(new Error(message.message));
    }
  }
}
