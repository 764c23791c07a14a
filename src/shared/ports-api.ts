/** The `tarn` object, a page's only road to the main process, and the ports that it offers. */
import type { AttachmentRef } from './attachments.ts';
import type { PortEvent, SettingsSnapshot, WindowCommand, WindowStateMessage } from './ipc.ts';
import type { WebTabsApi } from './web-tabs.ts';

export interface TarnApi {
  readonly platform: 'darwin' | 'linux' | 'win32';
  readonly version: string;
  readonly window: WindowApi;
  readonly shell: {
    /** Answers whether the address was accepted. */
    openExternal(url: string): Promise<boolean>;
  };
  readonly errors: {
    report(report: PageErrorReport): void;
  };
  /** Absent in a window whose page brings ports of its own. */
  readonly ports?: PortsApi;
  /** Absent where the window can't show pages of the web. */
  readonly webTabs?: WebTabsApi;
}

export interface WindowApi {
  minimize(): void;
  toggleMaximize(): void;
  close(): void;
  /** Switches the system's dictation; answers whether it did. */
  dictate(on: boolean): Promise<boolean>;
  getState(): Promise<WindowStateMessage>;
  onStateChange(listener: (state: WindowStateMessage) => void): Unsubscribe;
  /** Commands that came before the first listener reach it after the subscribing call. */
  onCommand(listener: (command: WindowCommand) => void): Unsubscribe;
  /** Held for the first listener just as commands are. */
  onOpenSettings(listener: () => void): Unsubscribe;
  /** The newest settings that the page has not read yet reach the first listener at once. */
  onSettingsChanged(listener: (settings: SettingsSnapshot) => void): Unsubscribe;
}

export interface PageErrorReport {
  readonly kind: string;
  readonly name: string;
  readonly message: string;
  readonly stack: string;
  readonly componentStack?: string;
}

type Unsubscribe = () => void;

/** Every port family with its methods: all that a page can ask of the main process. */
export const PORT_METHODS = {
  remote: [
    'cloudStorage',
    'tombstoneCloudStorage',
    'restoreCloudStorage',
    'downloadCloudStorage',
    'removeProject',
    'removeBrowserProfile',
    'removeAccountServer',
    'defaultTarget',
    'cancelLinkRouter',
    'job',
    'accountServers',
    'importAccountServer',
    'ensureWorkspace',
    'workspace',
    'removeWorkspace',
    'serverSkills',
    'publishSkills',
    'setServerSkillEnabled',
    'removeServerSkill',
    'updateJob',
    'capabilities',
    'serverInfo',
    'serverConnectors',
    'configureConnector',
    'publishConnector',
    'removeConnector',
    'routerState',
    'linkRouter',
    'unlinkRouter',
    'refreshRouter',
    'list',
    'add',
    'cloudRegions',
    'addCloud',
    'cloudImages',
    'quoteCloud',
    'quoteCloudAction',
    'approveCloudQuote',
    'connect',
    'disconnect',
    'jobs',
    'jobRuns',
    'createJob',
    'resumeJob',
    'setJobEnabled',
    'removeJob',
    'runJob',
    'applyPolicy',
    'prepareProject',
    'browserView',
    'browserAction',
    'browserElement',
    'browserElementBox',
    'downloadProject',
    'remove',
    'projects',
    'models',
    'environments',
    'stopEnvironment',
    'transfers',
    'prepareTransfer',
    'publishTransfer',
    'revokeTransfer',
    'stageResult',
    'applyResult',
    'recoveries',
    'recoverResult',
    'sessions',
    'attach',
  ],
  auth: ['state', 'signIn', 'cancelSignIn', 'reopenBrowser', 'signOut'],
  catalog: ['list', 'refresh'],
  balance: ['snapshot', 'refresh'],
  agent: [
    'listChats',
    'messages',
    'createChat',
    'startChat',
    'send',
    'stop',
    'subagents',
    'stopActivity',
    'resend',
    'revertPreview',
    'revert',
    'unrevert',
    'taskChanges',
    'taskDiff',
    'compact',
    'languageToolStatus',
    'languageServerCache',
    'clearLanguageServerCache',
    'answerPermission',
    'answerQuestion',
    'dismissQuestion',
    'rename',
    'pin',
    'duplicate',
    'startProposal',
    'fork',
    'archive',
    'remove',
    'restore',
    'purge',
    'updateSettings',
    'search',
    'queues',
    'enqueue',
    'editQueued',
    'holdQueued',
    'removeQueued',
    'undoQueuedRemoval',
    'moveQueued',
    'clearQueue',
    'resumeQueue',
    'sendQueuedNow',
  ],
  decisions: ['snapshot', 'delegate'],
  remoteControl: [
    'rename',
    'findFiles',
    'attachPath',
    'compact',
    'sessionInfo',
    'configure',
    'browseFolders',
    'state',
    'enable',
    'disable',
    'setPolicy',
    'audit',
    'open',
    'messages',
    'send',
    'stop',
    'revertPreview',
    'revert',
    'unrevert',
    'fork',
    'answerQuestion',
    'answerPermission',
    'outcomes',
    'beginWebApprovals',
    'confirmWebApprovals',
    'createChat',
    'readFile',
    'taskChanges',
    'taskDiff',
    'defer',
    'cancelDeferred',
    'portCall',
    'portEvents',
    'portFile',
    'portUpload',
    'browseComputer',
    'answerPick',
  ],
  transcription: [
    'state',
    'setEngine',
    'completeSetup',
    'installModels',
    'pauseModels',
    'measureHardware',
    'requestPermission',
    'startRecording',
    'includeSystemAudio',
    'setRetention',
    'appendAudio',
    'stopRecording',
    'call',
    'rename',
    'updateSegment',
    'renameSpeaker',
    'remove',
    'archive',
    'retry',
    'summarize',
    'audioUrl',
    'saveAudio',
    'search',
    'exportCall',
    'importStart',
    'importAppend',
    'importFinish',
    'importCancel',
  ],
  scheduled: ['list', 'create', 'update', 'remove', 'runNow'],
  memory: ['instructions', 'saveInstructions', 'files', 'read', 'write'],
  skills: ['list', 'read', 'save', 'remove', 'setEnabled', 'scanImports', 'import'],
  sandbox: [
    'state',
    'hostPermissions',
    'isolationLevels',
    'recreate',
    'reinstallHarness',
    'restart',
    'fixFirewall',
    'pickFolder',
    'pickFiles',
    'pickFilesBatch',
    'confirmHostAccess',
  ],
  folders: ['list', 'revoke'],
  usage: ['summary', 'device'],
  settings: [
    'load',
    'save',
    'connectConnector',
    'disconnectConnector',
    'scanConnectorImports',
    'importConnector',
  ],
  files: [
    'showInFolder',
    'copyFile',
    'open',
    'workFolder',
    'openWorkFolder',
    'workFolderPath',
    'list',
    'find',
    'read',
    'searchText',
    'replaceText',
    'write',
    'rename',
    'move',
    'remove',
    'attachPath',
    'saveText',
    'saveCopy',
    'previewUrl',
    'documentPreview',
    'widgetUrl',
  ],
  git: ['changes', 'diff', 'commit', 'push', 'pull', 'branches', 'checkout', 'createBranch'],
  agentBrowser: [
    'state',
    'attach',
    'frame',
    'annotationFrame',
    'inspectElement',
    'elementBox',
    'go',
  ],
  servers: ['list', 'start', 'stop', 'logs'],
  terminal: ['list', 'open', 'write', 'resize', 'close'],
  update: ['state', 'check', 'install', 'setChannel'],
  onboarding: ['load', 'save', 'permissions', 'request', 'openSettings', 'relaunch'],
} as const;

