/** What the same screens may do on the desktop, in a browser, and for another computer. */

export type ClientPlatform = 'darwin' | 'linux' | 'win32';

export interface Capabilities {
  /** The folders of the computer that is shown can be used. */
  readonly localPlace: boolean;
  /** The page draws the frame of its window. */
  readonly windowControls: boolean;
  readonly updates: boolean;
  /** Who shows notifications: the computer's system, or the page through its browser. */
  readonly notifications: 'system' | 'browser';
  /** Where the screens are. */
  readonly clientPlatform: ClientPlatform;
  /** Where tasks run. */
  readonly executionPlatform: ClientPlatform;
  readonly nativeApps: boolean;
  /** The installers of the desktop application are offered. */
  readonly desktopDownloads?: true;
  readonly dictation: 'system' | 'browser' | null;
  /** How calls are recorded and transcribed; null where they can't be. */
  readonly transcription: TranscriptionCapabilities | null;
  /** The other computer that is shown. */
  readonly controlled?: ControlledComputer;
}

interface TranscriptionCapabilities {
  readonly capture: 'native' | 'browser';
  readonly detectsCalls: boolean;
  readonly models: 'download' | 'provided';
}

interface ControlledComputer {
  readonly deviceId: string;
  readonly name: string;
  /** Calls to it need an approval code. */
  readonly approvalCode: boolean;
}

export function desktopCapabilities(platform: ClientPlatform): Capabilities {
  return {
    localPlace: true,
    windowControls: true,
    updates: true,
    notifications: 'system',
    clientPlatform: platform,
    executionPlatform: platform,
    nativeApps: true,
    dictation: platform === 'linux' ? null : 'system',
    transcription: { capture: 'native', detectsCalls: true, models: 'download' },
  };
}

/** In a browser, whose host runs the tasks. */
export function webCapabilities(platform: ClientPlatform): Capabilities {
  return {
    localPlace: false,
    windowControls: false,
    updates: false,
    notifications: 'browser',
    clientPlatform: platform,
    executionPlatform: 'linux',
    nativeApps: false,
    desktopDownloads: true,
    dictation: 'browser',
    transcription: { capture: 'browser', detectsCalls: false, models: 'provided' },
  };
}

/** Another computer, shown inside either of the two. */
export function controlledCapabilities(
  base: Capabilities,
  device: { readonly id: string; readonly name: string },
  executionPlatform = base.executionPlatform,
): Capabilities {
  return {
    ...base,
    localPlace: true,
    updates: true,
    executionPlatform,
    nativeApps: false,
    transcription: null,
    controlled: { deviceId: device.id, name: device.name, approvalCode: !base.localPlace },
  };
}

/** Reads what a browser says of its platform. */
export function clientPlatformOf(text: string): ClientPlatform {
  if (/mac|iphone|ipad/i.test(text)) return 'darwin';
  return /linux|android/i.test(text) ? 'linux' : 'win32';
}
