/** A window's application with nothing drawn, over whatever plays the main process. It runs in a page too. */
import { AppCore } from '../../../src/application/app/app-core.ts';
import { initialAppState } from '../../../src/application/app/app-state.ts';
import { desktopCapabilities } from '../../../src/application/ports/capabilities.ts';
import { createPorts } from '../../../src/application/ports/create-ports.ts';
import type { BrowserNotifications } from '../../../src/application/settings/notifications-controller.ts';
import type { Emitter } from '../../../src/shared/emitter.ts';
import type { PortEvent } from '../../../src/shared/ipc.ts';
import { buildPortsApi } from '../../../src/shared/ports-api.ts';
import type { WebTabsApi } from '../../../src/shared/web-tabs.ts';

export type PortCall = (method: string, args: readonly unknown[]) => Promise<unknown>;

/** A browser whose user has let the page show notices. */
const ALLOWED: BrowserNotifications = {
  enabled: () => true,
  setEnabled() {},
  requestPermission: async () => 'granted',
  subscribe(listener) {
    listener('granted');
    return () => {};
  },
};

/** Not started yet. */
export async function windowApplication(
  call: PortCall,
  events: Emitter<PortEvent>,
  capabilities = desktopCapabilities('linux'),
  webTabs?: WebTabsApi,
): Promise<AppCore> {
  const raw = buildPortsApi(call, {
    attachFiles: async () => [],
    onEvent: listener => events.subscribe(listener),
  });
  return new AppCore(
    await createPorts(raw),
    { openExternal: async () => true },
    {
      capabilities,
      version: () => '1.2.3',
      webTabs,
      browserNotifications: ALLOWED,
      initialState: initialAppState('linux'),
    },
  );
}
