import type { GuestKey, GuestPointer } from '../page/guest-messages.ts';

/** The words of the browser's debugging protocol that the shell uses: parameters and answer. */
export interface ProtocolCommands {
  'Browser.close': [undefined, unknown];
  'Browser.getVersion': [undefined, { userAgent: string }];
  'Browser.getWindowForTarget': [
    { targetId?: string },
    { windowId: number; bounds: BrowserBounds },
  ];
  'Browser.getWindowBounds': [{ windowId: number }, { bounds: BrowserBounds }];
  'Browser.setWindowBounds': [{ windowId: number; bounds: BrowserBounds }, unknown];
  'Browser.grantPermissions': [
    { origin?: string; permissions: readonly string[]; browserContextId?: string | undefined },
    unknown,
  ];
  'Browser.setContentsSize': [{ windowId: number; width: number; height: number }, unknown];
  'Browser.setDownloadBehavior': [
    { behavior: 'deny'; browserContextId?: string | undefined },
    unknown,
  ];
  'DOM.getFileInfo': [{ objectId: string }, { path: string }];
  'DOM.setFileInputFiles': [
    { files: readonly string[]; objectId?: string; backendNodeId?: number },
    unknown,
  ];
  'Emulation.setDefaultBackgroundColorOverride': [{ color: ProtocolColor }, unknown];
  'Emulation.setEmulatedMedia': [{ features: readonly MediaFeature[] }, unknown];
  'Fetch.enable': [{ patterns: readonly FetchPattern[]; handleAuthRequests?: boolean }, unknown];
  'Fetch.continueWithAuth': [
    { requestId: string; authChallengeResponse: AuthenticationAnswer },
    unknown,
  ];
  'Fetch.continueRequest': [{ requestId: string; interceptResponse?: boolean }, unknown];
  'Fetch.getResponseBody': [{ requestId: string }, { body: string; base64Encoded: boolean }];
  'Fetch.fulfillRequest': [FetchAnswer, unknown];
  'Fetch.failRequest': [{ requestId: string; errorReason: FailureReason }, unknown];
  'Emulation.setFocusEmulationEnabled': [{ enabled: boolean }, unknown];
  'Input.dispatchKeyEvent': [Partial<GuestKey> & { commands?: readonly string[] }, unknown];
  'Input.dispatchMouseEvent': [GuestPointer, unknown];
  'Input.imeSetComposition': [
    { text: string; selectionStart: number; selectionEnd: number },
    unknown,
  ];
  'Input.insertText': [{ text: string }, unknown];
  'Log.enable': [undefined, unknown];
  'Page.addScriptToEvaluateOnNewDocument': [
    { source: string; worldName?: string; runImmediately?: boolean },
    { identifier: string },
  ];
  'Page.removeScriptToEvaluateOnNewDocument': [{ identifier: string }, unknown];
  'Page.bringToFront': [undefined, unknown];
  'Page.captureScreenshot': [
    { format: 'png'; captureBeyondViewport: false; optimizeForSpeed: true },
    { data: string },
  ];
  'Page.enable': [undefined, unknown];
  'Page.getNavigationHistory': [
    undefined,
    { currentIndex: number; entries: readonly { id: number; url: string }[] },
  ];
  'Page.handleJavaScriptDialog': [{ accept: boolean; promptText?: string }, unknown];
  'Page.navigate': [{ url: string }, { errorText?: string; loaderId?: string }];
  'Page.navigateToHistoryEntry': [{ entryId: number }, unknown];
  'Page.reload': [undefined, unknown];
  'Page.screencastFrameAck': [{ sessionId: number }, unknown];
  'Page.setInterceptFileChooserDialog': [{ enabled: boolean }, unknown];
  'Page.startScreencast': [{ format: 'jpeg' | 'png'; quality?: number }, unknown];
  'Page.stopScreencast': [undefined, unknown];
  'Page.stopLoading': [undefined, unknown];
  'Page.resetNavigationHistory': [undefined, unknown];
  'Page.setLifecycleEventsEnabled': [{ enabled: boolean }, unknown];
  'Runtime.addBinding': [{ name: string; executionContextName: string }, unknown];
  'Runtime.callFunctionOn': [
    {
      functionDeclaration: string;
      executionContextId: number;
      arguments: readonly { value: unknown }[];
      returnByValue?: boolean;
      userGesture?: boolean;
    },
    { result: RemoteObject },
  ];
  'Runtime.enable': [undefined, unknown];
  'Runtime.evaluate': [
    {
      expression: string;
      awaitPromise?: boolean;
      returnByValue?: boolean;
      userGesture?: boolean;
    },
    { result: RemoteObject; exceptionDetails?: { text: string } },
  ];
  'Runtime.releaseObject': [{ objectId: string }, unknown];
  'Runtime.runIfWaitingForDebugger': [undefined, unknown];
  'Storage.setCookies': [{ cookies: readonly SecretCookie[] }, unknown];
  'SystemInfo.getProcessInfo': [
    undefined,
    { processInfo: readonly { type: string; id: number }[] },
  ];
  'Target.attachToTarget': [{ targetId: string; flatten: true }, { sessionId: string }];
  'Target.closeTarget': [{ targetId: string }, unknown];
  'Target.createBrowserContext': [
    { proxyServer: string; proxyBypassList: string },
    { browserContextId: string },
  ];
  'Target.createTarget': [
    {
      url: string;
      newWindow?: boolean;
      hidden?: boolean;
      browserContextId?: string | undefined;
    },
    { targetId: string },
  ];
  'Target.disposeBrowserContext': [{ browserContextId: string }, unknown];
  'Target.openDevTools': [{ targetId: string }, unknown];
  'Target.setAutoAttach': [
    {
      autoAttach: boolean;
      waitForDebuggerOnStart: boolean;
      flatten: true;
      filter: readonly { type: string }[];
    },
    unknown,
  ];
  'Target.setDiscoverTargets': [
    { discover: boolean; filter: readonly { type: string }[] },
    unknown,
  ];
}

