/** Offers a menu to whoever shows it for us: Linux desktops draw the menus of their trays themselves. */
import type { MenuItem } from '../menu.ts';
import type { BusInterface, BusVariant, MessageBus } from './message-bus.ts';

const MENU = 'com.canonical.dbusmenu';
const ROOT = 0;

/** An entry with all that its reader may know: its number, its properties and what hangs on it. */
type Layout = readonly [id: number, properties: Properties, children: readonly BusVariant[]];
type Properties = readonly (readonly [name: string, value: BusVariant])[];

export class BusMenu {
  readonly #bus: MessageBus;
  readonly #path: string;
  #items: readonly MenuItem[] = [];
  #revision = 1;

  constructor(bus: MessageBus, path: string) {
    this.#bus = bus;
    this.#path = path;
    bus.serve(path, { [MENU]: this.#interface() });
  }

  /** Only lines and commands can be shown here. */
  show(items: readonly MenuItem[]): void {
    this.#items = items;
    this.#revision += 1;
    this.#bus.signal(this.#path, MENU, 'LayoutUpdated', 'ui', this.#revision, ROOT);
  }

  #interface(): BusInterface {
    return {
      properties: () => ({
        Version: ['u', 3],
        TextDirection: ['s', 'ltr'],
        Status: ['s', 'normal'],
        IconThemePath: ['as', []],
      }),
      methods: {
        GetLayout: (parent: number) => ['u(ia{sv}av)', this.#revision, this.#layout(parent)],
        GetGroupProperties: (ids: readonly number[]) => {
          const known = ids.length > 0 ? ids : this.#items.map((_, index) => index + 1);
          return ['a(ia{sv})', known.map(id => [id, this.#properties(id)])];
        },
        GetProperty: (id: number, name: string) => {
          const property = this.#properties(id).find(([known]) => known === name);
          if (!property) throw new Error(`the entry ${id} has no "${name}"`);
          return ['v', property[1]];
        },
        Event: (id: number, event: string) => this.#hear(id, event),
        EventGroup: (events: readonly (readonly [id: number, event: string])[]) => {
          for (const [id, event] of events) this.#hear(id, event);
          return ['ai', []];
        },
        AboutToShow: () => ['b', false],
        AboutToShowGroup: () => ['aiai', [], []],
      },
    };
  }

  #layout(parent: number): Layout {
    if (parent !== ROOT) return [parent, this.#properties(parent), []];
    const children = this.#items.map((_, index): BusVariant => {
      const id = index + 1;
      return ['(ia{sv}av)', [id, this.#properties(id), []]];
    });
    return [ROOT, [['children-display', ['s', 'submenu']]], children];
  }

  #properties(id: number): Properties {
    const item = this.#items[id - 1];
    if (!item) return [];
    if (item.kind === 'line') return [['type', ['s', 'separator']]];
    // A single underscore would mark the entry's key.
    const label = item.label.replaceAll('_', '__');
    const enabled = item.kind === 'command' && item.enabled !== false;
    return [
      ['label', ['s', label]],
      ['enabled', ['b', enabled]],
    ];
  }

  #hear(id: number, event: string): undefined {
    const item = this.#items[id - 1];
    // The reader gets its answer first: what was chosen may end this process.
    if (event === 'clicked' && item?.kind === 'command') setImmediate(item.run);
  }
}