export type PortFamilyName = keyof typeof PORT_METHODS;
export type PortMethodOf<Family extends PortFamilyName> = (typeof PORT_METHODS)[Family][number];
export type PortMethodName = {
  [Family in PortFamilyName]: `${Family}.${PortMethodOf<Family>}`;
}[PortFamilyName];

/** One function for each port method; the arguments go to the main process as they are. */
export type PortFamilies = {
  readonly [Family in PortFamilyName]: {
    readonly [Method in PortMethodOf<Family>]: (...args: readonly unknown[]) => Promise<unknown>;
  };
};

export type PortsApi = PortFamilies & {
  readonly sandbox: Pick<OwnPorts, 'attachFiles'>;
  readonly onEvent: OwnPorts['onEvent'];
};

/** What each way to a main process does itself. */
export interface OwnPorts {
  attachFiles(files: readonly File[]): Promise<readonly AttachmentRef[]>;
  onEvent(listener: (event: PortEvent) => void): Unsubscribe;
  /** Lets the user choose files where the main process can show no dialog. */
  pickFiles?(images: unknown): Promise<readonly File[]>;
}

export function buildPortsApi(
  call: (method: string, args: readonly unknown[]) => Promise<unknown>,
  own: OwnPorts,
): PortsApi {
  const { attachFiles, onEvent, pickFiles } = own;
  // The keys are exactly those of the list, which no type of `fromEntries` can tell.
  const families = Object.fromEntries(
    Object.entries(PORT_METHODS).map(([family, methods]) => [
      family,
      Object.fromEntries(
        methods.map(method => [
          method,
          (...args: readonly unknown[]) => call(`${family}.${method}`, args),
        ]),
      ),
    ]),
  ) as PortFamilies;
  return {
    ...families,
    sandbox: {
      ...families.sandbox,
      attachFiles,
      ...(pickFiles && {
        pickFiles: async (images: unknown) => attachFiles(await pickFiles(images)),
      }),
    },
    onEvent,
  };
}
