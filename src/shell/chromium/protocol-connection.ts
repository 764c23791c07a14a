/** Talks to a browser over the two pipes that it was started with. */
import type { Readable, Writable } from 'node:stream';
import { Emitter } from '../../shared/emitter.ts';
import type { ProtocolCommands, ProtocolEvents } from './protocol.ts';

export interface ProtocolEvent {
  readonly method: string;
  readonly params: unknown;
}

interface ProtocolMessage extends ProtocolEvent {
  readonly id?: number;
  readonly sessionId?: string;
  readonly result?: unknown;
  readonly error?: { readonly message: string };
}

interface Waiting {
  readonly method: string;
  readonly resolve: (result: unknown) => void;
  readonly reject: (error: Error) => void;
}

const END_OF_MESSAGE = 0;
/** A new window goes through several documents before its page stands. */
const EVALUATE_ATTEMPTS = 5;

export class ProtocolConnection {
  /** Speaks for the whole browser; every page has a session of its own. */
  readonly browser = new ProtocolSession(this, undefined);
  readonly #input: Writable;
  readonly #sessions = new Map<string | undefined, ProtocolSession>([[undefined, this.browser]]);
  readonly #waiting = new Map<number, Waiting>();
  #lastId = 0;
  #ended = false;

  constructor(input: Writable, output: Readable) {
    this.#input = input;
    // The browser may be gone while we write: its end is told by `output`.
    input.on('error', () => {});
    let begun: Buffer[] = [];
    output.on('data', (chunk: Buffer) => {
      let from = 0;
      let end = chunk.indexOf(END_OF_MESSAGE);
      while (end >= 0) {
        begun.push(chunk.subarray(from, end));
        this.#receive(JSON.parse(Buffer.concat(begun).toString()));
        begun = [];
        from = end + 1;
        end = chunk.indexOf(END_OF_MESSAGE, from);
      }
      if (from < chunk.length) begun.push(chunk.subarray(from));
    });
    output.on('error', () => this.#end());
    output.on('close', () => this.#end());
  }

  session(id: string): ProtocolSession {
    const session = this.#sessions.get(id) ?? new ProtocolSession(this, id);
    this.#sessions.set(id, session);
    return session;
  }

  send(sessionId: string | undefined, method: string, params: unknown): Promise<unknown> {
    return new Promise((resolve, reject) => {
      if (this.#ended) {
        reject(new Error(`${method}: the browser has ended`));
        return;
      }
      this.#lastId += 1;
      this.#waiting.set(this.#lastId, { method, resolve, reject });
      this.#input.write(`${JSON.stringify({ id: this.#lastId, method, params, sessionId })}\0`);
    });
  }

  #receive(message: ProtocolMessage): void {
    if (message.id === undefined) {
      if (message.method === 'Target.detachedFromTarget') this.#forget(message.params);
      this.#sessions.get(message.sessionId)?.events.emit(message);
      return;
    }
    const waiting = this.#waiting.get(message.id);
    this.#waiting.delete(message.id);
    if (message.error) waiting?.reject(new Error(`${waiting.method}: ${message.error.message}`));
    else waiting?.resolve(message.result);
  }

  #forget(params: unknown): void {
    if (params instanceof Object && 'sessionId' in params) {
      this.#sessions.delete(String(params.sessionId));
    }
  }

  #end(): void {
    if (this.#ended) return;
    this.#ended = true;
    const waiting = [...this.#waiting.values()];
    this.#waiting.clear();
    for (const { method, reject } of waiting) reject(new Error(`${method}: the browser has ended`));
    // Of its pages nobody else tells that they have gone with it.
    for (const session of this.#sessions.values()) {
      session.events.emit({ method: 'Inspector.detached', params: {} });
    }
  }
}

export class ProtocolSession {
  readonly events = new Emitter<ProtocolEvent>();
  readonly #connection: ProtocolConnection;
  readonly #id: string | undefined;

  constructor(connection: ProtocolConnection, id: string | undefined) {
    this.#connection = connection;
    this.#id = id;
  }

  /** The browser that we started answers as its protocol says: here its answers get their types. */
  send<Method extends keyof ProtocolCommands>(
    method: Method,
    ...[params]: ProtocolCommands[Method][0] extends undefined
      ? []
      : [params: ProtocolCommands[Method][0]]
  ): Promise<ProtocolCommands[Method][1]> {
    return this.#connection.send(this.#id, method, params) as Promise<ProtocolCommands[Method][1]>;
  }

  /** A command whose failure only says that the page or the browser has gone meanwhile. */
  tell<Method extends keyof ProtocolCommands>(
    ...command: Parameters<typeof this.send<Method>>
  ): void {
    this.send(...command).catch(() => {});
  }

  /**
   * The value of an expression in the page's main frame. It must not change anything: whenever a new
   * document comes just then, the question goes with the old one and is asked again.
   */
  async evaluate(expression: string, attempts = EVALUATE_ATTEMPTS): Promise<unknown> {
    try {
      const question = { expression, returnByValue: true };
      const { result } = await this.send('Runtime.evaluate', question);
      return result.value;
    } catch (error) {
      if (attempts === 1) throw error;
      return this.evaluate(expression, attempts - 1);
    }
  }

  /** The session of something that this one has attached to. */
  attached(id: string): ProtocolSession {
    return this.#connection.session(id);
  }

  /** Any command, also those that the shell itself has no use for. */
  sendRaw(method: string, params?: object): Promise<unknown> {
    return this.#connection.send(this.#id, method, params);
  }

  /** Gives the function that ends it. */
  on<Method extends keyof ProtocolEvents>(
    method: Method,
    listener: (params: ProtocolEvents[Method]) => void,
  ): () => void {
    return this.events.subscribe(event => {
      if (event.method === method) listener(event.params as ProtocolEvents[Method]);
    });
  }
}
