/** The port calls of a page on their way to its host: those that wait, and those under way. */
import { isPortErrorCode, VerdalError } from '../../src/domain/ports/port-errors.ts';
import type { WindowFrame } from '../../src/shared/web-host/web-host-protocol.ts';
import type { IncomingFrame } from './host-connection.ts';

/** How many calls a host gets at once, until it says that these are too many. */
const CALLS_MAX = 64;

interface Call {
  readonly id: number;
  readonly method: string;
  readonly args: readonly unknown[];
  readonly resolve: (value: unknown) => void;
  readonly reject: (error: unknown) => void;
}

export class HostCalls {
  readonly #send: (frame: WindowFrame) => void;
  /** What the host can't do fails here: an older one would do half of it. */
  readonly #refusal: (method: string) => VerdalError | null;
  readonly #waiting: Call[] = [];
  readonly #underWay = new Map<number, Call>();
  #window = CALLS_MAX;
  #connected = false;
  #lastId = 0;

  constructor(send: (frame: WindowFrame) => void, refusal: (method: string) => VerdalError | null) {
    this.#send = send;
    this.#refusal = refusal;
  }

  /** Waits for the host, however long that takes. */
  call(method: string, args: readonly unknown[]): Promise<unknown> {
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    this.#waiting.push({ id: ++this.#lastId, method, args, resolve, reject });
    this.#pump();
    return promise;
  }

  connected(): void {
    this.#connected = true;
    this.#window = CALLS_MAX;
    this.#pump();
  }

  /** The host may or may not have done what was under way: none of it is sent again. */
  dropped(): void {
    this.#connected = false;
    const lost = [...this.#underWay.values()];
    this.#underWay.clear();
    for (const { reject } of lost) reject(new VerdalError('host-call-outcome-unknown'));
  }

  close(): void {
    this.dropped();
    for (const { reject } of this.#waiting.splice(0)) {
      reject(new VerdalError('host-connection-closed'));
    }
  }

  answered({ id, ok, value, error, errorCode }: IncomingFrame): void {
    const call = typeof id === 'number' ? this.#underWay.get(id) : undefined;
    if (call) {
      this.#underWay.delete(call.id);
      if (ok === true) call.resolve(value);
      else if (error === 'host-too-many-calls') this.#putOff(call);
      else call.reject(failure(error, errorCode));
    }
    this.#pump();
  }

  #putOff(call: Call): void {
    this.#window = Math.min(this.#window, Math.max(1, this.#underWay.size));
    this.#waiting.unshift(call);
  }

  #pump(): void {
    while (this.#connected && this.#underWay.size < this.#window) {
      const call = this.#waiting.shift();
      if (!call) return;
      const refusal = this.#refusal(call.method);
      if (refusal) call.reject(refusal);
      else this.#start(call);
    }
  }

  #start(call: Call): void {
    const { id, method, args, reject } = call;
    this.#underWay.set(id, call);
    try {
      this.#send({ type: 'call', id, method, args, strictLimits: true });
    } catch (error) {
      this.#underWay.delete(id);
      reject(error);
    }
  }
}

function failure(error: unknown, code: unknown): Error {
  const message = typeof error === 'string' ? error : '';
  return isPortErrorCode(code) ? new VerdalError(code, message) : new Error(message);
}
