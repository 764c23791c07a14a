/** Notifications of a Linux desktop: whatever program shows them, asked over the session bus. */
import { Emitter } from '../../shared/emitter.ts';
import { escapeMarkup } from '../../shared/plain-text.ts';
import type {
  NotificationEvent,
  NotificationOptions,
  Notifications,
  SystemNotification,
} from '../shell.ts';
import type { MessageBus } from './message-bus.ts';

const SERVICE = 'org.freedesktop.Notifications';
const PATH = '/org/freedesktop/Notifications';
/** What a click on the notification itself is called; our buttons are called by their numbers. */
const CLICK = 'default';
/** Desktops keep old ones in a list where a click still counts. */
const REMEMBERED_MAX = 100;
const NEW_NOTIFICATION = 0;
const USUAL_TIME = -1;

export interface DesktopNotificationsOptions {
  /** Whom the desktop names as their sender. */
  readonly applicationName: string;
  /** Also the name of its icon; none while it isn't installed. */
  readonly desktopEntry?: string | undefined;
  readonly bus: () => Promise<MessageBus>;
  readonly isSupported: () => boolean;
}

type Events = Emitter<NotificationEvent>;

export class DesktopNotifications implements Notifications {
  readonly #options: DesktopNotificationsOptions;
  /** By the number that the desktop gave each. */
  readonly #shown = new Map<unknown, Events>();
  #followed: MessageBus | undefined;

  constructor(options: DesktopNotificationsOptions) {
    this.#options = options;
  }

  isSupported(): boolean {
    return this.#options.isSupported();
  }

  create(options: NotificationOptions): SystemNotification {
    const events: Events = new Emitter();
    return {
      events,
      show: () => {
        this.#show(options, events).catch(error => events.emit({ type: 'failed', error }));
      },
    };
  }

  async #show(options: NotificationOptions, events: Events): Promise<void> {
    const bus = await this.#options.bus();
    this.#follow(bus);
    const { title, body, silent = false, actions = [] } = options;
    const { applicationName, desktopEntry = '' } = this.#options;
    const plainBody = (await this.#readsMarkup(bus)) ? escapeMarkup(body) : body;
    const [number] = await bus.call({
      destination: SERVICE,
      path: PATH,
      interface: SERVICE,
      member: 'Notify',
      signature: 'susssasa{sv}i',
      body: [
        applicationName,
        NEW_NOTIFICATION,
        desktopEntry,
        title,
        plainBody,
        [CLICK, '', ...actions.flatMap((label, index) => [String(index), label])],
        [
          silent ? ['suppress-sound', ['b', true]] : ['sound-name', ['s', 'message-new-instant']],
          ...(desktopEntry ? [['desktop-entry', ['s', desktopEntry]]] : []),
        ],
        USUAL_TIME,
      ],
    });
    this.#shown.set(number, events);
    const [oldest] = this.#shown.keys();
    if (this.#shown.size > REMEMBERED_MAX) this.#shown.delete(oldest);
    events.emit({ type: 'shown' });
  }

  async #readsMarkup(bus: MessageBus): Promise<boolean> {
    const [capabilities] = await bus.call({
      destination: SERVICE,
      path: PATH,
      interface: SERVICE,
      member: 'GetCapabilities',
    });
    return Array.isArray(capabilities) && capabilities.includes('body-markup');
  }

  #follow(bus: MessageBus): void {
    if (this.#followed === bus) return;
    this.#followed = bus;
    this.#shown.clear();
    // Another program in its place counts from one again.
    bus.onOwner(SERVICE, () => this.#shown.clear());
    const signal = { sender: SERVICE, path: PATH, interface: SERVICE, member: 'ActionInvoked' };
    bus.onSignal(signal, (number, action) => {
      const event: NotificationEvent =
        action === CLICK ? { type: 'click' } : { type: 'action', index: Number(action) };
      this.#shown.get(number)?.emit(event);
    });
  }
}
