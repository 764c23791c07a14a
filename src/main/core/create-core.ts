/** Builds every service of the opened profile, in one fixed order, and closes them again. */
import { SerialQueue } from '../../shared/serial-queue.ts';
import { messageOf } from '../../shared/unknown-values.ts';
import { attachmentInput } from '../ports/attachment-input.ts';
import { createDispatch } from '../ports/dispatch.ts';
import { createGates } from '../ports/gates/create-gates.ts';
import { methodTable } from '../ports/method-table.ts';
import type { PortContext } from '../ports/port-context.ts';
import { makeFileProtocolHandler } from '../services/files/file-addresses.ts';
import { log } from '../services/log/log.ts';
import { followAccountEvents } from './account/account-events.ts';
import { adoptDeviceCredential } from './account/adopt-device-credential.ts';
import { createAccount, createAccountData } from './account/create-account.ts';
import { restoreSignIn } from './account/restore-sign-in.ts';
import { LocalAgent } from './agent/local-agent.ts';
import { createChats } from './chats/create-chats.ts';
import type { Core } from './core.ts';
import { createFiles } from './files/create-files.ts';
import { createHostServices } from './host-services/create-host-services.ts';
import { openProfile, type Profile } from './open-profile.ts';
import { createSandbox } from './sandbox/create-sandbox.ts';
import { createSettingsSaver } from './settings/settings-saver.ts';
import type { ShellPlatform } from './shell-platform.ts';
import { Lifetime, runCloseSteps } from './shutdown.ts';

/** By then the first window shows what it has to show. */
const CHECK_ENGINE_AFTER_MS = 1000;

/** Fails with whatever failed to build, once all that was built before it is closed again. */
export async function createCore(platform: ShellPlatform): Promise<Core> {
  const lifetime = new Lifetime();
  try {
    const services = createServices(openProfile(platform, lifetime));
    const core = coreOf(services);
    await restoreSignIn(services.account.auth);
    return core;
  } catch (error) {
    await lifetime.abandon();
    throw error;
  }
}

/**
 * The list of services. Each takes what it needs of those above it, and a getter for one below.
 * What the first window doesn't need is an `OnDemand`: here it costs a line, and no time.
 */
function createServices(profile: Profile): PortContext {
  const { platform, lifetime, store, settings, machineData, userData, send } = profile;
  const files = createFiles(profile);

  const account = createAccount(platform, settings, machineData, userData);
  const { auth, key } = account;
  lifetime.add({ name: 'sign-in', close: () => auth.close() });

  const { catalog, balance } = createAccountData(store, account);
  lifetime.add({ name: 'catalog', close: () => catalog.dispose() });
  lifetime.add({ name: 'balance', close: () => balance.stop() });
  const base = { ...profile, ...files, account, auth, key, catalog, balance };

  const { sandbox, fixFirewall } = createSandbox(base);
  lifetime.add({ name: 'sandbox', close: () => sandbox.stop() });
  sandbox.subscribe(state => send({ port: 'sandbox', state }));

  // There are no connectors yet.
  const later = { agent: () => agent.running, connectors: () => undefined };
  const hostServices = createHostServices({ ...base, ...later });
  lifetime.add({ name: 'host services', close: () => runCloseSteps(hostServices.closers()) });
  // What an environment may always reach is the router of the account.
  auth.subscribe(() => hostServices.repolicy());

  const agent: LocalAgent = new LocalAgent({ ...base, sandbox, hostServices });
  lifetime.add({ name: 'agent', close: () => agent.close() });

  // No project can live on a server yet.
  const gates = createGates({ ...base, remoteProjects: { prepare: async task => task } });
  const chats = createChats({ ...base, agent, gates });
  const saveSettings = createSettingsSaver({ settings, gates, hostServices });

  return { ...base, sandbox, fixFirewall, hostServices, agent, gates, chats, saveSettings };
}

/** What the windows' side of the process gets to see of the services. */
function coreOf(services: PortContext): Core {
  const { lifetime, closing, store, settings, account, access, previews } = services;
  const adoptions = new SerialQueue<'credential'>();
  return {
    dispatch: createDispatch({ table: methodTable(services), closing }),
    attachFiles: attachmentInput({ attachments: services.attachmentRegistry, closing }),
    adoptDeviceCredential: credential =>
      adoptions.run('credential', () => {
        if (closing()) throw new Error('application-closing');
        return adoptDeviceCredential(account, settings, credential);
      }),
    fileProtocolHandler: makeFileProtocolHandler(access, file => previews.open(file)),
    previewProtocolHandler: request => previews.handle(request, { recordings: true }),
    preferences: settings.preferences,
    onPreferences: settings.onPreferences,
    onFocus: followAccountEvents({ ...services, auth: account.auth }).onFocus,
    onLoaded() {
      // Reads the whole program: the page's first questions come before that.
      setTimeout(() => services.hostServices.hostBinary(), CHECK_ENGINE_AFTER_MS).unref();
      // What was at work when the application was last ended still shows as working.
      if (store.unfinishedChats().length === 0) return;
      services.agent.load().catch(error => log(`agent: ${messageOf(error)}`));
    },
    shutdown: () => lifetime.close(),
  };
}
