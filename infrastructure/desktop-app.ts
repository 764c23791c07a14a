/** Starts the application of this computer in its own window. */

import { AppCore } from '../src/application/app/app-core.ts';
import { initialAppState } from '../src/application/app/app-state.ts';
import { mediaDecoder } from '../src/application/calls/media/create-media-decoder.ts';
import { peerSourceClients } from '../src/application/computers/peer-sources.ts';
import { createPorts } from '../src/application/ports/create-ports.ts';
import { languageOfLocale } from '../src/shared/area-texts.ts';
import { type HostBridge, startupCapabilities } from './desktop-bridge.ts';

/** Settles when everything that the first screen needs is there. */
export async function startDesktopApp(tarn: HostBridge): Promise<AppCore> {
  if (!tarn.ports) throw new Error('this window has no ports');
  const ports = await createPorts(tarn.ports, { nativeFileDialog: true });
  const capabilities = startupCapabilities();
  const app = new AppCore(ports, tarn.shell, {
    capabilities,
    version: () => tarn.version,
    window: tarn.window,
    webTabs: tarn.webTabs,
    mediaDecoder: mediaDecoder(),
    initialState: initialAppState(
      capabilities.executionPlatform,
      languageOfLocale(navigator.language),
    ),
  });
  app.sources.install(peerSourceClients(ports.remoteControl));
  await app.start();
  tarn.window.onSettingsChanged(settings => app.settings.adopt(settings));
  addEventListener('pagehide', () => app.settings.sendUnsaved());
  return app;
}
