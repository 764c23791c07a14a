/**
 * Lets two scripts of one document that run in worlds apart call each other's functions. The
 * document is all that they share: the detail of an event crosses at once and as a copy, which
 * functions cannot do, so these cross as numbers.
 */
import { type Packed, unpack } from './packing.ts';

type Message =
  | { readonly call: number; readonly input: Copy }
  | { readonly promise: number; readonly outcome: Outcome }
  | { readonly forgotten: number };

type Outcome =
  | { readonly value: Copy }
  /** Of an unopened value, whose text has come just before. */
  | Pick<Packed, 'bytes'>
  | { readonly error: unknown }
  | { readonly promise: number };

/** A value without its functions, and where they belong in it. */
interface Copy {
  readonly content: unknown;
  readonly functions: readonly FunctionPlace[];
}

interface FunctionPlace {
  readonly path: readonly string[];
  readonly id: number;
}

export type LinkedFunction = (...input: readonly unknown[]) => unknown;

/**
 * A result that crosses as its text and is unpacked on the other side: copying the many objects of
 * a long chat takes four times as long as reading them.
 */
export class Unopened {
  readonly packed: Packed;

  constructor(packed: Packed) {
    this.packed = packed;
  }
}

const FIRST_FUNCTION = 0;

export class WorldLink {
  readonly #outgoing: string;
  readonly #offered = new Map<number, LinkedFunction>();
  readonly #promises = new Map<number, PromiseWithResolvers<unknown>>();
  /** Tells the other side which of its functions nothing here can call any more. */
  readonly #unused = new FinalizationRegistry<number>(id => this.#post({ forgotten: id }));
  #lastId = FIRST_FUNCTION;
  #outcome: Outcome | null = null;
  #text = '';

  /** Both sides know the secret, and each has a role. The other side can call `first` at once. */
  constructor(secret: string, role: 'page' | 'bridge', first: LinkedFunction) {
    const other = role === 'page' ? 'bridge' : 'page';
    this.#outgoing = `${secret}-${other}`;
    this.#offered.set(FIRST_FUNCTION, first);
    const incoming = `${secret}-${role}`;
    listen(incoming, message => this.#receive(message as Message | null));
    listen(`${incoming}-outcome`, outcome => {
      this.#outcome = outcome as Outcome | null;
    });
    document.addEventListener(`${incoming}-text`, event => {
      if (event instanceof InputEvent) this.#text = event.data ?? '';
    });
  }

  /** Calls the first function of the other side. */
  callFirst(...input: readonly unknown[]): unknown {
    return this.#call(FIRST_FUNCTION, input);
  }

  #call(id: number, input: readonly unknown[]): unknown {
    this.#outcome = null;
    this.#post({ call: id, input: this.#copy(input) });
    return this.#open(this.#outcome);
  }

  #post(message: Message): void {
    dispatch(this.#outgoing, message);
  }

  #receive(message: Message | null): void {
    if (message === null) this.#answer({ error: new TypeError('this value cannot be copied') });
    else if ('call' in message) this.#answer(this.#run(message));
    else if ('promise' in message) this.#settle(message.promise, message.outcome);
    else this.#offered.delete(message.forgotten);
  }

  #answer(outcome: Outcome): void {
    dispatch(`${this.#outgoing}-outcome`, outcome);
  }

  #run({ call, input }: { call: number; input: Copy }): Outcome {
    try {
      const result = this.#offered.get(call)?.(...(this.#restore(input) as readonly unknown[]));
      if (!(result instanceof Promise)) return this.#outcomeOf(result);
      const promise = this.#nextId();
      result.then(
        value => this.#report(promise, this.#outcomeOf(value)),
        error => this.#report(promise, { error }),
      );
      return { promise };
    } catch (error) {
      return { error };
    }
  }

  #outcomeOf(result: unknown): Outcome {
    if (!(result instanceof Unopened)) return { value: this.#copy(result) };
    const { text, bytes } = result.packed;
    // The worlds share the data of such an event, while a detail would be copied twice.
    document.dispatchEvent(new InputEvent(`${this.#outgoing}-text`, { data: text }));
    return { bytes };
  }

  /** What cannot be copied arrives as nothing, and the other side then answers with the failure. */
  #report(promise: number, outcome: Outcome): void {
    this.#outcome = null;
    this.#post({ promise, outcome });
    if (this.#outcome !== null) this.#post({ promise, outcome: this.#outcome });
  }

  #open(outcome: Outcome | null): unknown {
    if (outcome === null) throw new TypeError('this value cannot be copied');
    if ('error' in outcome) throw outcome.error;
    if ('value' in outcome) return this.#restore(outcome.value);
    if ('bytes' in outcome) return unpack({ text: this.#takeText(), bytes: outcome.bytes });
    const promise = Promise.withResolvers();
    this.#promises.set(outcome.promise, promise);
    return promise.promise;
  }

  #takeText(): string {
    const text = this.#text;
    this.#text = '';
    return text;
  }

  #settle(id: number, outcome: Outcome): void {
    const promise = this.#promises.get(id);
    this.#promises.delete(id);
    if ('error' in outcome) promise?.reject(outcome.error);
    else promise?.resolve(this.#open(outcome));
  }

  #copy(value: unknown): Copy {
    const functions: FunctionPlace[] = [];
    const content = withoutFunctions(value, [], (path, offered) => {
      const id = this.#nextId();
      this.#offered.set(id, offered);
      functions.push({ path, id });
    });
    return { content, functions };
  }

  #restore({ content, functions }: Copy): unknown {
    const root = { content } as Record<string, unknown>;
    for (const { path, id } of functions) {
      const linked: LinkedFunction = (...input) => this.#call(id, input);
      this.#unused.register(linked, id);
      const way = ['content', ...path];
      const last = way.pop() ?? '';
      const holder = way.reduce((at, key) => at[key] as Record<string, unknown>, root);
      holder[last] = linked;
    }
    return root.content;
  }

  #nextId(): number {
    this.#lastId += 1;
    return this.#lastId;
  }
}

/** Copies only what holds a function. One path serves the whole walk: there may be many values. */
function withoutFunctions(
  value: unknown,
  path: string[],
  take: (path: readonly string[], taken: LinkedFunction) => void,
): unknown {
  if (typeof value === 'function') {
    take([...path], value as LinkedFunction);
    return null;
  }
  if (!isPlain(value)) return value;
  let copy: Record<string, unknown> | undefined;
  for (const key of Object.keys(value)) {
    path.push(key);
    const item = withoutFunctions(value[key], path, take);
    path.pop();
    if (Object.is(item, value[key])) continue;
    copy ??= (Array.isArray(value) ? [...value] : { ...value }) as Record<string, unknown>;
    copy[key] = item;
  }
  return copy ?? value;
}

function isPlain(value: unknown): value is Record<string, unknown> {
  if (typeof value !== 'object' || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === Object.prototype || prototype === Array.prototype || prototype === null;
}

function listen(name: string, listener: (detail: unknown) => void): void {
  document.addEventListener(name, event => {
    if (event instanceof CustomEvent) listener(event.detail);
  });
}

function dispatch(name: string, detail: unknown): void {
  document.dispatchEvent(new CustomEvent(name, { detail }));
}
