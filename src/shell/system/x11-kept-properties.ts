import type { AtomName, X11Connection } from './x11-connection.ts';

export interface WindowProperty {
  readonly name: AtomName;
  readonly type: AtomName;
  readonly format: 8 | 32;
  readonly data: Buffer;
}

/** Properties that we give another program's window, and give it again whenever they change. */
export class KeptProperties {
  readonly #connection: X11Connection;
  readonly #window: number;
  readonly #kept = new Map<number, WindowProperty>();

  constructor(connection: X11Connection, window: number) {
    this.#connection = connection;
    this.#window = window;
  }

  keep(property: WindowProperty): void {
    this.#kept.set(this.#connection.atom(property.name), property);
    this.#write(property);
  }

  /** Leaves the property with our value, for others to change. */
  release(name: AtomName): void {
    const atom = this.#connection.atom(name);
    const property = this.#kept.get(atom);
    if (property !== undefined) this.#write(property);
    this.#kept.delete(atom);
  }

  /** To be told of every change. Our own writing is among them, so only a difference counts. */
  async onChange(atom: number): Promise<void> {
    const property = this.#kept.get(atom);
    if (property === undefined) return;
    const data = await this.#connection.readProperty(this.#window, property.name);
    if (this.#kept.get(atom) === property && !data.equals(property.data)) this.#write(property);
  }

  #write({ name, type, format, data }: WindowProperty): void {
    const connection = this.#connection;
    connection.send(client =>
      client.ChangeProperty(
        0,
        this.#window,
        connection.atom(name),
        connection.atom(type),
        format,
        data,
      ),
    );
  }
}
