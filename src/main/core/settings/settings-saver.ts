import type {
  ConnectorEntry,
  SettingsDocument,
  StoredProject,
} from '../../../domain/settings/settings-document.ts';
import type { TaskSettings } from '../../../domain/tasks/task-settings.ts';
import type { Gates } from '../../ports/gates/gates.ts';
import { appSettings } from '../../ports/validators/settings/settings-document.ts';
import type { ProjectHomes } from '../../services/servers/projects/project-homes.ts';
import type { HostServices } from '../host-services/host-services.ts';
import { preserveLegacyTaskLists } from './legacy-task-lists.ts';
import type { LiveSettings, SettingsService } from './settings-service.ts';
import { expectProjectsWithinLimit } from './stored-projects.ts';
import { withUnseenAgents } from './unseen-agents.ts';

/** Work that a save leaves for later, when the settings are free for others again. */
type AfterSave = () => Promise<void>;

/**
 * Stores the fields that the document holds and leaves the others as they are. Only inside a queued
 * action. `hostSelection` names the user's confirmation that tasks may run without isolation.
 */
export type SaveSettings = (document: unknown, hostSelection?: string) => Promise<AfterSave>;

/** What other services make of their part of a document before it is stored. */
export interface SaveSteps {
  projects(saved: readonly StoredProject[]): readonly StoredProject[];
  connectors(saved: readonly ConnectorEntry[]): {
    readonly connectors: readonly ConnectorEntry[];
    readonly afterSave?: AfterSave;
  };
  defaultTask(task: TaskSettings, hostSelection?: string): Promise<TaskSettings>;
  /** The domains that tasks may reach by default are others now. */
  networkDefaultsChanged(): void;
}

interface SaverServices {
  readonly settings: SettingsService;
  readonly gates: Pick<Gates, 'defaultTaskFromSave'>;
  readonly hostServices: Pick<HostServices, 'repolicy'>;
  readonly connectors: { readonly fromSave: SaveSteps['connectors'] };
  readonly projectHomes: Pick<ProjectHomes, 'projectSettings'>;
}

export function createSettingsSaver({
  settings,
  gates,
  hostServices,
  connectors,
  projectHomes,
}: SaverServices): SaveSettings {
  return settingsSaver(settings, {
    projects: saved => projectHomes.projectSettings(saved),
    connectors: connectors.fromSave,
    defaultTask: gates.defaultTaskFromSave,
    networkDefaultsChanged: () => hostServices.repolicy(),
  });
}

export function settingsSaver(settings: SettingsService, steps: SaveSteps): SaveSettings {
  const { doc } = settings;
  return async (document, hostSelection) => {
    const changes: LiveSettings = { ...appSettings(document, false, doc) };
    const { projects, connectors, defaultTask, agents } = changes;
    const networkChanged = changesNetworkDefaults(changes);
    let afterSave = nothingLeft;
    if (agents) changes.agents = withUnseenAgents(agents, doc.agents);
    if (projects) {
      expectProjectsWithinLimit(projects, doc.projects);
      changes.projects = steps.projects(projects);
    }
    if (connectors) {
      ({ connectors: changes.connectors, afterSave = nothingLeft } = steps.connectors(connectors));
    }
    if (defaultTask) {
      const task = preserveLegacyTaskLists(defaultTask, doc.defaultTask);
      changes.defaultTask = await steps.defaultTask(task, hostSelection);
    }
    settings.change(changes);
    if (networkChanged) steps.networkDefaultsChanged();
    settings.applyPreferences();
    return afterSave;
  };

  function changesNetworkDefaults({ domainAllowlist }: SettingsDocument): boolean {
    if (!domainAllowlist) return false;
    return JSON.stringify(domainAllowlist) !== JSON.stringify(doc.domainAllowlist ?? []);
  }
}

async function nothingLeft(): Promise<void> {}
