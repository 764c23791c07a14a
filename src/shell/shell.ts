import type { Emitter } from '../shared/emitter.ts';
import type { MenuItem } from './menu.ts';
import type { TextActions, TextPlace } from './text-place.ts';

/**
 * What a desktop shell offers the main process. It knows nothing of the application: any shell
 * that keeps these promises can take the place of the one in `chromium`.
 */
export interface DesktopShell {
  readonly os: OsFamily;
  /** True in an installed build, false when the source tree runs. */
  readonly packaged: boolean;
  /** The language of the operating system as a BCP 47 tag, such as "ru-RU". */
  readonly locale: string;
  readonly channels: WindowChannels;
  readonly windows: readonly ShellWindow[];

  /** The shell's own folder for this application and user; `moveData` replaces it before `start`. */
  readonly dataFolder: string;
  moveData(folder: string): void;
  /** A standard folder of the user: "home", "downloads", "documents", "desktop", "temp", … */
  standardFolder(name: string): string;

  /**
   * False when another process already works on the data folder; that one then hears of this
   * start through `onSecondStart`.
   */
  holdSingleInstance(onSecondStart: () => void): Promise<boolean>;
  /**
   * Starts what windows need, in the background, so that the first window opens sooner. Settles as
   * soon as that goes on without this thread. Failures reach whoever opens a window.
   */
  start(options: StartOptions): Promise<void>;
  /** Closes every window without asking and ends all that the shell started. */
  stop(): Promise<void>;
  /** Starts this program again, with the same command line, once this process has ended. */
  relaunchAfterExit(): void;

  openWindow(options: WindowOptions): Promise<ShellWindow>;
  screens(): Promise<Screens>;
  setTheme(theme: Theme): void;
  /** Whether windows are dark now: the chosen theme, or the system's. */
  isDark(): Promise<boolean>;

  /** Answers a scheme of the application's own (`name:`) wherever a page of a window asks for it. */
  handleScheme(name: string, handler: RequestHandler): void;
  /**
   * What a frame must be given to show an address of such a scheme. Each host, a name without dots,
   * is an origin of its own there: its pages can ask for every address of that host, and no other.
   */
  frameAddress(url: string): string;

  /** Works before any window and without `start`; settles when the user has closed the box. */
  showErrorBox(title: string, text: string): Promise<void>;
  /** Opens an address in the system's browser or whatever program is set for it. */
  openExternal(url: string): Promise<void>;

  /** The number of the pressed button; closing the box presses the cancel button. */
  messageBox(options: MessageBoxOptions, owner?: ShellWindow): Promise<number>;
  /** What the user has written; null when they cancelled. */
  askText(question: TextQuestion, owner?: ShellWindow): Promise<string | null>;
  /** The chosen paths; none when the user cancelled. */
  openDialog(options: OpenDialogOptions, owner?: ShellWindow): Promise<readonly string[]>;
  /** The chosen path; null when the user cancelled. */
  saveDialog(options: SaveDialogOptions, owner?: ShellWindow): Promise<string | null>;

  /** Opens a file or folder with the program set for it; the system's failure text, or empty. */
  openPath(path: string): Promise<string>;
  /** Shows the item selected in the system's file manager. */
  showItemInFolder(path: string): Promise<void>;
  trashItem(path: string): Promise<void>;
  /** Puts data of one format on the clipboard, in place of all that was there. */
  writeClipboard(format: string, data: string): Promise<void>;
  /** A small picture of an image file as a PNG data address; null when the file is no image. */
  thumbnail(file: string, height: number): Promise<string | null>;

  readonly secrets: Secrets;
  readonly notifications: Notifications;

  /** Its shortcuts work in every window, also where the system shows no menu. */
  setMenu(menu: readonly MenuItem[]): void;
  /** Fails where the system has no tray that could be reached. */
  openTray(options: TrayOptions): ShellTray;

  readonly permissionApis: PermissionApis;
  /** Absent where nothing can be heard of keys that are pressed in other programs. */
  readonly stopKey?: StopKey | undefined;
  /** All whose windows belong to this application. */
  ownProcesses(): Promise<readonly number[]>;

  /** Starts the system's dictation, or ends it where the same keys do both. Linux has none. */
  toggleDictation(): Promise<boolean>;
  /** For systems that keep a list of what starts at login. */
  setLoginItem(item: LoginItem): Promise<void>;