export interface ProtocolEvents {
  'Fetch.authRequired': {
    requestId: string;
    authChallenge: { source: 'Server' | 'Proxy'; origin: string };
  };
  'Fetch.requestPaused': PausedRequest;
  'Inspector.detached': unknown;
  'Log.entryAdded': { entry: { level: string; text: string; url?: string } };
  'Page.frameAttached': { frameId: string; parentFrameId: string };
  'Page.frameDetached': { frameId: string; reason: 'remove' | 'swap' };
  'Page.frameNavigated': {
    frame: {
      id: string;
      parentId?: string;
      url: string;
      urlFragment?: string;
      /** What it was to show, where it shows a failure. */
      unreachableUrl?: string;
    };
  };
  /** A link was followed; in its frame or, by its `disposition`, elsewhere. */
  'Page.frameRequestedNavigation': { frameId: string; url: string; disposition: string };
  'Page.frameStartedLoading': { frameId: string };
  'Page.frameStartedNavigating': { frameId: string; url: string; navigationType: string };
  'Page.frameStoppedLoading': { frameId: string };
  'Page.fileChooserOpened': { mode: 'selectSingle' | 'selectMultiple'; backendNodeId?: number };
  'Page.javascriptDialogOpening': {
    type: string;
    hasBrowserHandler: boolean;
    url: string;
    message: string;
    defaultPrompt?: string;
  };
  'Page.lifecycleEvent': { frameId: string; loaderId: string; name: string };
  'Page.navigatedWithinDocument': { frameId: string; url: string };
  'Page.screencastFrame': {
    data: string;
    sessionId: number;
    metadata: { deviceWidth: number; deviceHeight: number };
  };
  'Page.windowOpen': { url: string };
  'Runtime.bindingCalled': { name: string; payload: string; executionContextId: number };
  'Runtime.consoleAPICalled': { type: string; args: readonly RemoteObject[] };
  'Runtime.exceptionThrown': {
    exceptionDetails: { text: string; executionContextId?: number; exception?: RemoteObject };
  };
  'Runtime.executionContextCreated': {
    context: { id: number; name: string; auxData: { frameId: string } };
  };
  'Runtime.executionContextDestroyed': { executionContextId: number };
  'Runtime.executionContextsCleared': unknown;
  'Target.attachedToTarget': { sessionId: string; targetInfo: TargetInfo };
  'Target.targetInfoChanged': { targetInfo: TargetInfo };
  'Target.targetDestroyed': { targetId: string };
  'Target.targetCrashed': { targetId: string; status: string; errorCode: number };
}

/** A window's place; `windowState` goes alone unless it is "normal". */
export interface BrowserBounds {
  readonly left?: number;
  readonly top?: number;
  readonly width?: number;
  readonly height?: number;
  readonly windowState?: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

export type FailureReason =
  | 'Aborted'
  | 'AccessDenied'
  | 'AddressUnreachable'
  | 'BlockedByClient'
  | 'ConnectionFailed'
  | 'ConnectionReset'
  | 'ConnectionRefused'
  | 'NameNotResolved'
  | 'TimedOut';

type AuthenticationAnswer =
  | { readonly response: 'CancelAuth' }
  | {
      readonly response: 'ProvideCredentials';
      readonly username: string;
      readonly password: string;
    };

export interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
  readonly title: string;
}

export interface RemoteObject {
  readonly value?: unknown;
  readonly description?: string;
  readonly objectId?: string;
}

export interface PausedRequest {
  readonly requestId: string;
  readonly request: { readonly url: string };
  readonly frameId: string;
  readonly resourceType: string;
  /** Only when the answer, and not the request, was stopped. */
  readonly responseStatusCode?: number;
  readonly responseErrorReason?: string;
  readonly responseHeaders?: readonly HeaderEntry[];
}

interface FetchAnswer {
  readonly requestId: string;
  readonly responseCode: number;
  readonly responseHeaders: readonly HeaderEntry[];
  readonly body?: string;
}

export interface HeaderEntry {
  readonly name: string;
  readonly value: string;
}

interface FetchPattern {
  readonly urlPattern: string;
  readonly resourceType?: 'Document';
}

interface MediaFeature {
  readonly name: string;
  readonly value: string;
}

interface ProtocolColor {
  readonly r: number;
  readonly g: number;
  readonly b: number;
}

export interface SecretCookie {
  readonly name: string;
  readonly value: string;
  readonly url: string;
  readonly httpOnly: true;
  readonly sameSite: 'Strict';
}
