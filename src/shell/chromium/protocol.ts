/** The words of the browser's debugging protocol that the shell uses: parameters and answer. */
export interface ProtocolCommands {
  'Browser.getWindowForTarget': [
    { targetId?: string },
    { windowId: number; bounds: BrowserBounds },
  ];
  'Browser.getWindowBounds': [{ windowId: number }, { bounds: BrowserBounds }];
  'Browser.setWindowBounds': [{ windowId: number; bounds: BrowserBounds }, unknown];
  'Browser.grantPermissions': [{ origin?: string; permissions: readonly string[] }, unknown];
  'DOM.getFileInfo': [{ objectId: string }, { path: string }];
  'DOM.setFileInputFiles': [{ files: readonly string[]; objectId: string }, unknown];
  'Emulation.setDefaultBackgroundColorOverride': [{ color: ProtocolColor }, unknown];
  'Emulation.setEmulatedMedia': [{ features: readonly MediaFeature[] }, unknown];
  'Fetch.enable': [{ patterns: readonly FetchPattern[] }, unknown];
  'Fetch.continueRequest': [{ requestId: string; interceptResponse?: boolean }, unknown];
  'Fetch.getResponseBody': [{ requestId: string }, { body: string; base64Encoded: boolean }];
  'Fetch.fulfillRequest': [FetchAnswer, unknown];
  'Fetch.failRequest': [{ requestId: string; errorReason: 'Aborted' }, unknown];
  'Input.dispatchKeyEvent': [
    { type: 'rawKeyDown' | 'keyUp'; commands?: readonly string[] },
    unknown,
  ];
  'Log.enable': [undefined, unknown];
  'Page.addScriptToEvaluateOnNewDocument': [
    { source: string; worldName?: string; runImmediately?: boolean },
    { identifier: string },
  ];
  'Page.removeScriptToEvaluateOnNewDocument': [{ identifier: string }, unknown];
  'Page.bringToFront': [undefined, unknown];
  'Page.enable': [undefined, unknown];
  'Page.handleJavaScriptDialog': [{ accept: boolean }, unknown];
  'Page.navigate': [{ url: string }, { errorText?: string; loaderId?: string }];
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
  'Target.createTarget': [
    { url: string; newWindow?: boolean; hidden?: boolean },
    { targetId: string },
  ];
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
  'Fetch.requestPaused': PausedRequest;
  'Inspector.detached': unknown;
  'Log.entryAdded': { entry: { level: string; text: string; url?: string } };
  'Page.frameAttached': { frameId: string; parentFrameId: string };
  'Page.frameDetached': { frameId: string; reason: 'remove' | 'swap' };
  'Page.frameNavigated': {
    frame: { id: string; parentId?: string; url: string; urlFragment?: string };
  };
  'Page.javascriptDialogOpening': { type: string; hasBrowserHandler: boolean };
  'Page.lifecycleEvent': { frameId: string; loaderId: string; name: string };
  'Page.navigatedWithinDocument': { frameId: string; url: string };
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

export interface TargetInfo {
  readonly targetId: string;
  readonly type: string;
  readonly url: string;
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

export interface FetchAnswer {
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