  /** Gives the function that ends the subscription. */
  onPower(event: PowerEvent, listener: () => void): () => void;
  /** Keeps the computer from falling asleep by itself until the given function is called. */
  blockSuspension(): () => void;
}

/** The Escape key of the user's keyboard, whatever program they work in. */
export interface StopKey {
  /** From now on it reaches no program but this one. False when another one holds it already. */
  arm(onPress: () => void): Promise<boolean>;
  /** Once this settles, the key belongs to the programs again. */
  disarm(): Promise<void>;
}

/** The permissions of macOS; elsewhere nothing is granted and nobody asked. */
export interface PermissionApis {
  /** Whether this application may click and type in others; with `prompt` the system asks for it. */
  isTrustedAccessibilityClient(prompt: boolean): Promise<boolean>;
  getMediaAccessStatus(media: 'screen'): Promise<string>;
  requestScreenCapture(): Promise<void>;
}

export interface LoginItem {
  readonly openAtLogin: boolean;
  /** This program without it. */
  readonly path?: string;
  readonly args?: readonly string[];
}

export type PowerEvent = 'suspend' | 'resume' | 'unlock-screen';

export interface TrayOptions {
  readonly name: string;
  /** A PNG file. */
  readonly icon: string;
  readonly tooltip: string;
  readonly menu: readonly MenuItem[];
  readonly onClick: () => void;
}

export interface ShellTray {
  /** Whether the user can see it: many desktops have no tray, and one may come late or go. */
  readonly isShown: boolean;
  readonly shown: Emitter<boolean>;
  setTooltip(text: string): void;
  setMenu(items: readonly MenuItem[]): void;
  destroy(): void;
}

/** What the desktop shows beside the windows, and keeps for the user where it has a list of them. */
export interface Notifications {
  isSupported(): boolean;
  /** Nothing appears before `show`. */
  create(options: NotificationOptions): SystemNotification;
}

export interface NotificationOptions {
  readonly title: string;
  /** Plain text. */
  readonly body: string;
  /** Without a sound. */
  readonly silent?: boolean;
  /** The labels of its buttons. Some desktops show none. */
  readonly actions?: readonly string[];
}

export interface SystemNotification {
  readonly events: Emitter<NotificationEvent>;
  show(): void;
}

export type NotificationEvent =
  | { readonly type: 'shown' }
  | { readonly type: 'click' }
  | { readonly type: 'action'; readonly index: number }
  | { readonly type: 'failed'; readonly error: unknown };

/** Seals texts for this data folder, with the help of the user's keyring. */
export interface Secrets {
  /**
   * Whether texts can be sealed and opened. Like the two below it may have to wait until the user
   * has unlocked the keyring; after a refusal, or a few minutes, the answer is no.
   */
  isAvailable(): Promise<boolean>;
  /** Whether this computer could keep texts only as they are, because it has no keyring. */
  plaintext(): Promise<boolean>;
  encrypt(text: string): Promise<Uint8Array>;
  decrypt(sealed: Uint8Array): Promise<string>;
}

export interface MessageBoxOptions {
  readonly kind: 'info' | 'warning' | 'error' | 'question';
  readonly title: string;
  readonly message: string;
  readonly detail?: string;
  readonly buttons: readonly string[];
  /** Pressed by Enter. */
  readonly defaultButton?: number;
  /** Pressed by Escape and by closing the box. */
  readonly cancelButton?: number;
  /** Whoever agrees lets an agent do more than its task says. */
  readonly widensAccess?: true;
}

export interface TextQuestion {
  readonly title: string;
  readonly message: string;
  /** What stands in the field at first. */
  readonly text: string;
  /** The labels of the buttons. */
  readonly accept: string;
  readonly cancel: string;
}

export interface FileFilter {
  readonly name: string;
  /** Without dots. */
  readonly extensions: readonly string[];
}

export interface OpenDialogOptions {
  readonly title?: string;
  readonly defaultPath?: string;
  readonly select: 'files' | 'folders';
  readonly several?: boolean;
  readonly filters?: readonly FileFilter[];
}

export interface SaveDialogOptions {
  readonly title?: string;
  readonly defaultPath: string;
  readonly filters?: readonly FileFilter[];
}

export type OsFamily = 'linux' | 'darwin' | 'win32';
export type Theme = 'system' | 'light' | 'dark';
export type RequestHandler = (request: Request) => Promise<Response>;

