/**
 * Which calls from afar let agents do more than they may now. A browser needs the owner's
 * authenticator for those, as for every action outside the sandbox.
 */
import { agentOf, customAgentKey, profileTaskSettings } from '../../../domain/agent/agents.ts';
import { type TaskAccess, widensAccess } from '../../../domain/tasks/task-access.ts';
import {
  DEFAULT_TASK_SETTINGS,
  type TaskFolder,
  type TaskSettings,
} from '../../../domain/tasks/task-settings.ts';
import { isRecord } from '../../../shared/unknown-values.ts';
import { taskSettings } from '../../ports/validators/task-settings.ts';
import type { PeerHost } from '../../services/computers/host/peer-host.ts';
import type { Store } from '../../services/store/store.ts';
import type { SettingsService } from '../settings/settings-service.ts';

type Check = (args: readonly unknown[]) => boolean;

export interface AccessServices {
  readonly store: Pick<Store, 'getChat' | 'listChats' | 'listScheduled'>;
  readonly settings: Pick<SettingsService, 'doc'>;
}

export function peerAccess({
  store,
  settings,
}: AccessServices): Pick<PeerHost, 'widensChat' | 'widensAccess'> {
  const checks: Readonly<Record<string, Check>> = {
    'agent.updateSettings': ([chatId, next]) => widensChat(chatId, next),
    'agent.createChat': ([next]) => widens(next, ofNewTasks()),
    'agent.startChat': ([next]) => widens(next, ofNewTasks()),
    'scheduled.create': ([task]) => isRecord(task) && widens(task.settings, ofNewTasks()),
    'scheduled.update': ([taskId, patch]) => {
      const stored = store.listScheduled().find(({ id }) => id === taskId);
      return isRecord(patch) && widens(patch.settings, stored?.settings ?? ofNewTasks());
    },
    'settings.save': ([document]) => isRecord(document) && widensDefaults(document),
    // A program that is brought along runs outside of any sandbox.
    'settings.importConnector': () => true,
    // The task for which it is asked is looked at by itself.
    'sandbox.confirmHostAccess': () => ofNewTasks().isolation !== 'none',
  };
  return { widensChat, widensAccess: (method, args) => checks[method]?.(args) ?? false };

  function widensChat(chatId: unknown, next: unknown): boolean {
    const chat = typeof chatId === 'string' ? store.getChat(chatId) : null;
    return chat !== null && widens(next, chat.settings);
  }

  /** The user's default task, in any folder that a task of this computer has. */
  function ofNewTasks(): TaskSettings {
    const { defaultTask = DEFAULT_TASK_SETTINGS } = settings.doc;
    const folders: readonly TaskFolder[] = store.listChats().flatMap(chat => chat.settings.folders);
    return { ...defaultTask, folders: [...defaultTask.folders, ...folders] };
  }

  function widens(next: unknown, current: TaskSettings): boolean {
    if (next === undefined) return false;
    try {
      return widensAccess(accessOf(taskSettings(next)), accessOf(current));
    } catch {
      // Whoever gets it may still make something of it.
      return true;
    }
  }

  /** An agent of the user's brings rules of its own into the task. */
  function accessOf(task: TaskSettings): TaskAccess {
    const agent = agentOf(task);
    return profileTaskSettings(
      task,
      settings.doc.agents?.find(({ id }) => customAgentKey(id) === agent),
    );
  }

  function widensDefaults(document: Record<string, unknown>) {
    const { doc } = settings;
    const { defaultTask, domainAllowlist, connectors, agents } = document;
    return (
      widens(defaultTask, doc.defaultTask ?? DEFAULT_TASK_SETTINGS) ||
      hasNew(domainAllowlist, doc.domainAllowlist) ||
      hasNew(addressesOf(connectors), addressesOf(doc.connectors)) ||
      (agents !== undefined && rulesOf(agents) !== rulesOf(doc.agents))
    );
  }
}

function hasNew(next: unknown, known: readonly unknown[] = []): boolean {
  return Array.isArray(next) && next.some(entry => !known.includes(entry));
}

function addressesOf(connectors: unknown): readonly unknown[] {
  const all: readonly unknown[] = Array.isArray(connectors) ? connectors : [];
  return all.map(connector => (isRecord(connector) ? connector.url : undefined));
}

/** The rules by which each of the user's own agents is allowed more or less than others. */
function rulesOf(agents: unknown): string {
  const all: readonly unknown[] = Array.isArray(agents) ? agents : [];
  const rules = all.flatMap(agent => {
    const { id, permissionRules } = isRecord(agent) ? agent : {};
    const hasRules = Array.isArray(permissionRules) && permissionRules.length > 0;
    return hasRules ? [[id, permissionRules]] : [];
  });
  return JSON.stringify(rules);
}
