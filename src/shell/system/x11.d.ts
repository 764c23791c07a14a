/** The part of the `x11` package that this folder uses; the package brings no types. */
declare module 'x11' {
  /** A true answer means that the error was dealt with; others reach the client's "error" event. */
  export type XAnswer<T> = (error: Error | null | undefined, result: T) => boolean | undefined;

  export interface XEvent {
    readonly name?: string;
    /** The window the event is about, save for "ConfigureNotify", where `wid1` is that window. */
    readonly wid?: number;
    readonly wid1?: number;
    readonly parent?: number;
    readonly x?: number;
    readonly y?: number;
    readonly atom?: number;
    readonly overrideRedirect?: boolean | number;
  }

  export interface XProperty {
    /** 0 when the window has no such property. */
    readonly type: number;
    readonly format: number;
    readonly data: Buffer;
  }

  export interface XTranslation {
    readonly destX: number;
    readonly destY: number;
  }

  export interface XPointer {
    readonly rootX: number;
    readonly rootY: number;
  }

  /** The place is in the parent, and counts from the outer edge of the border. */
  export interface XGeometry {
    readonly xPos: number;
    readonly yPos: number;
    readonly width: number;
    readonly height: number;
    readonly borderWidth: number;
  }

  export interface XAttributes {
    /** 2 for a window that only takes input and shows nothing. */
    readonly klass: number;
    /** 2 when the window can be seen, as far as others leave it free. */
    readonly mapState: number;
    readonly overrideRedirect: number;
  }

  export interface XImage {
    /** Bits that count in each pixel. */
    readonly depth: number;
    readonly data: Buffer;
  }

  export interface XTree {
    readonly parent: number;
    readonly children: readonly number[];
  }

  export interface XRandr {
    QueryVersion(major: number, minor: number, answer: XAnswer<readonly number[]>): void;
    GetScreenResourcesCurrent(window: number, answer: XAnswer<XScreenResources>): void;
    GetOutputPrimary(window: number, answer: XAnswer<number>): void;
    GetCrtcInfo(crtc: number, configTimestamp: number, answer: XAnswer<XCrtc>): void;
  }

  export interface XScreenResources {
    readonly config_timestamp: number;
    readonly crtcs: readonly number[];
  }

  /** One picture that the graphics card sends to one or more outputs; `mode` is 0 when it is off. */
  export interface XCrtc {
    readonly x: number;
    readonly y: number;
    readonly width: number;
    readonly height: number;
    readonly mode: number;
    readonly output: readonly number[];
  }

  /** Acts as the user's own keyboard and pointer do. */
  export interface XTest {
    /** The server waits for `delay` ms before it, and with all that follows it. */
    FakeInput(
      type: number,
      detail: number,
      delay: number,
      root: number,
      x: number,
      y: number,
    ): void;
  }

  export interface XKeyboard {
    UseExtension(major: number, minor: number, answer: XAnswer<unknown>): void;
    GetState(device: number, answer: XAnswer<XKeyboardState>): void;
    LatchLockState(
      device: number,
      affectModLocks: number,
      modLocks: number,
      lockGroup: boolean,
      groupLock: number,
      affectModLatches: number,
      modLatches: number,
      latchGroup: boolean,
      groupLatch: number,
    ): void;
  }

  export interface XKeyboardState {
    readonly lockedMods: number;
    readonly lockedGroup: number;
  }

  export interface XClientId {
    /** The process alone, when that was asked. */
    readonly value: readonly number[];
  }

  export interface XResources {
    QueryClientIds(
      questions: readonly { readonly client: number; readonly mask: number }[],
      answer: XAnswer<readonly XClientId[]>,
    ): void;
  }

