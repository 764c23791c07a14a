/** The channels through which a page drives its own window and opens links. */
import { IPC, type WindowStateMessage } from '../../shared/ipc.ts';
import type { ShellWindow, WindowChannels } from '../../shell/shell.ts';
import {
  type RendererErrorReport,
  rendererErrorReport,
} from '../ports/validators/error-reports.ts';
import { isExternalUrl } from './window-security.ts';
import { type AppWindows, windowState } from './windows.ts';

const UNKNOWN_WINDOW: WindowStateMessage = { maximized: false, focused: true };

export function registerWindowIpc(
  channels: WindowChannels,
  windows: AppWindows,
  onErrorReport: (report: RendererErrorReport) => void,
): void {
  onWindow(IPC.windowMinimize, window => window.minimize());
  onWindow(IPC.windowToggleMaximize, window =>
    window.state.maximized ? window.unmaximize() : window.maximize(),
  );
  onWindow(IPC.windowClose, window => window.close());
  channels.handle(IPC.windowGetState, sender => {
    const window = windows.senderOf(sender);
    return window ? windowState(window) : UNKNOWN_WINDOW;
  });
  channels.handle(IPC.shellOpenExternal, async (sender, url) => {
    if (!windows.senderOf(sender) || !isExternalUrl(url)) return false;
    await windows.openExternal(url);
    return true;
  });
  channels.on(IPC.errorReport, (sender, value) => {
    const report = windows.senderOf(sender) && rendererErrorReport(value);
    if (report) onErrorReport(report);
  });
  channels.handle(IPC.windowDictate, (sender, on) => {
    const window = windows.senderOf(sender);
    if (!window || typeof on !== 'boolean') return false;
    if (on) window.focus();
    return windows.setDictation(on);
  });

  function onWindow(channel: string, act: (window: ShellWindow) => void): void {
    channels.on(channel, sender => {
      const window = windows.senderOf(sender);
      if (window) act(window);
    });
  }
}
