/**
 * How the tools reach the real desktop: one object for each operating system, which runs outside
 * programs and reads what they print. Positions are whole numbers in the space in which one clicks:
 * points on macOS, physical pixels elsewhere. What the agent reads of a failure is Russian, of a
 * success English.
 */
import type { HostPermissions } from '../../../../domain/sandbox/sandbox-state.ts';
import type { FindExecutable } from './shared/find-executable.ts';
import type { RunFile } from './shared/run-file.ts';

/** The budget of one helper run. */
export const HOST_ACTION_TIMEOUT_MS = 45_000;
/** The longest side of a screenshot that the agent gets. */
export const MAX_SCREENSHOT_SIDE = 1568;

export interface ScreenRect {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface HostApp {
  readonly pid: number;
  readonly name: string;
  /** The bundle identifier on macOS, the full path of the executable on Windows. */
  readonly bundleId?: string;
  /** Where programs have no such mark: by what else this one may be known. */
  readonly otherNames?: readonly string[];
}

export interface ScreenWindow extends HostApp, ScreenRect {
  /** The system's own id in decimal digits. */
  readonly id: string;
  readonly title: string;
  /** Of the frontmost application on macOS, the active window elsewhere. */
  readonly foreground: boolean;
  readonly minimized?: true;
  /** A panel, menu or overlay, not a window with a document. */
  readonly aux?: true;
}

export interface ScreenState {
  /** Front to back when `ordered`. */
  readonly windows: readonly ScreenWindow[];
  readonly frontmost: HostApp | null;
  readonly ordered: boolean;
}

export const ELEMENT_ACTIONS = [
  'press',
  'focus',
  'show_menu',
  'increment',
  'decrement',
  'expand',
  'collapse',
  'select',
  'toggle',
  'confirm',
  'cancel',
  'raise',
] as const;
export type ElementAction = (typeof ELEMENT_ACTIONS)[number];

/** One element of an application's accessibility tree. */
export interface ElementRecord {
  /** Where the element lies; `elementAction` looks there again. */
  readonly path: string;
  /** 0 for the window itself. */
  readonly depth: number;
  readonly role: string;
  readonly name: string;
  readonly value?: string;
  /** The bounds come together or not at all. */
  readonly x?: number;
  readonly y?: number;
  readonly width?: number;
  readonly height?: number;
  readonly actions: readonly string[];
  readonly settable?: true;
  readonly enabled?: false;
  readonly focused?: true;
}

export type HostActionResult =
  | { readonly ok: true; readonly text: string /** A PNG. */; readonly image?: Uint8Array }
  | HostActionFailure;

export interface HostActionFailure {
  readonly ok: false;
  readonly error: string;
}

export interface SnapshotResult {
  readonly ok: boolean;
  readonly error?: string;
  /** Parents before their children; none after a failure. */
  readonly elements: readonly ElementRecord[];
  /** The walk ended at the limit of elements. */
  readonly truncated: boolean;
  /** The title of the window that was read. */
  readonly window?: string;
}

export interface ScreenshotRequest {
  /** 0 is the primary one. */
  readonly display?: number | undefined;
  readonly region?: ScreenRect | undefined;
  /** Captured alone, whatever covers it. Wins over `region`, which wins over `display`. */
  readonly window?: ScreenWindow | undefined;
  /** Painted black before the image leaves the backend; where that fails there is no image. */
  readonly mask?: readonly ScreenRect[] | undefined;
}

export interface PointRequest {
  readonly x: number;
  readonly y: number;
}

export type MouseButton = 'left' | 'right' | 'middle';

export interface ClickRequest extends PointRequest {
  readonly button?: MouseButton | undefined;
  readonly count?: number | undefined;
}

/** In wheel notches: down and to the right are positive. */
export interface ScrollRequest extends PointRequest {
  readonly dx?: number | undefined;
  readonly dy?: number | undefined;
}

/** Asked between the pieces of a long input: why it has to stop, or nothing. */
export type StopCheck = () => Promise<string | null>;

export interface TypeRequest {
  readonly text: string;
  readonly check?: StopCheck | undefined;
}

export interface SnapshotRequest {
  readonly pid: number;
  /** The index of one of the application's windows; −1 or none for its main one. */
  readonly window?: number | undefined;
  readonly depth?: number | undefined;
  readonly maxNodes?: number | undefined;
}

/** `path`, `role`, `name` and `window` are what the snapshot told: the action is refused when they no longer fit. */
export interface ElementActionRequest {
  readonly pid: number;
  readonly path: string;
  readonly role: string;
  readonly name: string;
  readonly window: string;
  readonly action: ElementAction | 'set_value';
  /** For "set_value". */
  readonly value?: string | undefined;
}

export interface FocusRequest {
  readonly title?: string | undefined;
  readonly pid?: number | undefined;
  /** The window that was found, which wins over the others. */
  readonly window?: ScreenWindow | undefined;
}

/** Tells every failure that it can describe in its result; a caller still takes an exception for one. */
export interface HostBackend {
  readonly platform: 'darwin' | 'linux' | 'win32';
  /** Ends what stays running between the operations, where something does. */
  close?(): void;
  permissions(): Promise<HostPermissions>;
  screenshot(request: ScreenshotRequest): Promise<HostActionResult>;
  click(request: ClickRequest): Promise<HostActionResult>;
  move(request: PointRequest): Promise<HostActionResult>;
  type(request: TypeRequest): Promise<HostActionResult>;
  key(request: { readonly keys: string }): Promise<HostActionResult>;
  scroll(request: ScrollRequest): Promise<HostActionResult>;
  /** Null when the windows can't be listed. */
  screenState(): Promise<ScreenState | null>;
  snapshot(request: SnapshotRequest): Promise<SnapshotResult>;
  elementAction(request: ElementActionRequest): Promise<HostActionResult>;
  focusWindow(request: FocusRequest): Promise<HostActionResult>;
}

export interface HostBackendOptions {
  /** Only a development build takes its automation scripts from elsewhere. */
  readonly packaged?: boolean;
  readonly timeoutMs?: number;
  readonly run?: RunFile;
  readonly findExecutable?: FindExecutable;
  /** The folder with the automation scripts, in place of the application's own. */
  readonly scriptsDir?: string;
}

/** The application alone, also of one of its windows. */
export function appOf({ pid, name, bundleId, otherNames }: HostApp): HostApp {
  return { pid, name, ...(bundleId && { bundleId }), ...(otherNames && { otherNames }) };
}

export function success(text: string, image?: Uint8Array): HostActionResult {
  return image ? { ok: true, text, image } : { ok: true, text };
}

export function failure(error: string): HostActionFailure {
  return { ok: false, error };
}
