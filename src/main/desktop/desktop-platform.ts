/** The desktop side of the core: its way to the shell and the windows, and the pages' way to it. */
import { AsyncLocalStorage } from 'node:async_hooks';
import { pathToFileURL } from 'node:url';
import type { CapturePermission } from '../../domain/calls/recording.ts';
import { encodeIpcPortError, VerdalError } from '../../domain/ports/port-errors.ts';
import { IPC, type PortCallPayload } from '../../shared/ipc.ts';
import { isRecord, messageOf } from '../../shared/unknown-values.ts';
import type { BrowsingShell } from '../../shell/guest-pages.ts';
import type { MessageSender, ShellWindow } from '../../shell/shell.ts';
import { spawnPseudoTerminal } from '../../shell/system/pseudo-terminal.ts';
import { forkWorker } from '../../shell/system/worker-process.ts';
import type { Core } from '../core/core.ts';
import { createCore } from '../core/create-core.ts';
import type { ShellPlatform } from '../core/shell-platform.ts';
import { activateProfile } from '../services/account/profiles.ts';
import { FILE_SCHEME } from '../services/files/file-addresses.ts';
import { log } from '../services/log/log.ts';
import { PREVIEW_SCHEME } from '../services/previews/previews.ts';
import { registerWebTabChannels } from '../windows/web-tab-channels.ts';
import type { WebTabs } from '../windows/web-tabs.ts';
import type { AppWindows } from '../windows/windows.ts';
import { applicationFolder, launcher, version } from './application-build.ts';
import { applyLaunchAtLogin } from './launch-at-login.ts';
import { openedProfile } from './opened-profile.ts';
import { ProfileReplies, type SignInCall } from './profile-replies.ts';
import { createUpdates } from './updates.ts';
import { createWebTabs } from './user-browser.ts';

const CAPTURE_SETTINGS = 'x-apple.systempreferences:com.apple.preference.security?Privacy_';
const CAPTURE_PANES = { microphone: 'Microphone', systemAudio: 'AudioCapture' } as const;

/** The call of a page while it runs; it follows the call through every await. */
interface WindowCall extends SignInCall {
  readonly window: ShellWindow;
}

export interface DesktopOptions {
  readonly shell: BrowsingShell;
  readonly windows: AppWindows;
  readonly quit: () => void;
}

/** Builds the core and opens the channels on which the windows' pages reach it. */
export async function createMainApp(options: DesktopOptions): Promise<Core> {
  const { windows } = options;
  const { channels } = options.shell;
  const calls = new AsyncLocalStorage<WindowCall>();
  const replies = new ProfileReplies();
  const core: Core = await createCore(
    desktopPlatform({
      ...options,
      callingWindow: () => calls.getStore()?.window,
      webTabs: () => webTabs,
      awaitProfileReply: () => replies.awaitReply(calls.getStore()),
    }),
  );

  options.shell.handleScheme(FILE_SCHEME, request => core.fileProtocolHandler(request));
  options.shell.handleScheme(PREVIEW_SCHEME, request => core.previewProtocolHandler(request));
  const webTabs = createWebTabs(options.shell, core);
  registerWebTabChannels(channels, windows, webTabs);
  core.onPreferences(() => broadcastSettings(core, windows));
  channels.on(IPC.profileReplyReceived, (sender, id) => {
    const window = windows.senderOf(sender);
    if (window) replies.received(window, id);
  });
  channels.handle(IPC.attachFiles, (sender, items) => {
    const window = trustedSender(sender, 'attach');
    return calls.run({ window, profileReplyId: undefined }, () => core.attachFiles(items));
  });
  channels.handle(IPC.portCall, async (sender, payload) => {
    const window = trustedSender(sender, 'port');
    const { method, args, errorFormat, profileReplyId } = portCall(payload);
    const call = {
      window,
      profileReplyId: method === 'auth.signIn' ? replyId(profileReplyId) : undefined,
    };
    try {
      return await calls.run(call, () => core.dispatch(method, args));
    } catch (error) {
      if (errorFormat !== 'coded' || !(error instanceof VerdalError)) throw error;
      throw new Error(encodeIpcPortError(error), { cause: error });
    }
  });
  return core;

  function trustedSender(sender: MessageSender, area: string): ShellWindow {
    const window = windows.senderOf(sender);
    if (!window) throw new Error(`${area}: unexpected sender`);
    return window;
  }
}