  export interface XClient {
    /** Numbers already learned, by name. */
    atoms: Readonly<Record<string, number>>;
    on(event: 'event', listener: (event: XEvent) => void): void;
    on(event: 'error', listener: (error: Error & { readonly error?: number }) => void): void;
    on(event: 'end', listener: () => void): void;
    terminate(): void;
    require(extension: 'randr', answer: XAnswer<XRandr>): void;
    require(extension: 'xtest', answer: XAnswer<XTest>): void;
    require(extension: 'xkb', answer: XAnswer<XKeyboard>): void;
    require(extension: 'res', answer: XAnswer<XResources>): void;

    AllocID(): number;
    InternAtom(onlyIfExists: boolean, name: string, answer: XAnswer<number>): void;
    CreateWindow(
      window: number,
      parent: number,
      x: number,
      y: number,
      width: number,
      height: number,
      borderWidth: number,
      depth: number,
      windowClass: number,
      visual: number,
      values: { readonly overrideRedirect?: boolean },
    ): void;
    ChangeWindowAttributes(window: number, values: { readonly eventMask: number }): void;
    ReparentWindow(window: number, parent: number, x: number, y: number): void;
    MapWindow(window: number): void;
    UnmapWindow(window: number): void;
    QueryTree(window: number, answer: XAnswer<XTree>): void;
    QueryPointer(window: number, answer: XAnswer<XPointer>): void;
    GetWindowAttributes(window: number, answer: XAnswer<XAttributes>): void;
    /** The owner's window, or 0. */
    GetSelectionOwner(selection: number, answer: XAnswer<number>): void;
    GetImage(
      format: 2,
      drawable: number,
      x: number,
      y: number,
      width: number,
      height: number,
      planes: number,
      answer: XAnswer<XImage>,
    ): void;
    /** A row for each key: what it writes alone and with Shift, in the first group and the second. */
    GetKeyboardMapping(
      firstKey: number,
      keys: number,
      answer: XAnswer<readonly (readonly number[])[]>,
    ): void;
    ChangeKeyboardMapping(
      firstKey: number,
      symbolsPerKey: number,
      symbols: readonly number[],
      answer: XAnswer<unknown>,
    ): void;
    GrabKey(
      window: number,
      ownerEvents: 0 | 1,
      modifiers: number,
      key: number,
      pointerMode: 0 | 1,
      keyboardMode: 0 | 1,
      answer: XAnswer<unknown>,
    ): void;
    UngrabKey(window: number, key: number, modifiers: number): void;
    GetGeometry(window: number, answer: XAnswer<XGeometry>): void;
    TranslateCoordinates(
      window: number,
      target: number,
      x: number,
      y: number,
      answer: XAnswer<XTranslation>,
    ): void;
    GetProperty(
      remove: 0 | 1,
      window: number,
      name: number,
      type: number,
      offset: number,
      length: number,
      answer: XAnswer<XProperty>,
    ): void;
    ChangeProperty(
      mode: 0,
      window: number,
      name: number,
      type: number,
      format: number,
      data: Buffer,
    ): void;
    ChangeHosts(mode: 0 | 1, family: number, address: Buffer): void;
    SendEvent(
      destination: number,
      propagate: 0 | 1,
      eventMask: number,
      event: { readonly name: 'UnmapNotify'; readonly event: number; readonly wid: number },
    ): void;
    SendClientMessage(
      destination: number,
      window: number,
      type: number,
      format: 32,
      data: readonly number[],
    ): void;
  }

  export interface XDisplay {
    readonly client: XClient;
    readonly screen: readonly { readonly root: number }[];
  }

  export const eventMask: {
    readonly StructureNotify: number;
    readonly SubstructureNotify: number;
    readonly SubstructureRedirect: number;
    readonly FocusChange: number;
    readonly PropertyChange: number;
  };

  const library: {
    /** Every key symbol by its name; the description of a sign begins with it, in parentheses. */
    readonly keySyms: Readonly<
      Record<string, { readonly code: number; readonly description: string | null }>
    >;
  };
  export default library;

  export function createClient(
    options: {
      readonly display: string;
      readonly disableBigRequests: boolean;
      readonly shm: false;
    },
    answer: (error: Error | null | undefined, display: XDisplay) => void,
  ): XClient;
}
