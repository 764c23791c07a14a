/** Starts the application in a browser's tab, as the client of the host that serves the page. */
import { AppCore } from '../../src/application/app/app-core.ts';
import { initialAppState } from '../../src/application/app/app-state.ts';
import { mediaDecoder } from '../../src/application/calls/media/create-media-decoder.ts';
import { peerSourceClients } from '../../src/application/computers/peer-sources.ts';
import { createPorts } from '../../src/application/ports/create-ports.ts';
import { languageOfLocale } from '../../src/shared/area-texts.ts';
import { messageOf } from '../../src/shared/unknown-values.ts';
import { applyBootSnapshot, loadBootSnapshot, persistBootSnapshot } from '../boot-snapshot.ts';
import { hostBridge, startupCapabilities } from '../desktop-bridge.ts';
import { pickLocalFiles } from '../pick-local-files.ts';
import { createAudioCapture } from './audio/create-audio-capture.ts';
import { browserNotifications } from './browser-notifications.ts';
import { Departure } from './departure.ts';
import { loadDesktopDownloads } from './desktop-downloads.ts';
import { requestSocketTicket } from './socket-ticket.ts';
import { handleHostRequest, installWebBridge } from './web-bridge.ts';
import type { WebConfig } from './web-config.ts';
import { type ConsentDeps, requestConsentUrl, webConsent } from './web-consent.ts';
import { createWebHostClient } from './web-host-client.ts';
import { webSignOut } from './web-session.ts';

const CONSENT_WINDOW = 'popup,width=520,height=560';

export interface WebApp {
  readonly app: AppCore;
  readonly consent: ConsentDeps;
}

/** With screens remembered from the last time it doesn't wait for the host. */
export async function startWebApp(config: WebConfig): Promise<WebApp> {
  const pageUrl = location.href;
  const departure = new Departure();
  const client = createWebHostClient({
    connect: signal =>
      requestSocketTicket({
        fetch,
        config,
        pageUrl,
        signal,
        redirectToSignIn: url => departure.leaveUnlessGone(url),
      }),
    onRequest: request => handleHostRequest(client, request, consent),
  });
  const consent: ConsentDeps = {
    resolveUrl: id => requestConsentUrl(fetch, config, pageUrl, id),
    open: url => window.open(url, 'tarn-consent', CONSENT_WINDOW),
    decline: id => client.declineConsent(id),
  };
  client.onResumed(() => webConsent.forget());
  installWebBridge(client);

  const snapshot = loadBootSnapshot(Date.now(), config.bootScope);
  const ports = await createPorts(client, {
    pickLocalFiles,
    resumed: resync => void client.onResumed(resync),
    ...(snapshot && { initial: snapshot.ports }),
  });
  const bridge = hostBridge();
  const capabilities = startupCapabilities();
  const first = initialAppState(
    capabilities.executionPlatform,
    languageOfLocale(navigator.language),
  );
  const app = new AppCore(ports, bridge.shell, {
    capabilities,
    version: () => bridge.version,
    mediaDecoder: mediaDecoder(),
    audioCapture: createAudioCapture(),
    initialState: snapshot ? applyBootSnapshot(first, snapshot) : first,
    webSession: {
      signIn: () => departure.leave(new URL(config.signIn, pageUrl).href),
      signOut: () =>
        departure.signOut(() =>
          webSignOut(fetch, config, pageUrl, () => {
            if (!departure.isLeaving) departure.leave(new URL('/', pageUrl).href);
          }),
        ),
    },
    browserNotifications,
    ...(config.downloads && {
      desktopRelease: () => loadDesktopDownloads(fetch, config, pageUrl),
    }),
  });
  app.sources.install(peerSourceClients(ports.remoteControl));
  const started = app.start();
  if (snapshot) {
    started.catch((error: unknown) => {
      console.error('app start failed', error);
      app.toasts.toastKey('boot.unconfirmed', 'error', { error: messageOf(error) });
    });
  } else {
    await started;
  }
  departure.remember(() => persistBootSnapshot(app, config.bootScope));
  addEventListener('pagehide', () => app.settings.sendUnsaved());
  return { app, consent };
}
