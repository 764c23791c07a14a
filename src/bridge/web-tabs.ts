import { IPC } from '../shared/ipc.ts';
import type { WebTabsApi } from '../shared/web-tabs.ts';
import type { HostChannels } from './host-channels.ts';

export function webTabs(host: HostChannels): WebTabsApi {
  return {
    open: url => host.invoke(IPC.webTabOpen, url),
    attach: (id, bounds) => host.send(IPC.webTabAttach, { id, bounds }),
    act: (id, action) => host.invoke(IPC.webTabAct, { id, action }),
    onEvent: listener => host.on(IPC.webTabEvent, listener),
  };
}
