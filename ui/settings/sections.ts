/**
 * The pages of the settings. A new one is one entry here: the dialog lists it in its group, in this
 * order, and the search finds what the entry names.
 */
import type { ComponentType } from 'react';
import type { AppState } from '../../src/application/app/app-state.ts';
import {
  CALL_PERMISSION_TEXTS,
  callPermissions,
} from '../../src/application/calls/call-permissions.ts';
import { chatById } from '../../src/application/chats/stored-chats.ts';
import { CONNECTOR_FILTERS } from '../../src/application/connectors/connector-filters.ts';
import {
  computerPermissions,
  lacksPermission,
} from '../../src/application/sandbox/computer-permissions.ts';
import type { SettingsSectionId } from '../../src/application/settings/settings-sections.ts';
import { firstServerPlace, listPlaces } from '../../src/application/tasks/places.ts';
import { runsLocally } from '../../src/application/tasks/task-places.ts';
import { hasFreeQuota } from '../../src/domain/models/model-choice.ts';
import { isolationLevelsFor } from '../../src/domain/tasks/task-defaults.ts';
import type { IconName } from '../kit/icon-paths.ts';
import { AboutSection } from './about/about-section.tsx';
import { FoldersSection } from './access/folders-section.tsx';
import { IsolationSection } from './access/isolation-section.tsx';
import { PermissionsSection } from './access/permissions-section.tsx';
import { AccountSection } from './account/account-section.tsx';
import { AgentsSection } from './agents/agents-section.tsx';
import { AppearanceSection } from './appearance/appearance-section.tsx';
import { ArchiveSection } from './archive/archive-section.tsx';
import { CodeSection } from './code/code-section.tsx';
import { missingPresets } from './commands/command-presets.ts';
import { CommandsSection } from './commands/commands-section.tsx';
import { RemoteSection } from './computers/remote-section.tsx';
import { ConnectorsSection } from './connectors/connectors-section.tsx';
import { MemorySection } from './memory/memory-section.tsx';
import { ModelsSection } from './models/models-section.tsx';
import { NotificationsSection } from './notifications/notifications-section.tsx';
import type { SearchLabels } from './search/search-labels.ts';
import { ServersSection } from './servers/servers-section.tsx';
import { SkillsSection } from './skills/skills-section.tsx';
import { StartupSection } from './startup/startup-section.tsx';
import { trayPlaceOf } from './startup/tray-place.ts';
import { UsageSection } from './usage/usage-section.tsx';

export const SETTINGS_GROUPS = ['account', 'agent', 'access', 'places', 'app'] as const;

export type SettingsGroupId = (typeof SETTINGS_GROUPS)[number];

export interface SettingsSection {
  readonly group: SettingsGroupId;
  readonly icon: IconName;
  /** Reads what it needs from the store; it may keep state of its own, which a search doesn't end. */
  readonly component: ComponentType;
  /** What the search finds in it: texts that stand on the page as they are, each on its setting. */
  readonly search?: SearchLabels;
  /** Can be opened by its id only. */
  readonly unlisted?: true;
}

