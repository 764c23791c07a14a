/** The application's icon in the tray of a Linux desktop, while there is somebody who shows it. */
import { readFileSync } from 'node:fs';
import { Emitter } from '../../shared/emitter.ts';
import type { MenuItem } from '../menu.ts';
import type { ShellTray, TrayOptions } from '../shell.ts';
import { BusMenu } from './bus-menu.ts';
import type { DesktopBuses } from './desktop-buses.ts';
import type { BusInterface, BusVariant, MessageBus } from './message-bus.ts';
import { type Pixels, pixelsOf } from './png-pixels.ts';

const ITEM = 'org.kde.StatusNotifierItem';
const ITEM_PATH = '/StatusNotifierItem';
const MENU_PATH = '/MenuBar';
const WATCHER = 'org.kde.StatusNotifierWatcher';
const WATCHER_OBJECT = { destination: WATCHER, path: '/StatusNotifierWatcher' };

export class LinuxTray implements ShellTray {
  readonly shown = new Emitter<boolean>();
  readonly #options: TrayOptions;
  readonly #icon: Pixels;
  #bus: MessageBus | undefined;
  #menu: BusMenu | undefined;
  #items: readonly MenuItem[];
  #tooltip: string;
  #isShown = false;
  #stop: readonly (() => void)[] = [];
  #destroyed = false;

  constructor(buses: DesktopBuses, options: TrayOptions) {
    this.#options = options;
    this.#icon = pixelsOf(readFileSync(options.icon));
    this.#items = options.menu;
    this.#tooltip = options.tooltip;
    // A desktop without a message bus has no tray.
    buses.own().then(
      bus => this.#offer(bus),
      () => {},
    );
  }

  get isShown(): boolean {
    return this.#isShown;
  }

  setTooltip(text: string): void {
    this.#tooltip = text;
    this.#bus?.signal(ITEM_PATH, ITEM, 'NewToolTip');
    this.#bus?.signal(ITEM_PATH, ITEM, 'NewTitle');
  }

  setMenu(items: readonly MenuItem[]): void {
    this.#items = items;
    this.#menu?.show(items);
  }

  /** Trays drop an icon whose connection is gone. */
  destroy(): void {
    this.#destroyed = true;
    for (const stop of this.#stop) stop();
    this.#bus?.close();
    this.#bus = undefined;
    this.#become(false);
    this.shown.clear();
  }

  #offer(bus: MessageBus): void {
    if (this.#destroyed) {
      bus.close();
      return;
    }
    this.#bus = bus;
    this.#menu = new BusMenu(bus, MENU_PATH);
    this.#menu.show(this.#items);
    bus.serve(ITEM_PATH, { [ITEM]: this.#interface() });
    const hostSignal = (member: string) => ({ sender: WATCHER, interface: WATCHER, member });
    this.#stop = [
      bus.onOwner(WATCHER, owned => (owned ? this.#register(bus) : this.#become(false))),
      bus.onSignal(hostSignal('StatusNotifierHostRegistered'), () => this.#look(bus)),
      bus.onSignal(hostSignal('StatusNotifierHostUnregistered'), () => this.#look(bus)),
    ];
    void bus.ended.then(() => this.#become(false));
  }

  async #register(bus: MessageBus): Promise<void> {
    try {
      await bus.call({
        ...WATCHER_OBJECT,
        interface: WATCHER,
        member: 'RegisterStatusNotifierItem',
        signature: 's',
        body: [ITEM_PATH],
      });
      await this.#look(bus);
    } catch {
      this.#become(false);
    }
  }

  /** Somebody may keep the list of icons although nobody draws them. */
  async #look(bus: MessageBus): Promise<void> {
    const answer = await bus
      .call({
        ...WATCHER_OBJECT,
        interface: 'org.freedesktop.DBus.Properties',
        member: 'Get',
        signature: 'ss',
        body: [WATCHER, 'IsStatusNotifierHostRegistered'],
      })
      .catch(() => []);
    const [[, [isThere] = []] = []] = answer as [[unknown, unknown[]]?];
    this.#become(isThere === true && !this.#destroyed);
  }

  #become(shown: boolean): void {
    if (shown === this.#isShown) return;
    this.#isShown = shown;
    this.shown.emit(shown);
  }

  #interface(): BusInterface {
    const { onClick } = this.#options;
    const { width, height, argb } = this.#icon;
    const picture = [[width, height, [...argb]]];
    const none: BusVariant = ['a(iiay)', []];
    return {
      properties: () => ({
        Category: ['s', 'ApplicationStatus'],
        Id: ['s', this.#options.name],
        Title: ['s', this.#tooltip],
        Status: ['s', 'Active'],
        WindowId: ['i', 0],
        IconName: ['s', ''],
        IconPixmap: ['a(iiay)', picture],
        OverlayIconName: ['s', ''],
        OverlayIconPixmap: none,
        AttentionIconName: ['s', ''],
        AttentionIconPixmap: none,
        AttentionMovieName: ['s', ''],
        ToolTip: ['(sa(iiay)ss)', ['', [], this.#tooltip, '']],
        ItemIsMenu: ['b', false],
        Menu: ['o', MENU_PATH],
      }),
      methods: {
        Activate: () => void setImmediate(onClick),
        SecondaryActivate: () => undefined,
        ContextMenu: () => undefined,
        Scroll: () => undefined,
      },
    };
  }
}
