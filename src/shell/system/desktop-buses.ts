/** The two message buses of a Linux desktop, each reached when it is first needed. */
import { MessageBus } from './message-bus.ts';

type BusName = 'session' | 'system';

export class DesktopBuses {
  readonly #env: NodeJS.ProcessEnv;
  readonly #begin: Promise<void>;
  readonly #buses = new Map<BusName, Promise<MessageBus>>();

  /** Nobody is reached before `begin` settles. */
  constructor(env: NodeJS.ProcessEnv = process.env, begin: Promise<void> = Promise.resolve()) {
    this.#env = env;
    this.#begin = begin;
  }

  /** The user's desktop: notifications, tray, keyring. */
  session(): Promise<MessageBus> {
    return this.#reach('session', this.#sessionAddress);
  }

  /** One more connection to the session, for what ends with it. */
  own(): Promise<MessageBus> {
    return this.#connect(this.#sessionAddress);
  }

  /** The computer: power and sessions. */
  system(): Promise<MessageBus> {
    const address = this.#env.DBUS_SYSTEM_BUS_ADDRESS;
    return this.#reach('system', address || 'unix:path=/var/run/dbus/system_bus_socket');
  }

  close(): void {
    for (const bus of this.#buses.values()) {
      bus.then(
        bus => bus.close(),
        () => {},
      );
    }
    this.#buses.clear();
  }

  get #sessionAddress(): string {
    const { DBUS_SESSION_BUS_ADDRESS: address, XDG_RUNTIME_DIR: folder } = this.#env;
    return address || `unix:path=${folder}/bus`;
  }

  async #connect(address: string): Promise<MessageBus> {
    await this.#begin;
    return MessageBus.connect(address);
  }

  /** One that was lost, or wasn't there, is looked for again. */
  #reach(name: BusName, address: string): Promise<MessageBus> {
    const known = this.#buses.get(name);
    if (known) return known;
    const bus = this.#connect(address);
    const forget = () => {
      if (this.#buses.get(name) === bus) this.#buses.delete(name);
    };
    this.#buses.set(name, bus);
    bus.then(({ ended }) => ended.then(forget), forget);
    return bus;
  }
}
