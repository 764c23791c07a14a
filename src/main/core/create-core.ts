/** Builds every service of the opened profile, in one fixed order, and closes them again. */
import { mkdirSync, realpathSync } from 'node:fs';
import { arch, release } from 'node:os';
import { join } from 'node:path';
import type { StreamEvent } from '../../domain/ports/port-events.ts';
import { APPLICATION_NAME } from '../../shared/build-settings.ts';
import { SerialQueue } from '../../shared/serial-queue.ts';
import { singleFlight } from '../../shared/single-flight.ts';
import { configureTarnClient } from '../../shared/tarn-client.ts';
import { isRecord, messageOf } from '../../shared/unknown-values.ts';
import { attachmentInput } from '../ports/attachment-input.ts';
import { createDispatch } from '../ports/dispatch.ts';
import { createGates } from '../ports/gates/create-gates.ts';
import { methodTable } from '../ports/method-table.ts';
import type { PortContext } from '../ports/port-context.ts';
import { inferLegacyOwner } from '../services/account/profiles.ts';
import { AttachmentRegistry } from '../services/attachments/attachment-registry.ts';
import { FileAccess } from '../services/files/file-access.ts';
import { makeFileProtocolHandler } from '../services/files/file-addresses.ts';
import { FolderGrants } from '../services/files/folder-grants.ts';
import { log, logFlushed, setLogFile } from '../services/log.ts';
import { Previews } from '../services/previews/previews.ts';
import { readProfileSetting } from '../services/store/profile-settings.ts';
import { Store } from '../services/store/store.ts';
import { followAccountEvents } from './account/account-events.ts';
import { adoptDeviceCredential } from './account/adopt-device-credential.ts';
import { createAccount, createAccountData } from './account/create-account.ts';
import { restoreSignIn } from './account/restore-sign-in.ts';
import { LocalAgent } from './agent/local-agent.ts';
import { createChats } from './chats/create-chats.ts';
import type { Core } from './core.ts';
import { foldersInUse } from './files/folders-in-use.ts';
import { createHostServices } from './host-services/create-host-services.ts';
import { createSandbox } from './sandbox/create-sandbox.ts';
import { createSettings } from './settings/create-settings.ts';
import { settingsSaver } from './settings/settings-saver.ts';
import { connectorsToStore } from './settings/stored-connectors.ts';
import { keepServerHomes } from './settings/stored-projects.ts';
import type { ShellPlatform } from './shell-platform.ts';
import { type CloseStep, runCloseSteps, shutdownSequence } from './shutdown.ts';

/** By then the first window shows what it has to show. */
const CHECK_ENGINE_AFTER_MS = 1000;
/** The height of the pictures that stand for attached images. */
const THUMBNAIL_PX = 96;

