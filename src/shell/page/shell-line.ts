/** The bridge's end of the line to the shell. Messages keep their order, both ways. */
import { Emitter } from '../../shared/emitter.ts';
import { SerialQueue } from '../../shared/serial-queue.ts';
import type { Rectangle } from '../shell.ts';
import { type ParcelService, seal, unseal } from './envelope.ts';
import type { BridgeMessage, FramePlace, Point, ShellMessage } from './messages.ts';
import { pack } from './packing.ts';

declare global {
  /** Given by the browser to this world alone. */
  var shellPost: (envelope: string) => void;
  /** Called by the shell. */
  var shellDeliver: (envelope: string) => void;
  var shellFile: (id: number) => File | undefined;
}

export class ShellLine {
  /** Whether the window is maximised, whenever that changes. */
  readonly maximized = new Emitter<boolean>(reportError);
  readonly #parcels: ParcelService | undefined;
  readonly #order = new SerialQueue<'out' | 'in'>();
  readonly #listeners = new Map<string, Emitter<unknown>>();
  readonly #asked = new Map<number, PromiseWithResolvers<unknown>>();
  readonly #files = new Map<number, File>();
  #lastId = 0;

  constructor(parcels: ParcelService | undefined) {
    this.#parcels = parcels;
    globalThis.shellDeliver = envelope => {
      this.#order
        .run('in', async () => this.#receive((await unseal(envelope, parcels)) as ShellMessage))
        .catch(reportError);
    };
    globalThis.shellFile = id => this.#files.get(id);
  }

  /** Packs at once: the caller may change the value afterwards. */
  post(message: BridgeMessage): Promise<void> {
    const packed = pack(message);
    return this.#order.run('out', async () => shellPost(await seal(packed, this.#parcels)));
  }

  async ask(channel: string, payload: unknown): Promise<unknown> {
    return this.#untilAnswered(id => this.post({ kind: 'ask', id, channel, payload }));
  }

  on(channel: string, listener: (payload: unknown) => void): () => void {
    const listeners = this.#listeners.get(channel) ?? new Emitter(reportError);
    this.#listeners.set(channel, listeners);
    return listeners.subscribe(listener);
  }

  async pathOf(file: File): Promise<string> {
    return String(
      await this.#untilAnswered(id => {
        this.#files.set(id, file);
        return this.post({ kind: 'locate', id });
      }),
    );
  }

  /** Where the window stands, after it went to the bounds if there are any. */
  async place(bounds?: Rectangle): Promise<FramePlace> {
    return (await this.#untilAnswered(id =>
      this.post({ kind: 'place', id, bounds }),
    )) as FramePlace;
  }

  /** Where the pointer is on the screen; undefined where only the page can tell. */
  async pointer(): Promise<Point | undefined> {
    return (await this.#untilAnswered(id => this.post({ kind: 'pointer', id }))) as Point;
  }

  async #untilAnswered(ask: (id: number) => Promise<void>): Promise<unknown> {
    this.#lastId += 1;
    const id = this.#lastId;
    const answer = Promise.withResolvers<unknown>();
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
      case 'answer':
        this.#asked.get(message.id)?.resolve(message.value);
        break;
      case 'failure':
        this.#asked.get(message.id)?.reject(new Error(message.message));
    }
  }
}