/** Every window learns what was saved, whichever of them saved it. */
async function broadcastSettings(core: Core, windows: AppWindows): Promise<void> {
  try {
    const settings = await core.dispatch('settings.load', []);
    if (!isRecord(settings)) return;
    // It answers the page that loads; in what is told unasked it would look like a setting.
    const { explicitDefaultModel: _, ...snapshot } = settings;
    windows.broadcast(IPC.windowSettingsChanged, snapshot);
  } catch (error) {
    log(`settings broadcast: ${error}`);
  }
}

/** What a page sent as a port call: nothing is known of its fields yet. */
function portCall(payload: unknown): { readonly [Field in keyof PortCallPayload]?: unknown } {
  return typeof payload === 'object' && payload !== null ? payload : {};
}

function replyId(value: unknown): string | undefined {
  return typeof value === 'string' && /^[0-9a-f-]{36}$/.test(value) ? value : undefined;
}

interface PlatformOptions extends DesktopOptions {
  readonly callingWindow: () => ShellWindow | undefined;
  readonly webTabs: () => WebTabs;
  readonly awaitProfileReply: () => Promise<void>;
}

export function desktopPlatform(options: PlatformOptions): ShellPlatform {
  const { shell, windows, callingWindow } = options;
  let restarts = false;
  return {
    os: shell.os,
    packaged: shell.packaged,
    locale: shell.locale,
    localExecution: true,
    version,
    appPath: applicationFolder,
    resourcesPath: applicationFolder,
    caller() {
      const window = callingWindow();
      return window && !window.closed ? String(window.id) : undefined;
    },
    path(name) {
      if (name === 'machineData') return shell.dataFolder;
      return name === 'userData' ? openedProfile(shell.dataFolder) : shell.standardFolder(name);
    },
    relaunch: () => relaunchApp(),
    switchProfile(profileId) {
      activateProfile(shell.dataFolder, profileId);
      relaunchApp();
    },
    setTheme: theme => shell.setTheme(theme),
    launchAtLogin: enabled =>
      applyLaunchAtLogin(enabled, {
        os: shell.os,
        packaged: shell.packaged,
        // An AppImage runs from a place that is gone after its end.
        executable: process.env.APPIMAGE || launcher,
        setLoginItem(item) {
          shell.setLoginItem(item).catch(error => log(`login item: ${messageOf(error)}`));
        },
        env: process.env,
        log,
      }),
    secrets: shell.secrets,
    notifications: shell.notifications,
    messageBox: async options => shell.messageBox(options, dialogWindow()),
    openDialog: async options => shell.openDialog(options, dialogWindow()),
    saveDialog: async options => shell.saveDialog(options, dialogWindow()),
    openExternal: url => shell.openExternal(url),
    openPath: path => shell.openPath(path),
    showItemInFolder: path => shell.showItemInFolder(path),
    copyFiles: paths =>
      shell.writeClipboard(
        'text/uri-list',
        paths.map(path => pathToFileURL(path).href).join('\r\n'),
      ),
    trashItem: path => shell.trashItem(path),
    thumbnail: (file, height) => shell.thumbnail(file, height),
    frameAddress: url => shell.frameAddress(url),
    web: {
      guestPartition: guests => shell.guestPartition(guests),
      window: dialogWindow,
      tab: id => options.webTabs().pageOf(dialogWindow(), id),
    },
    emit: event => windows.broadcast(IPC.portEvent, event),
    updates: updateOptions =>
      createUpdates(updateOptions, {
        os: shell.os,
        packaged: shell.packaged,
        dataFolder: shell.dataFolder,
        quit: options.quit,
        restarts: () => restarts,
      }),
    focused: () => windows.all.some(window => window.state.focused),
    showWindow() {
      windows.showWindow().catch(error => log(`show window: ${messageOf(error)}`));
    },
    permissionApis: shell.permissionApis,
    ...(shell.os === 'darwin' && {
      openCapturePermissionSettings: (permission: CapturePermission) =>
        shell.openExternal(CAPTURE_SETTINGS + CAPTURE_PANES[permission]),
    }),
    get desktopStopKey() {
      return shell.stopKey;
    },
    ownProcesses: () => shell.ownProcesses(),
    onPower: (event, listener) => shell.onPower(event, listener),
    blockSuspension: () => shell.blockSuspension(),
    spawnPty: spawnPseudoTerminal,
    forkWorker,
  };

  /** Nobody is asked in front of a window that didn't want to know. */
  function dialogWindow(): ShellWindow | undefined {
    const window = callingWindow();
    if (window?.closed) throw new VerdalError('window-closed');
    return window ?? windows.main;
  }

  /** The page that asked gets its answer before its window goes. */
  function relaunchApp(): void {
    restarts = true;
    shell.relaunchAfterExit();
    options.awaitProfileReply().then(options.quit);
  }
}
