/**
 * The user may choose something in the application's menu before the page listens. Such actions
 * wait here, in the order in which they came, and go to one listener only: none is done twice.
 */
import type { IPC, IpcMessages } from '../shared/ipc.ts';
import type { HostChannels } from './host-channels.ts';

type ActionChannel = typeof IPC.windowCommand | typeof IPC.windowOpenSettings;
type Subscribe<Message> = (listener: (message: Message) => void) => () => void;

/** Hands a held action to a listener of its channel; false when there is none. */
type Delivery = () => boolean;

export function windowActions(host: HostChannels) {
  let held: readonly Delivery[] = [];
  let draining = false;

  /** Holds the channel's messages from now until the first subscription. */
  function bufferUntilSubscribed<Channel extends ActionChannel>(
    channel: Channel,
  ): Subscribe<IpcMessages[Channel]> {
    const listeners = new Set<(message: IpcMessages[Channel]) => void>();
    const stopHolding = host.on(channel, message => {
      held = [...held, () => deliver(listeners, message)];
    });
    return listener => {
      // The same function may listen twice and leave once.
      const own = (message: IpcMessages[Channel]) => listener(message);
      listeners.add(own);
      const stopListening = host.on(channel, own);
      stopHolding();
      drainWindowActions();
      return () => {
        listeners.delete(own);
        stopListening();
      };
    };
  }

  /** Waits until the subscribing code has returned; a listener that left meanwhile gets nothing. */
  function drainWindowActions(): void {
    if (draining || held.length === 0) return;
    draining = true;
    queueMicrotask(() => {
      draining = false;
      for (const delivery of held) {
        // What waits stays in the list meanwhile: a listener may subscribe to the other channel.
        if (delivery()) held = held.filter(other => other !== delivery);
      }
    });
  }

  return { bufferUntilSubscribed };
}

function deliver<Message>(
  listeners: ReadonlySet<(message: Message) => void>,
  message: Message,
): boolean {
  const [earliest] = listeners;
  if (!earliest) return false;
  try {
    earliest(message);
  } catch (error) {
    console.error('window action failed', error);
  }
  return true;
}