/** Fails with whatever failed to build, once all that was built before it is closed again. */
export async function createCore(platform: ShellPlatform): Promise<Core> {
  configureTarnClient(platform);
  const machineData = folder(platform.path('machineData'));
  setLogFile(join(machineData, 'verdal.log'));
  const { os, version } = platform;
  log(
    `start: ${APPLICATION_NAME} ${version}, ${os} ${release()} ${arch()}, Node.js ${process.version}`,
  );
  const userData = folder(platform.path('userData'));
  log(`start: profile ${userData}`);
  const store = new Store(userData);

  let closing = false;
  /** Every service adds its own step when it is built. */
  const closeSteps: CloseStep[] = [
    { name: 'log', close: logFlushed },
    { name: 'store', close: () => store.close() },
  ];
  try {
    if (platform.switchProfile && userData === machineData) {
      const bindings = readProfileSetting(store, 'enrolledServerConnections', {});
      inferLegacyOwner(machineData, isRecord(bindings) ? Object.keys(bindings) : []);
    }
    const settings = createSettings(platform, store);
    const seed = () => foldersInUse(store.listChats(), settings.doc);
    // Holds the data of every profile, this one's too.
    const grants = new FolderGrants(store, seed, log, machineData);
    const access = new FileAccess({
      grants: () => grants.places(),
      workRoot: join(userData, 'work'),
    });
    const previews = new Previews(access);
    const attachmentRegistry = new AttachmentRegistry(
      join(userData, 'attachments'),
      async path => platform.thumbnail?.(path, THUMBNAIL_PX),
      { log, roots: () => access.roots() },
    );
    const account = createAccount(platform, settings, machineData, userData);
    closeSteps.push({ name: 'sign-in', close: () => account.auth.close() });
    const accountData = createAccountData(store, account);
    const { catalog, balance } = accountData;
    closeSteps.push(
      { name: 'catalog', close: () => catalog.dispose() },
      { name: 'balance', close: () => balance.stop() },
    );
    const { auth } = account;
    const { sandbox, fixFirewall } = createSandbox({ platform, settings, auth, userData });
    closeSteps.push({ name: 'sandbox', close: () => sandbox.stop() });
    const hostServices = createHostServices({
      platform,
      settings,
      auth,
      key: account.key,
      agent: () => agent.running,
      // There are none yet.
      connectors: () => undefined,
    });
    closeSteps.push({
      name: 'host services',
      close: () => runCloseSteps(hostServices.closers()),
    });
    // What an environment may always reach is the router of the account.
    auth.subscribe(() => hostServices.repolicy());
    const agent = new LocalAgent({
      platform,
      store,
      settings,
      account,
      catalog,
      balance,
      sandbox,
      hostServices,
      userData,
    });
    closeSteps.push({ name: 'agent', close: () => agent.close() });
    const isClosing = () => closing;
    const caller = () => platform.caller?.() ?? 'window';
    const gates = createGates({
      platform,
      store,
      settings,
      grants,
      // No project can live on a server yet.
      remoteProjects: { prepare: async task => task },
      closing: isClosing,
      caller,
    });
    const send = (event: StreamEvent) => platform.emit(event);
    sandbox.subscribe(state => send({ port: 'sandbox', state }));
    const { closers, ...chats } = createChats({
      platform,
      store,
      settings,
      account,
      catalog,
      agent,
      gates,
      send,
    });
    closeSteps.push(...closers);
    const accountEvents = followAccountEvents({
      ...accountData,
      auth,
      send,
      closing: isClosing,
    });
    const saveSettings = settingsSaver(settings, {
      projects: saved => keepServerHomes(saved, settings.doc.projects),
      connectors: saved => ({ connectors: connectorsToStore(saved, settings.doc.connectors) }),
      defaultTask: gates.defaultTaskFromSave,
      networkDefaultsChanged: () => hostServices.repolicy(),
    });
    const context: PortContext = {
      platform,
      store,
      settings,
      saveSettings,
      account,
      catalog,
      balance,
      sandbox,
      fixFirewall,
      hostServices,
      agent,
      chats,
      grants,
      attachmentRegistry,
      access,
      previews,
      gates,
      userData,
      caller,
    };
    const dispatch = createDispatch({ table: methodTable(context), closing: isClosing });
    const attachFiles = attachmentInput({ attachments: attachmentRegistry, closing: isClosing });
    await restoreSignIn(account.auth);
    const adoptions = new SerialQueue<'credential'>();
    const sequence = shutdownSequence(closeSteps);
    const closeOnce = singleFlight(() => runCloseSteps(sequence));
    return {
      dispatch,
      attachFiles,
      adoptDeviceCredential: credential =>
        adoptions.run('credential', () => {
          if (closing) throw new Error('application-closing');
          return adoptDeviceCredential(account, settings, credential);
        }),
      fileProtocolHandler: makeFileProtocolHandler(access, file => previews.open(file)),
      previewProtocolHandler: request => previews.handle(request, { recordings: true }),
      preferences: settings.preferences,
      onPreferences: settings.onPreferences,
      onFocus: accountEvents.onFocus,
      onLoaded() {
        // Reads the whole program: the page's first questions come before that.
        setTimeout(() => hostServices.hostBinary(), CHECK_ENGINE_AFTER_MS).unref();
        // What was at work when the application was last ended still shows as working.
        if (store.unfinishedChats().length === 0) return;
        agent.load().catch(error => log(`agent: ${messageOf(error)}`));
      },
      shutdown() {
        closing = true;
        return closeOnce();
      },
    };
  } catch (error) {
    closing = true;
    await runCloseSteps(closeSteps.toReversed());
    throw error;
  }
}

/** Creates what is missing, and follows links: services compare paths. */
function folder(path: string): string {
  mkdirSync(path, { recursive: true, mode: 0o700 });
  return realpathSync(path);
}
