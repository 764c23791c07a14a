/** Our end of the line to the bridges of one page. */

import { SerialQueue } from '../../shared/serial-queue.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import type { ParcelService } from '../page/envelope.ts';
import { seal, unseal } from '../page/envelope.ts';
import { type BridgeMessage, SHELL_FUNCTIONS, type ShellMessage } from '../page/messages.ts';
import { type Packed, pack, unpack } from '../page/packing.ts';
import type { PageFrame, PageFrames } from './page-frames.ts';
import type { PageServer } from './page-server.ts';
import type { ProtocolSession } from './protocol-connection.ts';

/**
 * The browser reads, copies and compiles what a message to the page says, which takes several times as
 * long as to fetch it. What the page says goes by itself for longer: a page that closes leaves no parcel.
 */
const PARCEL_FROM_CHARACTERS = 32_768;

export interface BridgeCall {
  readonly message: BridgeMessage;
  readonly frame: PageFrame;
  /** The script context that the message came from. */
  readonly context: number;
}

export class PageBridge {
  readonly #session: ProtocolSession;
  readonly #frames: PageFrames;
  readonly #server: PageServer;
  readonly #onCall: (call: BridgeCall) => unknown;
  readonly #order = new SerialQueue<'in' | 'out'>();
  /** The main frame's bridge, while there is one that listens. */
  #main: number | undefined;
  /** What was sent to a page whose bridge has yet to run; nothing where none will. */
  #kept: Packed[] | undefined = [];

  constructor(
    session: ProtocolSession,
    frames: PageFrames,
    server: PageServer,
    onCall: (call: BridgeCall) => unknown,
  ) {
    this.#session = session;
    this.#frames = frames;
    this.#server = server;
    this.#onCall = onCall;
    session.on('Runtime.bindingCalled', ({ name, payload, executionContextId: context }) => {
      const frame = this.#frames.ofBridge(context);
      if (!frame) return;
      if (name === SHELL_FUNCTIONS.post) this.#receive(payload, frame, context);
      else if (frame.main) this.#welcome(context);
    });
    session.on('Runtime.executionContextDestroyed', ({ executionContextId }) => {
      if (executionContextId === this.#main) this.#expectPage();
    });
    session.on('Runtime.executionContextsCleared', () => this.#expectPage());
  }

  /** To the main frame, now or once its bridge runs. */
  send(message: ShellMessage): void {
    const packed = pack(message);
    if (this.#main === undefined) this.#kept?.push(packed);
    else this.#deliver(packed, this.#main);
  }

  /** Settles when all that the page has said until now has reached its listeners. */
  async heard(): Promise<void> {
    await this.#order.run('in', () => {});
  }

  /** A bridge that has not run by then has failed. */
  onPageLoaded(): void {
    if (this.#main === undefined) this.#kept = undefined;
  }

  onPageGone(): void {
    this.#main = undefined;
    this.#kept = undefined;
  }

  #expectPage(): void {
    this.#main = undefined;
    this.#kept ??= [];
  }

  #welcome(context: number): void {
    this.#main = context;
    // Browsers let a page object to its closing only after the user has touched it.
    this.#session.tell('Runtime.evaluate', { expression: '0', userGesture: true });
    for (const packed of this.#kept?.splice(0) ?? []) this.#deliver(packed, context);
  }

  #receive(envelope: string, frame: PageFrame, context: number): void {
    this.#order
      .run('in', async () => {
        const message = unpack(await unseal(envelope, this.#server.parcels)) as BridgeMessage;
        this.#answer({ message, frame, context }).catch(error => {
          console.error('a message of a page has failed', error);
        });
      })
      .catch(error => console.error('a message of a page was lost', error));
  }

  async #answer(call: BridgeCall): Promise<void> {
    const { message, context } = call;
    const id = 'id' in message ? message.id : undefined;
    try {
      const value = await this.#onCall(call);
      if (id !== undefined) this.#deliver(pack(value), context, id);
    } catch (error) {
      if (id === undefined) throw error;
      const failure: ShellMessage = { kind: 'failure', id, message: messageOf(error) };
      this.#deliver(pack(failure), context);
    }
  }

  /** Only the pages that we serve can take parcels. */
  get #parcels(): ParcelService | undefined {
    const address = this.#server.parcelAddress(this.#frames.mainUrl);
    return address === undefined ? undefined : this.#server.parcels;
  }

  #deliver(packed: Packed, context: number, answerTo?: number): void {
    void this.#order.run('out', async () => {
      const envelope = await seal(packed, this.#parcels, PARCEL_FROM_CHARACTERS);
      this.#session.tell('Runtime.callFunctionOn', {
        functionDeclaration: 'function(envelope, answerTo) { shellDeliver(envelope, answerTo) }',
        executionContextId: context,
        arguments: [{ value: envelope }, { value: answerTo }],
      });
    });
  }
}
