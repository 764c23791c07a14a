/** The desktop side of the core: its way to the shell and the windows, and the pages' way to it. */
import { AsyncLocalStorage } from 'node:async_hooks';
import { encodeIpcPortError, VerdalError } from '../domain/port-errors.ts';
import { IPC, type PortCallPayload } from '../shared/ipc.ts';
import type { DesktopShell, MessageSender, ShellWindow } from '../shell/shell.ts';
import { applicationFolder, version } from './application-build.ts';
import type { Core } from './core/core.ts';
import { createCore } from './core/create-core.ts';
import type { ShellPlatform } from './core/shell-platform.ts';
import { ProfileReplies, type SignInCall } from './profile-replies.ts';
import { activateProfile, activeProfileDir } from './services/profiles.ts';
import type { AppWindows } from './windows.ts';

/** The call of a page while it runs; it follows the call through every await. */
interface WindowCall extends SignInCall {
  readonly window: ShellWindow;
}

export interface DesktopOptions {
  readonly shell: DesktopShell;
  readonly windows: AppWindows;
  readonly quit: () => void;
}

/** Builds the core and opens the channels on which the windows' pages reach it. */
export async function createMainApp(options: DesktopOptions): Promise<Core> {
  const { windows } = options;
  const { channels } = options.shell;
  const calls = new AsyncLocalStorage<WindowCall>();
  const replies = new ProfileReplies();
  const core = await createCore(
    desktopPlatform({
      ...options,
      callingWindow: () => calls.getStore()?.window,
      awaitProfileReply: () => replies.awaitReply(calls.getStore()),
    }),
  );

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

/** What a page sent as a port call: nothing is known of its fields yet. */
function portCall(payload: unknown): { readonly [Field in keyof PortCallPayload]?: unknown } {
  return typeof payload === 'object' && payload !== null ? payload : {};
}

function replyId(value: unknown): string | undefined {
  return typeof value === 'string' && /^[0-9a-f-]{36}$/.test(value) ? value : undefined;
}

interface PlatformOptions extends DesktopOptions {
  readonly callingWindow: () => ShellWindow | undefined;
  readonly awaitProfileReply: () => Promise<void>;
}

export function desktopPlatform(options: PlatformOptions): ShellPlatform {
  const { shell, windows, callingWindow } = options;
  return {
    os: shell.os,
    packaged: shell.packaged,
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
    openExternal: url => shell.openExternal(url),
    emit: event => windows.broadcast(IPC.portEvent, event),
    focused: () => windows.all.some(window => window.state.focused),
    showWindow: () => windows.main?.show(),
  };

  /** The page that asked gets its answer before its window goes. */
  function relaunchApp(): void {
    shell.relaunchAfterExit();
    options.awaitProfileReply().then(options.quit);
  }
}

let opened: { readonly machine: string; readonly profile: string } | undefined;

/** The profile folder of this run: another account's profile opens with the next start. */
export function openedProfile(machine: string): string {
  if (opened?.machine !== machine) opened = { machine, profile: activeProfileDir(machine) };
  return opened.profile;
}
