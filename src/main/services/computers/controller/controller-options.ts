/** What the controller needs of the service that owns it. */
import type { PeerEvent } from '../../../../domain/computers/peer-views.ts';
import type { TaskSettings } from '../../../../domain/tasks/task-settings.ts';
import type { ChannelOutlet } from '../channel/secure-channel.ts';

/** A computer that may be driven now. */
export interface PeerEnd {
  readonly staticKey: Uint8Array;
  /** Of the channels between the two, which both sides must know. */
  readonly prologue: Uint8Array;
}

export interface ControllerOptions {
  /** Null for a device that this computer can't or mustn't drive. */
  readonly peer: (deviceId: string) => PeerEnd | null;
  /** The seed of this device's own key. Fails while it has none. */
  readonly ownStatic: () => Uint8Array;
  /** The way through the relay. */
  readonly outlet: (deviceId: string, channelId: string) => ChannelOutlet;
  readonly emit: (event: PeerEvent) => void;
  /** Whether the relay can be reached. */
  readonly connected: () => boolean;
  /** The gate through which settings of tasks enter. */
  readonly readSettings: (value: unknown) => TaskSettings;
  /** Shows or saves here what the application of a driven computer would show or save there. */
  readonly shell: (deviceId: string, method: string, parameters: unknown) => Promise<unknown>;
}
