/** Joins remote control to the rest of the application. */
import { hostname } from 'node:os';
import { APPLICATION_NAME } from '../../../shared/build-settings.ts';
import { remoteConsent } from '../../consents/remote-consent.ts';
import { fileSaver } from '../../ports/gates/save-target.ts';
import { taskSettings } from '../../ports/validators/task-settings.ts';
import type { PeerConfirmation } from '../../services/computers/commands/peer-commands.ts';
import { storedReceipts } from '../../services/computers/host/host-receipts.ts';
import { DeviceKeyStore } from '../../services/computers/registry/device-key-store.ts';
import { RemoteControlRouter } from '../../services/computers/registry/remote-control-router.ts';
import { RemoteControlService } from '../../services/computers/service.ts';
import { writeExport } from '../../services/files/chosen-paths.ts';
import { log } from '../../services/log/log.ts';
import type { Services } from '../create-services.ts';
import { approvalSecretStore } from './approval-secret-store.ts';
import type { PeerAppAccess } from './peer-app-access.ts';
import { createPeerHost } from './peer-host.ts';

/** What the account's other devices call the web edition. */
const WEB_DEVICE_NAME = `${APPLICATION_NAME} Web`;

export function createRemoteControl(services: Services, app: PeerAppAccess): RemoteControlService {
  const { platform, store, settings, account, notifications, userData, send } = services;
  const { auth, vault } = account;
  const { os, version } = platform;
  const isWeb = !platform.localExecution;
  const device = isWeb
    ? ({ name: WEB_DEVICE_NAME, platform: 'web' } as const)
    : { name: hostname(), platform: os };
  const router = new RemoteControlRouter(auth);
  const save = fileSaver(platform, services.access);
  let release: (() => void) | undefined;
  return new RemoteControlService({
    settings: {
      get: (key, fallback) => store.getSetting(key, fallback),
      set: (key, value) => store.setSetting(key, value),
      quarantine: key => store.quarantineSetting(key),
    },
    receipts: storedReceipts(store, Date.now),
    approvalSecret: approvalSecretStore(store, vault),
    router,
    keys: new DeviceKeyStore({ folder: userData, vault, platform: device.platform }),
    info: { ...device, version },
    isWeb,
    host: createPeerHost(services, app),
    emit: event => send({ port: 'remoteControl', event }),
    readSettings: taskSettings,
    dialog: box => platform.messageBox(box),
    openExternal: url => platform.openExternal(url),
    async saveFile(name, bytes) {
      await save(name, place => writeExport(place, bytes));
    },
    confirm: request => confirm(request),
    async signedOut(keyTag) {
      if (router.identity()?.keyTag === keyTag) await auth.expire('revoked');
    },
    notify(title, body) {
      const { doc, quietNotifications } = settings;
      if (!platform.notifications.isSupported() || doc.notifications === false) return;
      const silent = quietNotifications || doc.notificationSound === false;
      platform.notifications.create({ title, body, silent }).show();
    },
    peerDecisions: (...decisions) => notifications.onPeerDecisions(...decisions),
    keepAwake(on) {
      release?.();
      release = on ? platform.blockSuspension() : undefined;
    },
    language: () => settings.language(),
    log,
  });

  async function confirm(request: PeerConfirmation): Promise<boolean> {
    const answer = platform.packaged ? undefined : process.env.TARN_VERDAL_TEST_CONFIRM_REMOTE;
    if (answer) {
      log(`confirm: remote control ${request.kind} → ${answer}`);
      return answer === '1';
    }
    return (await platform.messageBox(remoteConsent(settings.language(), request))) === 0;
  }
}
