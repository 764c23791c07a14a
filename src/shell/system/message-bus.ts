/** A connection to a message bus of a Linux desktop (D-Bus), in calls that are promises. */
import { createConnection } from 'node:net';
import type { RawBus, RawMessage } from '@homebridge/dbus-native';

/** A member of some program's object on the bus, and what it is given. */
export interface BusCall {
  readonly destination: string;
  readonly path: string;
  readonly interface: string;
  readonly member: string;
  /** The types of the body, one value for each. */
  readonly signature?: string;
  readonly body?: readonly unknown[];
}

export interface BusSignal {
  /** Whose signal; any program's without it. */
  readonly sender?: string;
  readonly path?: string;
  readonly interface: string;
  readonly member: string;
}

/** A value that brings its type along. */
export type BusVariant = readonly [signature: string, value: unknown];
/** What a method answers: its types and one value for each. */
export type BusAnswer = readonly [signature: string, ...body: readonly unknown[]];

export interface BusInterface {
  readonly methods?: Readonly<Record<string, (...body: never[]) => BusAnswer | undefined>>;
  readonly properties?: () => Readonly<Record<string, BusVariant>>;
}
/** An object of ours that other programs can reach: its interfaces by their names. */
export type BusObject = Readonly<Record<string, BusInterface>>;

const BUS = { destination: 'org.freedesktop.DBus', path: '/org/freedesktop/DBus' };
const PROPERTIES = 'org.freedesktop.DBus.Properties';
const ERROR = 'org.freedesktop.DBus.Error';
const NO_ANSWER_WANTED = 1;

interface SignalListener extends BusSignal {
  readonly listener: (...body: readonly unknown[]) => void;
}

export class MessageBus {
  /** Settles when the connection is gone, whoever ended it. */
  readonly ended: Promise<void>;
  readonly #bus: RawBus;
  readonly #end = Promise.withResolvers<void>();
  readonly #unanswered = new Map<number, PromiseWithResolvers<readonly unknown[]>>();
  readonly #listeners = new Set<SignalListener>();
  readonly #objects = new Map<string, BusObject>();
  #lastSerial = 0;
  #open = true;

