import type { Preferences } from '../../domain/settings/settings-document.ts';
import type { IssuedCredential } from '../services/account/device-credential.ts';

/** All that the shell side of the main process may ask of the services behind it. */
export interface Core {
  /** Runs one port method; every failure comes back as the text that its caller may read. */
  dispatch(method: unknown, args: unknown, options?: DispatchOptions): Promise<unknown>;
  /** Registers files that a page was given; answers what the page may send of them. */
  attachFiles(items: unknown): Promise<unknown>;
  /** For a core that serves web clients: takes over the router key that one of them hands in. */
  adoptDeviceCredential(credential: IssuedCredential): Promise<'adopted' | 'kept'>;
  /** Answers a page's request for a file of this computer; what it may not have is forbidden. */
  fileProtocolHandler(request: Request): Promise<Response>;
  /** Answers a page's request for a widget, a recording or a file of a previewed folder. */
  previewProtocolHandler(request: Request): Promise<Response>;
  /** The same for pages of the web, which get no recordings. */
  guestPreviewProtocolHandler(request: Request): Promise<Response>;
  preferences(): Preferences;
  /** Told after every save of the settings. */
  onPreferences(listener: (preferences: Preferences) => void): void;
  /** The listener hears how many chats are at work: at once when that is known, then each change. */
  onActivity(listener: (count: number) => void): void;
  /** A window got the focus: what it shows may be old. */
  onFocus(): void;
  /** A window is gone, and with it whoever called by that id. */
  callerGone(caller: string): void;
  /** A window shows its page: the time for work that would have held it up. */
  onLoaded(): void;
  /** Runs the close steps once, in their order; every call waits for that one run. */
  shutdown(): Promise<void>;
}

interface DispatchOptions {
  /** False cuts lists that are too long instead of refusing them. */
  readonly strictLimits?: boolean;
}
