/**
 * The list of services. Each takes what it needs of those above it, and a getter for one below; what
 * the first window doesn't need is an `OnDemand`: here it costs a line, and no time. Beside each
 * stands how it ends with the application (`lifetime`) or with the sign-in (`signOut`), and what it
 * tells the windows unasked (`send`).
 */
import { createGates } from '../ports/gates/create-gates.ts';
import { closeGitWorker } from '../services/git-worker/git-worker.ts';
import { log } from '../services/log/log.ts';
import { MemoryService } from '../services/memory/memory-service.ts';
import type { SchedulerService } from '../services/schedules/scheduler-service.ts';
import { ProjectHomes } from '../services/servers/projects/project-homes.ts';
import { createAccount, createAccountData } from './account/create-account.ts';
import { createCompanions } from './agent/companions.ts';
import { LocalAgent } from './agent/local-agent.ts';
import { callsTools } from './calls/calls-tools.ts';
import { createCalls } from './calls/create-calls.ts';
import { createChats } from './chats/create-chats.ts';
import { createConnectors } from './connectors/create-connectors.ts';
import { createDesktopServices } from './create-desktop-services.ts';
import { createDocumentPreviews } from './documents/create-document-previews.ts';
import { createDocuments } from './documents/create-documents.ts';
import { createFiles } from './files/create-files.ts';
import { createHostServices } from './host-services/create-host-services.ts';
import type { Profile } from './open-profile.ts';
import { createSandbox } from './sandbox/create-sandbox.ts';
import { createScheduler } from './schedules/create-scheduler.ts';
import { schedulesTools } from './schedules/schedules-tools.ts';
import { Servers } from './servers/servers.ts';
import { createSettingsSaver } from './settings/settings-saver.ts';
import { runCloseSteps } from './shutdown.ts';
import { createSkills } from './skills/create-skills.ts';
import { createUpdateService } from './updates/create-update-service.ts';

export type Services = ReturnType<typeof createServices>;

export function createServices(profile: Profile) {
  const { platform, lifetime, signOut, store, settings, machineData, userData, send } = profile;
  const files = createFiles(profile);
  const { osPermissions, notifications } = createDesktopServices(profile);

  const account = createAccount(platform, settings, machineData, userData);
  const { auth, key } = account;
  lifetime.add({ name: 'sign-in', close: () => auth.close() });

  const { catalog, balance } = createAccountData(store, account);
  lifetime.add({ name: 'catalog', close: () => catalog.dispose() });
  lifetime.add({ name: 'balance', close: () => balance.stop() });
  const base = { ...profile, ...files, account, auth, key, catalog, balance };

  const { sandbox, imageDownload, fixFirewall } = createSandbox(base);
  lifetime.add({ name: 'sandbox image', close: () => imageDownload.dispose() });
  lifetime.add({ name: 'sandbox', close: () => sandbox.stop() });
  sandbox.subscribe(state => send({ port: 'sandbox', state }));

  const projectHomes = new ProjectHomes(store);
  const projects = projectHomes.projectSettings(settings.doc.projects ?? []);
  if (settings.doc.projects || projects.length > 0) settings.doc.projects = projects;
  const memory = new MemoryService(userData, log);
  const skills = createSkills(profile);
  const servers = new Servers({
    ...base,
    projectHomes,
    memory,
    skills,
    scheduler: () => scheduler,
  });
  lifetime.add(
    { name: 'remote projects', close: () => servers.running?.remoteProjects.close() },
    { name: 'remote project files', close: () => servers.running?.projectFiles.close() },
    { name: 'account servers', close: () => servers.running?.accountServers.sync.stop() },
    { name: 'remote runs', close: () => servers.running?.runDiscovery.stop() },
    { name: 'remote client subscriptions', close: () => servers.running?.remoteAgent.shutdown() },
    {
      name: 'remote terminal subscriptions',
      close: () => servers.running?.remoteTerminals.detachAll(),
    },
    { name: 'remote connections', close: () => servers.close() },
    { name: 'server connectors', close: () => servers.running?.closeConnectors() },
  );

  const connectors = createConnectors({ ...base, agent: () => agent });
  lifetime.add({ name: 'connectors', close: () => connectors.close() });
  signOut.add(() => connectors.signOut());

  const hostServices = createHostServices({ ...base, connectors, agent: () => agent.running });
  lifetime.add({ name: 'host services', close: () => runCloseSteps(hostServices.closers()) });
  // What an environment may always reach is the router of the account.
  auth.subscribe(() => hostServices.repolicy());

  lifetime.add({ name: 'git worker', close: closeGitWorker });

  const documents = createDocuments(profile);
  const documentPreviews = createDocumentPreviews({ ...base, documents });

  const companions = createCompanions({
    ...base,
    hostServices,
    agent: () => agent,
    taskEvents: () => taskEvents,
  });
  const { previewServers, terminals, agentBrowser } = companions;
  lifetime.add({ name: 'preview servers', close: () => previewServers.close() });
  lifetime.add({ name: 'terminals', close: () => terminals.close() });
  lifetime.add({ name: 'agent browser', close: () => agentBrowser.close() });
  for (const tools of companions.tools) hostServices.addTools(tools);

  const agent: LocalAgent = new LocalAgent({
    ...base,
    sandbox,
    hostServices,
    connectors,
    memory,
    skills,
    documents,
    hasTranscribedCalls: () => calls.hasTranscribedCalls(),
    onTeardown: companions.end,
  });
  lifetime.add({ name: 'agent', close: () => agent.close() });
  signOut.add(() => agent.running?.shutdown());
  agent.events.subscribe(event => hostServices.onAgentEvent(event));

  const calls = createCalls(base);
  const { transcription, callImports } = calls;
  lifetime.add({ name: 'calls', close: () => callImports.close() });
  lifetime.add({ name: 'transcription', close: () => transcription.close() });
  signOut.add(() => transcription.running?.signedOut());
  hostServices.addTools(callsTools({ ...base, ...calls, agent }));

  const updates = createUpdateService(base);
  lifetime.add({ name: 'updates', close: () => updates.dispose() });

  const gates = createGates({ ...base, projectHomes });
  const { taskEvents, ...chats } = createChats({ ...base, agent, servers, gates, notifications });

  const scheduler: SchedulerService = createScheduler({ ...base, skills, gates, agent });
  lifetime.add({ name: 'scheduler', close: () => scheduler.stop() });
  hostServices.addTools(schedulesTools({ ...base, agent, scheduler }));

  const saveSettings = createSettingsSaver({
    settings,
    gates,
    hostServices,
    connectors,
    projectHomes,
  });

  return {
    ...base,
    servers,
    projectHomes,
    sandbox,
    imageDownload,
    fixFirewall,
    hostServices,
    agent,
    previewServers,
    terminals,
    agentBrowser,
    gates,
    chats,
    scheduler,
    ...calls,
    connectors,
    memory,
    skills,
    documents,
    documentPreviews,
    notifications,
    osPermissions,
    saveSettings,
    updates,
  };
}
