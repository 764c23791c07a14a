/** The channels through which a window's page opens pages of the web and places them. */
import { IPC } from '../../shared/ipc.ts';
import { isIntegerWithin, isRecord, messageOf } from '../../shared/unknown-values.ts';
import type { MessageSender, ShellWindow, WindowChannels } from '../../shell/shell.ts';
import { agentTabAction, tabBounds } from '../ports/validators/browser-panel.ts';
import { fail, str } from '../ports/validators/ipc-validate.ts';
import { log } from '../services/log/log.ts';
import type { WebTabs } from './web-tabs.ts';
import type { AppWindows } from './windows.ts';

const ADDRESS_MAX = 8192;

export function registerWebTabChannels(
  channels: WindowChannels,
  windows: Pick<AppWindows, 'senderOf'>,
  tabs: WebTabs,
): void {
  channels.handle(IPC.webTabOpen, (sender, url) =>
    tabs.open(ownerOf(sender), str(url, 'url', ADDRESS_MAX)),
  );
  channels.handle(IPC.webTabAct, async (sender, payload) => {
    const { id, action } = isRecord(payload) ? payload : {};
    await tabs.act(ownerOf(sender), tabId(id), agentTabAction(action));
  });
  channels.on(IPC.webTabAttach, (sender, payload) => {
    try {
      const { id, bounds } = isRecord(payload) ? payload : {};
      tabs.attach(ownerOf(sender), id === null ? null : tabId(id), tabBounds(bounds));
    } catch (error) {
      log(`web tab: ${messageOf(error)}`);
    }
  });

  function ownerOf(sender: MessageSender): ShellWindow {
    return windows.senderOf(sender) ?? fail('web tab: unexpected sender');
  }
}

function tabId(value: unknown): number {
  return isIntegerWithin(value, 1, Number.MAX_SAFE_INTEGER) ? value : fail('id is not a web tab');
}
