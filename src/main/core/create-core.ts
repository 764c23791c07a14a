/** Starts the services of the opened profile, and closes them again. */
import { SerialQueue } from '../../shared/serial-queue.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import { attachmentInput } from '../ports/attachment-input.ts';
import { createDispatch } from '../ports/dispatch.ts';
import { methodTable } from '../ports/method-table.ts';
import { interruptedUndos } from '../services/agent/undo/undo-record.ts';
import { makeFileProtocolHandler } from '../services/files/file-addresses.ts';
import { log } from '../services/log/log.ts';
import { followAccountEvents } from './account/account-events.ts';
import { adoptDeviceCredential } from './account/adopt-device-credential.ts';
import { restoreSignIn } from './account/restore-sign-in.ts';
import { peerAppAccess } from './computers/peer-app-access.ts';
import { createPeerCalls } from './computers/peer-calls.ts';
import { RemoteControl } from './computers/remote-control.ts';
import type { Core } from './core.ts';
import { createServices, type Services } from './create-services.ts';
import { openProfile } from './open-profile.ts';
import type { ShellPlatform } from './shell-platform.ts';
import { Lifetime } from './shutdown.ts';

/** By then the first window shows what it has to show. */
const CHECK_ENGINE_AFTER_MS = 1000;
/** On a slow computer the page is still at work by then, and connecting takes its time too. */
const CONNECT_SERVERS_AFTER_MS = 3000;
const START_REMOTE_CONTROL_AFTER_MS = 4000;
/** Reads all stored calls. */
const RESUME_CALLS_AFTER_MS = 5000;

/** Fails with whatever failed to build, once all that was built before it is closed again. */
export async function createCore(platform: ShellPlatform): Promise<Core> {
  const lifetime = new Lifetime();
  const peerCalls = createPeerCalls();
  try {
    const services = createServices(openProfile(peerCalls.platform(platform), lifetime));
    const app = peerAppAccess(peerCalls, () => core);
    const core: Core = coreOf(services, new RemoteControl(services, app));
    await restoreSignIn(services.account.auth);
    return core;
  } catch (error) {
    await lifetime.abandon();
    throw error;
  }
}

/** What the windows' side of the process gets to see of the services. */
function coreOf(services: Services, remoteControl: RemoteControl): Core {
  const { lifetime, closing, store, settings, account, access, previews } = services;
  const adoptions = new SerialQueue<'credential'>();
  return {
    dispatch: createDispatch({ table: methodTable({ ...services, remoteControl }), closing }),
    attachFiles: attachmentInput({ attachments: services.attachmentRegistry, closing }),
    adoptDeviceCredential: credential =>
      adoptions.run('credential', () => {
        if (closing()) throw new Error('application-closing');
        return adoptDeviceCredential(account, settings, credential);
      }),
    fileProtocolHandler: makeFileProtocolHandler(access, {
      openPreview: file => previews.open(file),
      remote: async address =>
        (await services.servers.load()).remoteWorkspace.fileProtocol(address),
    }),
    previewProtocolHandler: request => previews.handle(request, { recordings: true }),
    guestPreviewProtocolHandler: request => previews.handle(request),
    preferences: settings.preferences,
    onPreferences: settings.onPreferences,
    onActivity: services.chats.onActivity,
    onFocus: followAccountEvents({ ...services, auth: account.auth }).onFocus,
    callerGone(caller) {
      remoteControl.callerGone(caller);
      services.transcription.running?.callerGone(caller);
      services.callImports.running?.callerGone(caller);
    },
    onLoaded() {
      // Reads the whole program: the page's first questions come before that.
      later(CHECK_ENGINE_AFTER_MS, () => services.hostServices.hostBinary());
      later(CONNECT_SERVERS_AFTER_MS, () => services.servers.start());
      later(START_REMOTE_CONTROL_AFTER_MS, () => remoteControl.start());
      later(RESUME_CALLS_AFTER_MS, () => services.resumeCalls());
      // Whose time has come begins to work at once, and that would hold up the window.
      services.scheduler.start();
      services.updates.start().catch(error => log(`updates: ${messageOf(error)}`));
      if (services.platform.os === 'win32') {
        // The first task that wants the virtual machine then finds its image.
        services.imageDownload
          .ensure()
          .catch(error => log(`sandbox image background: ${messageOf(error)}`));
      }
      // What was at work when the application was last ended still shows as working.
      if (store.unfinishedChats().length + interruptedUndos(store).length === 0) return;
      services.agent.load().catch(error => log(`agent: ${messageOf(error)}`));
    },
    shutdown: () => lifetime.close(),
  };

  /** Nothing begins once the application is closing: its store may be gone. */
  function later(delay: number, work: () => unknown): void {
    setTimeout(() => closing() || work(), delay).unref();
  }
}
