/** Makes the `tarn` object, through which a page reaches the main process and nothing else. */
import { IPC, MOCK_PRELOAD_ARGUMENT, type PortCallPayload } from '../shared/ipc.ts';
import type { PageHost } from '../shared/page-host.ts';
import { buildPortsApi, type PortsApi, type TarnApi } from '../shared/ports-api.ts';
import { attachFiles } from './attach-files.ts';
import type { HostChannels } from './host-channels.ts';
import { settingsChanges } from './settings-changes.ts';
import { webTabs } from './web-tabs.ts';
import { windowActions } from './window-actions.ts';

declare const __APP_VERSION__: string | undefined;

export function createBridge(pageHost: PageHost): TarnApi {
  const host = pageHost as HostChannels;
  const settings = settingsChanges(host);
  const { bufferUntilSubscribed } = windowActions(host);
  const onCommand = bufferUntilSubscribed(IPC.windowCommand);
  const onOpenSettings = bufferUntilSubscribed(IPC.windowOpenSettings);
  const mocked = host.bridgeArguments.includes(MOCK_PRELOAD_ARGUMENT);

  return {
    platform: platformOf(host.platform),
    version: typeof __APP_VERSION__ === 'string' ? __APP_VERSION__ : '0.0.0-dev',
    window: {
      minimize: () => host.send(IPC.windowMinimize),
      toggleMaximize: () => host.send(IPC.windowToggleMaximize),
      close: () => host.send(IPC.windowClose),
      dictate: on => host.invoke(IPC.windowDictate, on === true),
      getState: () => host.invoke(IPC.windowGetState),
      onStateChange: listener => host.on(IPC.windowStateChanged, listener),
      onCommand,
      onOpenSettings: listener => onOpenSettings(() => listener()),
      onSettingsChanged: settings.onSettingsChanged,
    },
    shell: {
      openExternal: url => host.invoke(IPC.shellOpenExternal, url),
    },
    errors: {
      report: report => host.send(IPC.errorReport, report),
    },
    ...(!mocked && { ports: ports(host, settings), webTabs: webTabs(host) }),
  };
}

function ports(host: HostChannels, settings: ReturnType<typeof settingsChanges>): PortsApi {
  return buildPortsApi(call, {
    attachFiles: files => attachFiles(host, files),
    onEvent: listener => host.on(IPC.portEvent, listener),
  });

  async function call(method: string, args: readonly unknown[]): Promise<unknown> {
    if (method === 'auth.signIn') return signIn(args);
    const payload: PortCallPayload = { method, args, errorFormat: 'coded' };
    if (method === 'settings.load') return settings.load(() => requestPort(payload));
    return host.relay(IPC.portCall, payload);
  }

  /** A switch of the profile may follow, which waits until the page has its answer. */
  async function signIn(args: readonly unknown[]): Promise<unknown> {
    const profileReplyId = crypto.randomUUID();
    const answer = await requestPort({
      method: 'auth.signIn',
      args,
      errorFormat: 'coded',
      profileReplyId,
    });
    host.send(IPC.profileReplyReceived, profileReplyId);
    return answer;
  }

  function requestPort(payload: PortCallPayload): Promise<unknown> {
    return host.invoke(IPC.portCall, payload);
  }
}

function platformOf(os: string): TarnApi['platform'] {
  return os === 'darwin' || os === 'linux' ? os : 'win32';
}