export interface StartOptions {
  /** Nothing appears on the screen and timers keep their full speed: for tests. */
  readonly unseen: boolean;
  /** All that pages of this application may ask for; everything else is refused. */
  readonly permissions: readonly PagePermission[];
  /** Headers for a document or file of the application's page, by its address. */
  readonly pageHeaders: (url: string) => Readonly<Record<string, string>>;
  /** Windows reach no network. Told once for each host that something in them asked for. */
  readonly onRefusedHost: (host: string) => void;
}

export type PagePermission = 'media' | 'clipboard-sanitized-write';

export interface Rectangle {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

/** The parts of the screens that panels and docks leave free. */
export interface Screens {
  readonly workAreas: readonly Rectangle[];
  readonly primary: Rectangle;
}

export interface WindowOptions {
  readonly title: string;
  readonly bounds: Rectangle;
  readonly minimumWidth: number;
  readonly minimumHeight: number;
  /** Shown until the page draws. */
  readonly backgroundColor: string;
  /** The text of a script that runs in each of the window's frames before the page, apart from it. */
  readonly bridge: { readonly script: string; readonly arguments: readonly string[] };
  /** Whether the page or one of its frames may go to an address. */
  readonly mayNavigate: (url: string, mainFrame: boolean) => boolean;
  /** The page asked for a new window; it never gets one. */
  readonly onNewWindow: (url: string) => void;
  /** The menu of a text, for each place anew; none where it is empty. */
  readonly textMenu?: (place: TextPlace, actions: TextActions) => readonly MenuItem[];
  /** How menus over the page look: styles for ".menu", its entries and lines by their roles. */
  readonly menuStyle?: string;
  /** The user or the page wants the window closed; false keeps it. */
  readonly mayClose: () => boolean;
}

export interface ShellWindow {
  readonly id: number;
  readonly events: Emitter<WindowEvent>;
  readonly closed: boolean;
  /** The last known state; a change is followed by its event. */
  readonly state: WindowState;
  /**
   * Opens a page: an address, or a file of the application as a `file:` address. Fails with
   * `PageLoadError`. A window is first unseen; "ready-to-show" says when its page can be looked at.
   */
  load(url: string): Promise<void>;
  /** Reaches the bridge of the main frame, once it runs. */
  send(channel: string, payload?: unknown): void;
  show(): void;
  hide(): void;
  focus(): void;
  minimize(): void;
  /** From minimised. */
  restore(): void;
  maximize(): void;
  unmaximize(): void;
  setBounds(bounds: Rectangle): Promise<void>;
  /** Asks `mayClose` first. */
  close(): void;
  /** Closes at once. */
  destroy(): void;
}

export interface WindowState {
  readonly bounds: Rectangle;
  /** Where the window stands when it is neither maximised, minimised nor full screen. */
  readonly normalBounds: Rectangle;
  readonly maximized: boolean;
  readonly minimized: boolean;
  readonly fullScreen: boolean;
  readonly focused: boolean;
  readonly visible: boolean;
}

export type WindowEvent =
  | { readonly type: 'ready-to-show' }
  | { readonly type: 'loaded' }
  | { readonly type: 'load-failed'; readonly code: number; readonly description: string }
  | { readonly type: 'page-gone'; readonly reason: string; readonly exitCode: number }
  | { readonly type: 'bridge-failed'; readonly message: string }
  | { readonly type: 'console-error'; readonly text: string }
  | { readonly type: 'resized' | 'moved' | 'maximized' | 'unmaximized' | 'focused' | 'blurred' }
  /** `lost` when neither the user nor the application has closed it. */
  | { readonly type: 'closed'; readonly lost: boolean };

/** Its message begins with the browser's name of the failure, such as "net::ERR_CONNECTION_REFUSED". */
export class PageLoadError extends Error {
  override readonly name = 'PageLoadError';
  /** The browser's number of the failure, such as -102. */
  readonly errno: number;

  constructor(message: string, errno: number) {
    super(message);
    this.errno = errno;
  }
}

/** Messages of the bridges, each with the frame it truly came from. */
export interface WindowChannels {
  on(channel: string, listener: (sender: MessageSender, payload: unknown) => void): void;
  /** The answer, or the message of the failure, goes back to the caller. One handler a channel. */
  handle(channel: string, handler: (sender: MessageSender, payload: unknown) => unknown): void;
}

export interface MessageSender {
  readonly window: ShellWindow;
  readonly mainFrame: boolean;
  /** The frame's address when it sent the message; a file of the application as `file:`. */
  readonly url: string;
}
