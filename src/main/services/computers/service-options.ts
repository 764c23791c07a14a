/** What remote control is given of the application. */
import type { PeerDecision } from '../../../domain/computers/peer-views.ts';
import type { RemoteControlEvent } from '../../../domain/computers/remote-control.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type { PeerConfirmation } from './commands/peer-commands.ts';
import type { ComputerInfo } from './host/host-methods.ts';
import type { ReceiptStore } from './host/host-receipts.ts';
import type { PeerHost } from './host/peer-host.ts';
import type { DeviceKeyStore } from './registry/device-key-store.ts';
import type { RemoteControlRouter } from './registry/remote-control-router.ts';
import type { RemoteControlShellOptions } from './shell/remote-control-shell.ts';
import type { ProfileSettings } from './stored-remote-control.ts';

export interface RemoteControlOptions
  extends Pick<RemoteControlShellOptions, 'dialog' | 'saveFile' | 'openExternal'> {
  readonly settings: ProfileSettings;
  readonly router: RemoteControlRouter;
  readonly keys: DeviceKeyStore;
  readonly info: ComputerInfo;
  /** This is the host of a browser's pages: it drives computers, and is none itself. */
  readonly isWeb: boolean;
  readonly emit: (event: RemoteControlEvent) => void;
  /** This application, as other computers may use it. */
  readonly host: PeerHost;
  readonly receipts: ReceiptStore;
  /** Keeps the secret that this computer shares with its owner's authenticator. */
  readonly approvalSecret: {
    load(): Promise<string | null>;
    save(secret: string | null): Promise<void>;
  };
  /** Asks this computer's user before another one does more. */
  readonly confirm: (request: PeerConfirmation) => Promise<boolean>;
  /** The gate through which settings of tasks enter. */
  readonly readSettings: (value: unknown) => TaskSettings;
  /** The router no longer knows the sign-in with this tag. */
  readonly signedOut: (keyTag: string) => Promise<unknown>;
  readonly notify: (title: string, body: string) => void;
  /** The open decisions of another computer, whenever they were read. */
  readonly peerDecisions: (
    deviceId: string,
    computer: string,
    decisions: readonly PeerDecision[],
  ) => void;
  /** Keeps this computer from falling asleep, or no longer. */
  readonly keepAwake: (on: boolean) => void;
  readonly language: () => 'ru' | 'en';
  readonly log: (line: string) => void;
  readonly retryMs?: number;
}