export const SETTINGS_SECTIONS: { readonly [Id in SettingsSectionId]?: SettingsSection } = {
  account: {
    group: 'account',
    icon: 'user',
    component: AccountSection,
    search: ({ capabilities, state: { auth, balance } }) => {
      const signedIn = auth.kind === 'signed-in';
      const figures = signedIn && balance !== null;
      return [
        'settings.account.device',
        'settings.account.key',
        'settings.account.cabinet',
        !capabilities.controlled && 'settings.account.signOut',
        signedIn && 'settings.account.money',
        signedIn && 'account.topUp',
        figures && 'account.available',
        figures && 'account.balance',
        figures && 'account.held',
        figures && hasFreeQuota(balance.freeQuota) && 'account.freeTokens',
      ];
    },
  },
  usage: {
    group: 'account',
    icon: 'chart',
    component: UsageSection,
    search: ({ loaded: { usage } }) => {
      const summary = usage.resource.error ? null : usage.resource.value;
      return [
        'usage.period',
        'usage.device',
        'usage.device.today',
        'usage.device.week',
        'usage.device.month',
        summary !== null && summary.models.length > 0 && 'usage.byModel',
        summary !== null && summary.top.length > 0 && 'usage.topTasks',
      ];
    },
  },
  models: {
    group: 'agent',
    icon: 'sparkles',
    component: ModelsSection,
    search: () => ['settings.models.default', 'settings.models.favourites', 'model.search'],
  },
  agents: {
    group: 'agent',
    icon: 'bot',
    component: AgentsSection,
    search: () => ['settings.agents.add'],
  },
  code: {
    group: 'agent',
    icon: 'fileCode',
    component: CodeSection,
    search: ({ capabilities }) => [
      'languageTools.lsp',
      'languageTools.formatters',
      'languageTools.autoDownload',
      capabilities.localPlace && 'settings.code.cache',
      capabilities.localPlace && 'settings.code.clear',
      'settings.code.programs',
      'settings.code.rules',
    ],
  },
  commands: {
    group: 'agent',
    icon: 'terminal',
    component: CommandsSection,
    search: ({ state }) => [
      'commands.how',
      'commands.add',
      missingPresets(state.settings.commands ?? []).length > 0 && 'commands.presets',
    ],
  },
  skills: {
    group: 'agent',
    icon: 'skill',
    component: SkillsSection,
    search: ({ capabilities: { localPlace }, state }) => [
      localPlace && !isTaskOnServer(state) && 'skills.new',
    ],
  },
  connectors: {
    group: 'agent',
    icon: 'plug',
    component: ConnectorsSection,
    search: ({ capabilities: { localPlace }, state }) =>
      localPlace || hasServer(state)
        ? [
            'settings.connectors.new',
            'settings.connectors.search',
            'settings.connectors.categories',
            ...CONNECTOR_FILTERS.map(filter => `settings.connectors.category.${filter}` as const),
          ]
        : [],
  },
  memory: {
    group: 'agent',
    icon: 'book',
    component: MemorySection,
    search: ({ capabilities: { localPlace }, state }) => {
      const hasNotes = localPlace || hasServer(state);
      return [
        localPlace && 'memory.instructions',
        'memory.files',
        hasNotes && 'memory.newFile',
        hasNotes && 'memory.fileName',
      ];
    },
  },
  isolation: {
    group: 'access',
    icon: 'shield',
    component: IsolationSection,
    search: ({ capabilities: { executionPlatform }, state }) => {
      const levels = isolationLevelsFor(executionPlatform);
      const hasMachine = levels.includes('vm');
      return [
        'settings.isolation.groupIsolation',
        'settings.isolation.default',
        'settings.isolation.groupNetwork',
        'settings.isolation.network',
        'settings.isolation.groupMaintenance',
        'settings.isolation.recreate',
        'settings.harness.title',
        ...levels.map(level => `isolation.${level}` as const),
        'network.routerOnly',
        'network.allowlist',
        'network.full',
        state.settings.defaultTask.network.mode === 'allowlist' && 'network.addDomain',
        hasMachine && 'settings.isolation.groupResources',
        hasMachine && 'settings.isolation.cpu',
        hasMachine && 'settings.isolation.memory',
        hasMachine && 'settings.isolation.disk',
      ];
    },
  },
  folders: {
    group: 'access',
    icon: 'folder',
    component: FoldersSection,
    search: ({ loaded: { folders } }) => [
      'settings.folders.granted',
      Boolean(folders.value?.length) && 'settings.folders.revoke',
    ],
  },
  permissions: {
    group: 'access',
    icon: 'lock',
    component: PermissionsSection,
    search: ({ capabilities, state: { hostPermissions: host, transcription } }) => {
      const { localPlace, executionPlatform, transcription: recorder } = capabilities;
      const calls = callPermissions(capabilities, {
        capture: transcription?.permissions ?? null,
        host,
        browserMicrophone: 'prompt',
      });
      const isLacking = executionPlatform === 'darwin' && lacksPermission(host);
      // What a browser allows is known only on the page.
      const isAsked =
        recorder?.capture !== 'browser' && calls?.some(({ state }) => state !== 'granted') === true;
      return [
        localPlace && 'settings.permissions.computer',
        ...computerPermissions(host).map(({ id }) => `settings.computer.${id}` as const),
        isLacking && 'settings.computer.walkthrough',
        calls !== null && 'settings.permissions.calls',
        ...(calls ?? []).map(({ id }) => CALL_PERMISSION_TEXTS[id]),
        (isLacking || isAsked) && 'settings.computer.grant',
      ];
    },
  },
  servers: {
    group: 'places',
    icon: 'globe',
    component: ServersSection,
    search: () => ['remote.add'],
  },
  remote: {
    group: 'places',
    icon: 'wifi',
    component: RemoteSection,
    search: ({ capabilities: { localPlace }, state: { auth, peers } }) => {
      const signedIn = auth.kind === 'signed-in';
      const hosting = signedIn && localPlace && peers.state.hosting;
      return [
        !(signedIn && localPlace) && { key: 'peers.heroTitle', target: 'remote-hero' },
        signedIn && localPlace && 'peers.policy.allow',
        hosting && 'peers.policy.desktop',
        hosting && 'peers.policy.awake',
        hosting && 'peers.policy.web',
        signedIn && 'peers.accountComputers',
        signedIn && Boolean(peers.state.manageUrl) && 'peers.manageInCabinet',
        signedIn && localPlace && 'peers.journal',
      ];
    },
  },
  appearance: {
    group: 'app',
    icon: 'sun',
    component: AppearanceSection,
    search: ({ capabilities: { nativeApps } }) => [
      'settings.appearance.theme',
      'settings.appearance.density',
      'settings.appearance.language',
      'settings.appearance.stepDetails',
      nativeApps && 'settings.appearance.fileOpener',
      'settings.appearance.gitSummary',
    ],
  },
  notifications: {
    group: 'app',
    icon: 'bell',
    component: NotificationsSection,
    search: ({ capabilities: { notifications } }) =>
      notifications === 'browser'
        ? [
            { key: 'settings.notifications.browserAllow', target: 'browser-notifications' },
            { key: 'settings.notifications.browserDisable', target: 'browser-notifications' },
            'notifications.sound',
          ]
        : ['notifications.enable', 'notifications.sound'],
  },
  startup: {
    group: 'app',
    icon: 'power',
    component: StartupSection,
    search: ({ capabilities: { executionPlatform } }) => [
      `settings.startup.closeToTray.${trayPlaceOf(executionPlatform)}`,
      'settings.startup.launchAtLogin',
    ],
  },
  archive: {
    group: 'app',
    icon: 'box',
    component: ArchiveSection,
    search: ({ state: { transcription } }) => [
      { key: 'settings.archive.archived', target: 'archived-chats' },
      { key: 'settings.archive.deleted', target: 'deleted-chats' },
      'settings.archive.removeAll',
      'settings.archive.purgeAll',
      transcription?.calls.some(({ archived }) => archived) === true && {
        key: 'settings.archive.calls',
        target: 'archived-calls',
      },
      transcription !== null && 'settings.archive.recordings',
      transcription !== null && 'settings.archive.recordingsKeep',
    ],
  },
  about: {
    group: 'app',
    icon: 'info',
    component: AboutSection,
    search: ({ capabilities: { updates }, state: { ui } }) => [
      'settings.about.site',
      'settings.about.tour',
      updates && 'settings.updates',
      updates && 'settings.updates.auto',
      updates && 'settings.updates.check',
      updates && ui.updateChannel !== null && 'settings.updates.channel',
      'settings.about.privacy',
      'settings.about.errorReports',
    ],
  },
  // Where the system's own menus lead.
  updates: { group: 'app', icon: 'refresh', component: AboutSection, unlisted: true },
};

/** Connectors and notes can be on a server, too. */
function hasServer({ remoteConnections }: AppState): boolean {
  return firstServerPlace(listPlaces(remoteConnections, { localPlace: false })) !== null;
}

function isTaskOnServer(state: AppState): boolean {
  const { executionTarget } = chatById(state, state.activeChatId)?.settings ?? state.draftSettings;
  return !runsLocally(executionTarget);
}
