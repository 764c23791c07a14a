/** The tray of a desktop: it lists the icons of applications, shows their menus and clicks on them. */
import { MessageBus } from '../../../src/shell/system/message-bus.ts';
import { PATIENCE_MS } from '../patience.ts';

const WATCHER = 'org.kde.StatusNotifierWatcher';
const MENU = 'com.canonical.dbusmenu';
const LOOK_AGAIN_MS = 50;

/** As they come over the bus: the type, then the value in a list of its own. */
type Variant = readonly [type: unknown, value: readonly unknown[]];
type Entry = readonly [id: number, properties: readonly (readonly [string, Variant])[]];

interface Icon {
  readonly destination: string;
  readonly path: string;
}

export class TrayHost implements Disposable {
  readonly #bus: MessageBus;
  /** Of the applications that run, the newest last. */
  readonly #icons = new Set<Icon>();

  private constructor(bus: MessageBus) {
    this.#bus = bus;
  }

  static async start(address: string): Promise<TrayHost> {
    const bus = await MessageBus.connect(address);
    const host = new TrayHost(bus);
    bus.serve('/StatusNotifierWatcher', {
      [WATCHER]: {
        methods: {
          RegisterStatusNotifierItem(path: string, sender: string) {
            const icon = { destination: sender, path };
            host.#icons.add(icon);
            bus.onOwner(sender, runs => runs || host.#icons.delete(icon));
            return undefined;
          },
        },
        properties: () => ({ IsStatusNotifierHostRegistered: ['b', true] }),
      },
    });
    await bus.callBus('RequestName', 'su', WATCHER, 0);
    return host;
  }

  async tooltip(): Promise<string> {
    const [[, [tooltip]]] = (await this.#property('ToolTip')) as [Variant];
    return (tooltip as readonly string[])[2] ?? '';
  }

  /** What stands in the menu, from top to bottom. */
  async menu(): Promise<readonly string[]> {
    return (await this.#entries()).map(({ label }) => label);
  }

  async choose(label: string): Promise<void> {
    const entry = (await this.#entries()).find(entry => entry.label === label);
    if (!entry) throw new Error(`the tray's menu has no "${label}"`);
    const body = [entry.id, 'clicked', ['s', ''], 0];
    await this.#callMenu('Event', 'isvu', body);
  }

  async click(): Promise<void> {
    const { destination, path } = await this.#icon();
    const member = { interface: 'org.kde.StatusNotifierItem', member: 'Activate' };
    await this.#bus.call({ destination, path, ...member, signature: 'ii', body: [0, 0] });
  }

  [Symbol.dispose](): void {
    this.#bus.close();
  }

  async #entries(): Promise<readonly { readonly id: number; readonly label: string }[]> {
    const [, layout] = await this.#callMenu('GetLayout', 'iias', [0, -1, []]);
    const [, , children] = layout as readonly [number, unknown, readonly Variant[]];
    return children.map(([, [entry]]) => {
      const [id, properties] = entry as Entry;
      const [, label] = properties.find(([name]) => name === 'label') ?? [];
      return { id, label: label ? String(label[1][0]) : '—' };
    });
  }

  async #callMenu(member: string, signature: string, body: readonly unknown[]) {
    const { destination } = await this.#icon();
    const [[, [path]]] = (await this.#property('Menu')) as [Variant];
    const call = { destination, path: String(path), interface: MENU, member, signature, body };
    return this.#bus.call(call);
  }

  async #property(name: string): Promise<readonly unknown[]> {
    return this.#bus.call({
      ...(await this.#icon()),
      interface: 'org.freedesktop.DBus.Properties',
      member: 'Get',
      signature: 'ss',
      body: ['org.kde.StatusNotifierItem', name],
    });
  }

  async #icon(): Promise<Icon> {
    for (let waited = 0; waited < PATIENCE_MS; waited += LOOK_AGAIN_MS) {
      const icon = [...this.#icons].at(-1);
      if (icon) return icon;
      await new Promise(resolve => setTimeout(resolve, LOOK_AGAIN_MS));
    }
    throw new Error('no application has an icon in the tray');
  }
}