  private constructor(bus: RawBus) {
    this.#bus = bus;
    this.ended = this.#end.promise;
    bus.on('message', message => this.#receive(message));
    bus.on('error', error => this.#lose(error));
    bus.on('end', () => this.#lose(new Error('the message bus ended the connection')));
  }

  static async connect(address: string): Promise<MessageBus> {
    // A hundred modules, which would hold up the first window.
    const { createConnection: speakOver } = await import('@homebridge/dbus-native');
    const bus = new MessageBus(speakOver({ stream: createConnection(socketOf(address)) }));
    await bus.callBus('Hello');
    return bus;
  }

  get open(): boolean {
    return this.#open;
  }

  /** The values of the answer. Fails with what the other program says, or when the bus is lost. */
  call(call: BusCall): Promise<readonly unknown[]> {
    const answer = Promise.withResolvers<readonly unknown[]>();
    if (!this.#open) return Promise.reject(new Error('the message bus is gone'));
    this.#unanswered.set(this.#send({ type: 1, ...call }), answer);
    return answer.promise;
  }

  /** Asks the bus itself. */
  callBus(member: string, signature?: string, ...body: readonly unknown[]) {
    const content = signature === undefined ? {} : { signature, body };
    return this.call({ ...BUS, interface: BUS.destination, member, ...content });
  }

  /** Gives the function that ends the subscription. */
  onSignal(signal: BusSignal, listener: SignalListener['listener']): () => void {
    const rule = Object.entries({ type: 'signal', ...signal })
      .map(([key, value]) => `${key}='${value}'`)
      .join();
    const entry = { ...signal, listener };
    this.#listeners.add(entry);
    this.callBus('AddMatch', 's', rule).catch(() => {});
    return () => {
      if (this.#listeners.delete(entry)) this.callBus('RemoveMatch', 's', rule).catch(() => {});
    };
  }

  /** Tells whether a program has this name now, and at every change. */
  onOwner(name: string, listener: (owned: boolean) => void): () => void {
    const change = {
      sender: BUS.destination,
      interface: BUS.destination,
      member: 'NameOwnerChanged',
    };
    let changedSince = false;
    const stop = this.onSignal(change, (changed, _old, owner) => {
      if (changed !== name) return;
      changedSince = true;
      listener(owner !== '');
    });
    this.callBus('NameHasOwner', 's', name).then(
      ([owned]) => changedSince || listener(owned === true),
      () => {},
    );
    return stop;
  }

  serve(path: string, object: BusObject): void {
    this.#objects.set(path, object);
  }

  signal(path: string, name: string, member: string, ...answer: BusAnswer | []): void {
    const [signature, ...body] = answer;
    const content = signature === undefined ? {} : { signature, body };
    if (this.#open) this.#send({ type: 4, path, interface: name, member, ...content });
  }

  close(): void {
    this.#lose(new Error('the connection to the message bus was closed'));
    this.#bus.end();
  }

  #send(message: Omit<RawMessage, 'serial'>): number {
    this.#lastSerial += 1;
    this.#bus.message({ ...message, serial: this.#lastSerial });
    return this.#lastSerial;
  }

  #receive(message: RawMessage): void {
    const { type, replySerial = 0, body = [] } = message;
    if (type === 1) this.#answer(message);
    else if (type === 4) this.#tell(message);
    else {
      const waiting = this.#unanswered.get(replySerial);
      this.#unanswered.delete(replySerial);
      if (type === 2) waiting?.resolve(body);
      else waiting?.reject(new Error(`${message.errorName}: ${body[0]}`));
    }
  }

  #tell(signal: RawMessage): void {
    for (const listener of [...this.#listeners]) {
      const isMeant =
        listener.member === signal.member &&
        listener.interface === signal.interface &&
        (listener.path === undefined || listener.path === signal.path);
      if (isMeant) listener.listener(...(signal.body ?? []));
    }
  }

  #answer(call: RawMessage): void {
    const reply = { destination: call.sender, replySerial: call.serial };
    const silent = ((call.flags ?? 0) & NO_ANSWER_WANTED) !== 0;
    try {
      const [signature, ...body] = this.#run(call) ?? [];
      if (!silent) this.#send({ type: 2, ...reply, ...(signature && { signature, body }) });
    } catch (error) {
      if (silent) return;
      const text = error instanceof Error ? error.message : String(error);
      this.#send({ type: 3, ...reply, errorName: `${ERROR}.Failed`, signature: 's', body: [text] });
    }
  }

  /** Methods get the caller's name on the bus after what they were given. */
  #run({ path = '', interface: name = '', member = '', body = [], sender }: RawMessage) {
    const object = this.#objects.get(path);
    if (name === PROPERTIES) return answerOfProperties(object, member, body as readonly string[]);
    const method = object?.[name]?.methods?.[member];
    if (!method) throw new Error(`${path} has no ${name}.${member}`);
    return method(...([...body, sender] as never[]));
  }

  #lose(error: Error): void {
    if (!this.#open) return;
    this.#open = false;
    for (const answer of this.#unanswered.values()) answer.reject(error);
    this.#unanswered.clear();
    this.#end.resolve();
  }
}

function answerOfProperties(
  object: BusObject | undefined,
  member: string,
  [name = '', property = '']: readonly string[],
): BusAnswer {
  const properties = object?.[name]?.properties?.() ?? {};
  if (member === 'GetAll') return ['a{sv}', Object.entries(properties)];
  const value = properties[property];
  if (member !== 'Get' || !value) throw new Error(`no property ${name}.${property} to ${member}`);
  return ['v', value];
}

/** Addresses stand in a row, by preference, and each may bring more than its place. */
function socketOf(addresses: string): { readonly path: string } {
  for (const address of addresses.split(';')) {
    const [, kind, place = ''] = /^unix:(?:.*,)?(path|abstract)=([^,]*)/.exec(address) ?? [];
    const path = decodeURIComponent(place);
    if (kind) return { path: kind === 'abstract' ? `\0${path}` : path };
  }
  throw new Error('there is no message bus that can be reached');
}
